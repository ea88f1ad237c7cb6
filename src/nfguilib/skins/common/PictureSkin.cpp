#include "nfguilib/skins/common/PictureSkin.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/data/numbers/Colours.h"
#include "nfguilib/graphics/Pictures.h"

namespace nfgui {
namespace {

constexpr int kTitleBrightness = 420;
constexpr int kLeastRoomForLargeTurn = 17;
constexpr int kPopupState = 8;
constexpr int kPopupShapeBand = -8;

constexpr std::pair<SkinPicture, std::string_view> kPictureNames[] = {
    {SkinPicture::Confirm, "confirm"},    {SkinPicture::Error, "error"},
    {SkinPicture::SizeGrip, "size_grip"}, {SkinPicture::SmallSizeGrip, "small_size_grip"},
    {SkinPicture::GreenTarget, "target"}, {SkinPicture::LinkArrow, "link_arrow"},
    {SkinPicture::Success, "success"},    {SkinPicture::Keyboard, "keyboard"},
};

}  // namespace

CPictureSkin::CPictureSkin(CFrameSet frames, std::string_view symbols, Ramp popupLight)
    : frames_(std::move(frames)), symbols_(LoadPicture(symbols)), popupLight_(popupLight) {
    brightness_ = kTitleBrightness;
    for (const auto& [picture, name] : kPictureNames) SetPicture(picture, LoadPicture(name), {});
}

void CPictureSkin::SetPicture(SkinPicture picture, CBitmapDC bitmap, const Rect& block) {
    const Rect shown = block.IsEmpty() ? bitmap.GetRect() : block;
    pictures_[picture] = {std::move(bitmap), shown};
}

void CPictureSkin::TrimPicture(SkinPicture picture, const Insets& edges) {
    Rect& block = pictures_.at(picture).block;
    block = block.Shrunk(edges);
}

CSkinBitmap CPictureSkin::GetBitmap(SkinPicture picture, Size available) const {
    if (picture == SkinPicture::None) return {};
    if (const auto single = pictures_.find(picture); single != pictures_.end())
        return {&single->second.bitmap, single->second.block};
    if (picture == SkinPicture::Disc) picture = SkinPicture::Record;
    if (picture == SkinPicture::Turn && std::min(available.width, available.height) >= kLeastRoomForLargeTurn)
        picture = SkinPicture::TurnLarge;
    const int cell = symbols_.GetHeight();
    return {&symbols_, {static_cast<int>(picture) * cell, 0, cell, cell}};
}

void CPictureSkin::DrawPopupBackground(CSkinWindow& window, const CControlBitmapLib& frame) const {
    CBitmapDC& buffer = window.GetBackBuffer();
    buffer.Clear(0);
    if (const CBitmapDC* const ground = frame.GetState(kPopupState))
        buffer.CopyRect(CFrameScaler::ScaleNineSlice(Premultiplied(*ground), frame.nineSlice, buffer.GetSize()), {},
                        {});
    window.SetWindowShape(kShapeKeyColour, kPopupShapeBand);  // before the light changes the key colour
    CGradient(popupLight_).Shade(buffer, buffer.GetRect(), 1, 0.6f);
}

TextColourPair RgbPair(uint32_t text, uint32_t shadow) {
    return {SwapRedBlue(text), SwapRedBlue(shadow)};
}

}  // namespace nfgui
