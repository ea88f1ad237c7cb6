#include "nfguilib/graphics/TransparentFrame.h"

#include <utility>

#include "nfguilib/graphics/FrameScaler.h"

namespace nfgui {

void CTransparentFrame::Prepare(const CTransparentFrameParams& params) {
    *this = {};
    if (!params.source || !params.frameA || !params.frameB) return;
    drawAt_ = params.drawAt;
    mode_ = params.mode;
    const Size size = params.sourceRect.GetSize();
    const auto stretched = [&](const CBitmapDC* picture) {
        return picture ? CFrameScaler::ScaleNineSlice(*picture, params.insets, size, true) : CBitmapDC();
    };
    const CBitmapDC frameA = stretched(params.frameA), frameB = stretched(params.frameB);
    const CBitmapDC frameC = stretched(params.frameC);

    for (auto strip = strips_.begin(); const Rect& rect : BorderStrips(size, params.insets)) {
        CBitmapDC normal = params.source->Cropped(rect.Moved(params.sourceRect.Origin()));
        CBitmapDC highlight;
        if (mode_ == TransparentFrameMode::Relief) {
            CGuiUtil::OverlayBlend(normal, {}, frameB.Cropped(rect));
            CGuiUtil::CopyAlpha(normal, {}, frameA.Cropped(rect));
            normal.PremultiplyAlpha();
            highlight = normal;
            CGuiUtil::Blit(highlight, {}, Premultiplied(frameC.Cropped(rect)));
        } else {
            highlight = frameB.Cropped(rect);
            normal.SetAlphaAll(255);  // the ground is opaque, whatever its alpha says
            CGuiUtil::Blit(normal, {}, Premultiplied(highlight));
            CGuiUtil::CutAlpha(normal, {}, highlight);
            CGuiUtil::Blit(normal, {}, Premultiplied(frameA.Cropped(rect)));
        }
        *strip++ = {rect, std::move(normal), std::move(highlight)};
    }
}

void CTransparentFrame::Draw(CBitmapDC& target, bool highlighted) const {
    for (const Strip& strip : strips_) {
        const Rect place = strip.rect.Moved(drawAt_);
        if (mode_ == TransparentFrameMode::Window) {
            CGuiUtil::CopyAlpha(target, place.Origin(), strip.highlight);
            target.PremultiplyAlpha(place);
        }
        const bool lit = highlighted && mode_ == TransparentFrameMode::Relief;
        CGuiUtil::Blit(target, place.Origin(), lit ? strip.highlight : strip.normal);
    }
}

}  // namespace nfgui
