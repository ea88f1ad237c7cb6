#include "nfguilib/physical/input/OpenMenu.h"

#include <utility>

#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/physical/WindowCore.h"

namespace nfgui::OpenMenu {
namespace {

CWindowCore* openMenu = nullptr;  // a window that closes is forgotten first
bool eatsClosingClick = false;
unsigned eatenButton = 0;

}  // namespace

void Remember(CWindowCore& menu) {
    DebugPrintf("hWndMenuOpen=%x\n", menu.Native().GetId());
    openMenu = &menu;
    eatsClosingClick = menu.params.menuEatsClosingClick;
}

void Forget(const CWindowCore& menu) {
    if (openMenu == &menu) openMenu = nullptr;
}

bool IsOpen() {
    return openMenu != nullptr;
}

void Close() {
    if (openMenu) std::exchange(openMenu, nullptr)->shared_from_this()->OnDeactivated();
}

void CloseForNewMenu() {
    if (!openMenu) return;
    DebugPrintf("Attempting to create menu with menu already open -- this should never happen\n");
    Close();
}

bool CloseIfOutside() {
    if (!openMenu) return false;
    const Point cursor = GetCursorPos();
    const Rect rect = openMenu->params.rect;
    DebugPrintf("CursorPos=%i, %i   Rect=%i, %i, %i, %i\n", cursor.x, cursor.y, rect.x, rect.y, rect.Right(),
                rect.Bottom());
    if (rect.Contains(cursor) && openMenu->Native().IsShown()) return false;
    const bool eats = std::exchange(eatsClosingClick, false);
    Close();
    return eats;
}

void ResetClickEat() {
    eatsClosingClick = false;
}

bool TakesKeyDown(int key) {
    return openMenu && (key == kKeyEscape || openMenu->shared_from_this()->Notify(GM_KEYDOWN, key));
}

bool TakesCharacter(int character) {
    if (!openMenu) return false;
    if (character != kKeyEscape) return openMenu->shared_from_this()->Notify(GM_CHAR, character);
    Close();
    return true;
}

void EatNextMouseUp(platform::MouseButtonBit button) {
    eatenButton = button;
}

bool ConsumeEatenMouseUp(platform::MouseButtonBit button) {
    if (eatenButton != button) return false;
    eatenButton = 0;
    return true;
}

}  // namespace nfgui::OpenMenu
