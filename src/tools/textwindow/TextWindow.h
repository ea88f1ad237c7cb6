#pragma once

#include <memory>
#include <string>

#include "desktop/Desktop.h"
#include "nfdraw/Pixel.h"

namespace textwindow {

// A window without a frame that shows one line of text in its middle, in smaller letters when it would not fit.
class CTextWindow {
public:
    struct Setup {
        std::string title;
        platform::Rect rect;
        int fontHeight = 21;
        nfdraw::Pixel ink = 0x000000, ground = 0xFFFFFF;
    };

    // Shows nothing when the desktop refuses. The desktop's loop must run for the window to appear.
    CTextWindow(platform::CDesktop& desktop, Setup setup);

    void SetText(const std::string& line);
    bool IsCloseRequested() const { return isCloseRequested_; }

private:
    const Setup setup_;
    std::unique_ptr<platform::CDesktopWindow> window_;
    bool isCloseRequested_ = false;
};

}  // namespace textwindow
