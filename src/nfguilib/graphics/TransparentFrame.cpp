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
    for (auto strip = strips_.begin(); const Rect& rect : BorderStrips(size, params.insets)) {
        const auto stretched = [&](const CBitmapDC* picture) {
            return picture ? CFrameScaler::ScaleNineSlice(*picture, params.insets, size, true, {}, rect) : CBitmapDC();
        };
        CBitmapDC normal = params.source->Cropped(rect.Moved(params.sourceRect.Origin()));
        CBitmapDC highlight;
        if (mode_ == TransparentFrameMode::Relief) {
            CGuiUtil::OverlayBlend(normal, {}, stretched(params.frameB));
            CGuiUtil::CopyAlpha(normal, {}, stretched(params.frameA));
            normal.PremultiplyAlpha();
            highlight = normal;
            CGuiUtil::Blit(highlight, {}, Premultiplied(stretched(params.frameC)));
        } else {
            highlight = stretched(params.frameB);
            normal.SetAlphaAll(255);  // the ground is opaque, whatever its alpha says
            CGuiUtil::Blit(normal, {}, Premultiplied(highlight));
            CGuiUtil::CutAlpha(normal, {}, highlight);
            CGuiUtil::Blit(normal, {}, Premultiplied(stretched(params.frameA)));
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
