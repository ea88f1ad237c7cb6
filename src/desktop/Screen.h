#pragma once

#include <memory>
#include <optional>

#include "desktop/DesktopWindow.h"

// The whole screen, for programs that have no window on it. They work on without a display, and survive its end.
namespace platform {

class CScreenConnection;

// Reads what is shown, whichever program shows it. It belongs to one thread at a time.
class CScreenCapture {
public:
    CScreenCapture();
    ~CScreenCapture();

    // The top left corner, opaque and without the pointer; black where the screen is smaller. None without a display,
    // which is looked for again once a second.
    std::optional<Image> CaptureCorner(Size size);

private:
    std::unique_ptr<CScreenConnection> connection_;
    std::optional<TickMs> lastAttempt_;
};

bool IsControlKeyHeld();

// Hiding also moves it into the bottom right corner. Windows that have a pointer of their own still show that.
void ShowDesktopPointer(bool show);

}  // namespace platform
