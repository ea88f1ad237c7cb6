#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "nfguilib/messages/WindowCodes.h"

namespace platform {
class CDesktop;
}

namespace nfgui {

// Puts the toolkit on a desktop, for as long as it lives; there is one at a time. Its thread is the GUI thread.
//
//     std::string error;
//     const auto desktop = platform::OpenDesktop(error);
//     if (!desktop) ... print the error and end ...
//     CDPI::Initialise(commandLine, desktop->settings.dpi, desktop->settings.dpi);
//     const CGuiSession session(*desktop);
//     ... create windows ...
//     return RunMessageLoop();
class CGuiSession {
public:
    explicit CGuiSession(platform::CDesktop& desktop);
    ~CGuiSession();
    CGuiSession(const CGuiSession&) = delete;
    CGuiSession& operator=(const CGuiSession&) = delete;
};

platform::CDesktop& Desktop();  // of the session

// --- Loops. They serve all windows and every CGuiTimer that the GUI thread has started -------------------------------
int RunMessageLoop();         // returns the code of PostQuit
void PostQuit(int exitCode);  // any thread; ends inner loops too

// For a modal box. `onKeyDown` sees the keys of all windows before they do. False when the program is quitting.
bool RunModalLoop(const std::function<bool()>& isOver, std::function<void(const KeyRecord&)> onKeyDown = {});
void OfferKeyToModalLoop(const KeyRecord& key);

// --- Pointer, keys and clipboard; GUI thread -------------------------------------------------------------------------
Point GetCursorPos();  // on the screen
void SetCursorPos(Point position);
unsigned GetMouseButtons();  // kLeftButton, kRightButton
unsigned GetModifierKeys();  // kControlBit, kAltBit, kShiftBit
bool IsKeyDown(int key);
uint32_t GetLastInputTime();  // a tick count; 0 before the first input
bool IsInputRecent(uint32_t withinMs, bool withoutInput);

// How long the pointer rests on a control before its tooltip shows.
uint32_t GetHoverDelayMs();
void SetHoverDelayMs(int delayMs);  // below 1: never

bool SetClipboardText(const std::string& text);
std::optional<std::string> GetClipboardText(int maxCharacters = 0);  // 0: all

}  // namespace nfgui
