#include "nfmenuguilib/window/appliance/ZoomTest.h"

#include <algorithm>

#include "newframeworklib/settings/VirtualPreset.h"

namespace nfgui {
namespace {

constexpr Point kFirstPlace = {300, 300};
constexpr int kLongestSide = 8192;

Pixel AsPanelGrey(Pixel colour) {
    return (colour >> 12 & 0xF) * 0x101010;
}

}  // namespace

CZoomTest::CZoomTest(Size source, int zoom, bool isGreyPanel, CVirtualPreset_file* settings)
    : sourceSize_(source),
      zoom_(std::max(std::min(zoom, kLongestSide / std::max(source.width, source.height)), 1)),
      isGreyPanel_(isGreyPanel) {
    const Size size = {source.width * zoom_, source.height * zoom_};
    window_.SetMessageCallback(this);
    window_.Create({.title = "ZoomTest",
                    .rect = Rect::At(kFirstPlace, size),
                    .noActivate = true,
                    .moveFromAnywhere = true,
                    .maximisable = false,
                    .saveState = true,
                    .stateStore = settings,
                    .stateSection = "ZoomTest",
                    .stateKey = "WindowState"});
    window_.SetRect(Rect::At(window_.GetWindowRect().Origin(), size));  // the last run may have had another zoom
    window_.ResizeBackBuffer();
}

void CZoomTest::Update(const CBitmapDC& source) {
    CBitmapDC* const zoomed = window_.IsCreated() ? window_.GetBitmap() : nullptr;
    if (!zoomed) return;
    CBitmapDC picture = source.Cropped(Rect::Of(sourceSize_));
    if (std::ranges::equal(picture.GetBits(), shown_.GetBits())) return;
    for (int y = 0; y < picture.GetHeight(); ++y) {
        for (int x = 0; x < picture.GetWidth(); ++x) {
            const Pixel colour = picture.GetPixel(x, y);
            zoomed->FillRect({x * zoom_, y * zoom_, zoom_, zoom_}, isGreyPanel_ ? AsPanelGrey(colour) : colour);
        }
    }
    shown_ = std::move(picture);
    window_.Present();
}

bool CZoomTest::OnWindowMessage(const WindowMessage& message) {
    if (message.code == GM_CLOSE) window_.Destroy();
    return false;
}

}  // namespace nfgui
