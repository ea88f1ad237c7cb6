#include "textwindow/TextWindow.h"

#include <algorithm>
#include <utility>

#include "nfdraw/BitmapDC.h"
#include "nfguilib/text/TypeFace.h"

namespace textwindow {
namespace {

constexpr int kLeastFontHeight = 11;
constexpr int kSideMargin = 4;

nfgui::CTypeFace FindFittingFace(const std::string& line, int wantedHeight, int room) {
    nfgui::CTypeFace face;
    for (int height = wantedHeight;; --height) {
        face.CreateFont({.faceName = "Tahoma", .height = height});
        if (height <= kLeastFontHeight || face.GetTextWidth(line) <= room) return face;
    }
}

}  // namespace

CTextWindow::CTextWindow(platform::CDesktop& desktop, Setup setup) : setup_(std::move(setup)) {
    if (setup_.rect.IsEmpty()) return;
    const auto onEvent = [this](const platform::DesktopEvent& event) {
        if (event.kind == platform::DesktopEvent::Kind::CloseRequested) isCloseRequested_ = true;
    };
    window_ = desktop.CreateWindow({.title = setup_.title, .rect = setup_.rect, .onEvent = onEvent});
    if (!window_) return;
    SetText("");
    window_->Show(false);
}

void CTextWindow::SetText(const std::string& line) {
    if (!window_) return;
    const platform::Size size = setup_.rect.GetSize();
    const nfgui::CTypeFace face =
        FindFittingFace(line, std::clamp(setup_.fontHeight, 1, size.height), size.width - 2 * kSideMargin);
    const platform::Point at = {(size.width - face.GetTextWidth(line)) / 2, (size.height - face.GetLineHeight()) / 2};
    nfdraw::CBitmapDC picture(size);
    picture.Clear(setup_.ground);
    face.DrawLine(picture, at, line, setup_.ink, picture.GetRect());
    window_->Present(picture.GetBits(), size, picture.GetRect(), {});
}

}  // namespace textwindow
