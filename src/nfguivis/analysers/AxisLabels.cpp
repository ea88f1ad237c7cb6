#include "nfguivis/analysers/AxisLabels.h"

namespace nfgui {

void CAxisLabels::SetStyle(int fontHeight, Pixel colour, Pixel ground) {
    font_.CreateFont({.faceName = "Tahoma", .height = CDPI::Scaled(fontHeight)});
    colour_ = colour;
    ground_ = ground | nfdraw::kAlphaMask;
}

Rect CAxisLabels::Place(std::string_view text, Point centre, const Rect& room) const {
    const Size size{GetWidth(text) + 2, GetHeight()};
    Rect box = Rect::At(centre - Point{size.width / 2, size.height / 2}, size);
    CGuiUtil::FitRect(box, room);
    return box;
}

Rect CAxisLabels::Draw(CBitmapDC& target, std::string_view text, Point centre, const Rect& room) const {
    const Rect box = Place(text, centre, room);
    target.FillRect(box, ground_);
    font_.DrawLine(target, box.Origin() + Point{1, 0}, text, colour_, box);
    return box;
}

}  // namespace nfgui
