#include "nfguilib/skins/common/ElementJob.h"

#include <algorithm>

#include "nfguilib/text/DrawText.h"

namespace nfgui {

CElementJob::CElementJob(const CSkinDrawParams& params)
    : request(params), target(*params.target), rect(params.rect.value_or(target.GetRect())), size(rect.GetSize()) {}

CBitmapDC CElementJob::Stretch(const CControlBitmapLib& frame, int state, int extentShift) const {
    const CBitmapDC* const picture = frame.GetState(state);
    if (!picture) return {};
    return CFrameScaler::ScaleFrame(*picture, request.layoutMode, request.layoutExtent + extentShift, frame.nineSlice,
                                    frame.cuts, size);
}

void CElementJob::CopyBackground() const {
    if (request.background)
        target.CopyRect(*request.background, Rect::At(request.backgroundOrigin, size), rect.Origin());
}

void CElementJob::Blit(const CBitmapDC& premultiplied) const {
    CGuiUtil::Blit(target, rect.Origin(), premultiplied, Rect::Of(size));
}

void CElementJob::DrawOverlay() const {
    if (request.overlay) Blit(*request.overlay);
}

void CElementJob::DrawCaption() const {
    if (!request.caption) return;
    request.caption->offset = rect.Origin() + PressShift();
    if (request.alphaTarget && request.caption->ink != TextInk::Inverting) request.caption->ink = TextInk::WithAlpha;
    CDrawText::DrawText(target, *request.caption);
}

void CElementJob::DrawIndicator(CBitmapDC& bitmap, Point origin, const CControlBitmapLib& frame,
                                const CBitmapDC& pointer) const {
    const Point corner{request.indicator - pointer.GetWidth() / 2,
                       size.height - frame.indicator.bottom - pointer.GetHeight()};
    const Rect place = Rect::At(corner + PressShift(), pointer.GetSize());
    const Rect room = Rect::Of(size).Shrunk({std::max(frame.indicator.left, 0), 0, frame.indicator.right, 0});
    const Rect shown = place.Intersection(room);
    if (!shown.IsEmpty())
        CGuiUtil::Blit(bitmap, origin + shown.Origin(), Premultiplied(pointer), shown.Moved(Point{} - place.Origin()));
}

}  // namespace nfgui
