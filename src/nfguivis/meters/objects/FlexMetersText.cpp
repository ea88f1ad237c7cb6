#include "nfguivis/meters/objects/FlexMetersText.h"

#include <algorithm>

#include "nfcommonlib/data/numbers/Colours.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/text/DrawText.h"

namespace nfgui {

void CFlexMeters_TextObject::Prepare(const CFlexMeters_Object*) {
    placed_.clear();
    int total = 0;
    for (const Cell& cell : cells) total += cell.weight;
    if (total <= 0) return;
    int before = 0;
    for (const Cell& cell : cells) {
        const auto edge = [&](int64_t weight) { return static_cast<int>(weight * length / total); };
        placed_.push_back({GetPart(edge(before), edge(before + cell.weight)), {}});
        before += cell.weight;
    }
}

void CFlexMeters_TextObject::Invalidate() {
    for (Placed& place : placed_) place.drawn.reset();
}

Rect CFlexMeters_TextObject::Draw(const FlexCanvas& canvas) {
    Rect changed;
    for (size_t i = 0; i < std::min(cells.size(), placed_.size()); ++i) {
        Placed& place = placed_[i];
        if (place.drawn == cells[i]) continue;
        place.drawn = cells[i];
        DrawCell(canvas.bitmap, place.rect.Moved(canvas.origin), cells[i]);
        changed = changed.Union(place.rect);
    }
    return changed;
}

void CFlexMeters_TextObject::DrawCell(CBitmapDC& target, const Rect& area, const Cell& cell) const {
    // Drawn aside, since the shadow would reach into the neighbours.
    CBitmapDC picture(area.GetSize());
    if (picture.IsEmpty()) return;
    picture.Clear(cell.backgroundColour | nfdraw::kAlphaMask);
    CTextDrawParams params;
    params.text = cell.text;
    params.box = picture.GetRect();
    params.skin = skin;
    const int height = std::min(CDPI::Scaled(cell.fontSize), area.height);
    params.typeFace = skin ? skin->GetTypeFace(TypeFaceKind::kLarge, height) : nullptr;
    params.textColour = SwapRedBlue(cell.textColour);
    params.shadowColour = SwapRedBlue(cell.shadowColour);
    CDrawText::DrawText(picture, params);
    target.CopyRect(picture, {}, area.Origin());
}

}  // namespace nfgui
