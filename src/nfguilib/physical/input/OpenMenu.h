#pragma once

#include "desktop/DesktopEvent.h"

namespace nfgui {

class CWindowCore;

// The menu window that is open, and the click that closes it. A menu never has the focus, so it cannot notice by itself
// that the user has turned elsewhere; the other windows tell it, with GM_ACTIVATE 0, and its owner then destroys it.
namespace OpenMenu {

void Remember(CWindowCore& menu);
void Forget(const CWindowCore& menu);
bool IsOpen();
void Close();  // nothing when none is open
void CloseForNewMenu();
bool CloseIfOutside();  // true when the menu wants the closing click swallowed
void ResetClickEat();

// Escape closes the menu, and its window is offered all other keys before the one that has the focus. True for a key
// and a character that then reach no other window.
bool TakesKeyDown(int key);
bool TakesCharacter(int character);

// The release of a swallowed press is swallowed too, in whatever window it arrives.
void EatNextMouseUp(platform::MouseButtonBit button);
bool ConsumeEatenMouseUp(platform::MouseButtonBit button);

}  // namespace OpenMenu
}  // namespace nfgui
