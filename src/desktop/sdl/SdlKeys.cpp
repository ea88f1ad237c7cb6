#include "desktop/sdl/SdlKeys.h"

#include <SDL_keyboard.h>

namespace platform {
namespace {

struct NamedKey {
    SDL_Keycode code;
    int key;
    bool isExtended = false;
};

constexpr NamedKey kNamedKeys[] = {
    {SDLK_BACKSPACE, kKeyBackspace},
    {SDLK_TAB, kKeyTab},
    {SDLK_RETURN, kKeyReturn},
    {SDLK_KP_ENTER, kKeyReturn, true},
    {SDLK_LSHIFT, kKeyShift},
    {SDLK_RSHIFT, kKeyShift},
    {SDLK_LCTRL, kKeyControl},
    {SDLK_RCTRL, kKeyControl, true},
    {SDLK_LALT, kKeyAlt},
    {SDLK_PAUSE, kKeyPause},
    {SDLK_CAPSLOCK, kKeyCapsLock},
    {SDLK_ESCAPE, kKeyEscape},
    {SDLK_SPACE, kKeySpace},
    {SDLK_PAGEUP, kKeyPageUp, true},
    {SDLK_PAGEDOWN, kKeyPageDown, true},
    {SDLK_END, kKeyEnd, true},
    {SDLK_HOME, kKeyHome, true},
    {SDLK_LEFT, kKeyLeft, true},
    {SDLK_UP, kKeyUp, true},
    {SDLK_RIGHT, kKeyRight, true},
    {SDLK_DOWN, kKeyDown, true},
    {SDLK_INSERT, kKeyInsert, true},
    {SDLK_DELETE, kKeyDelete, true},
    {SDLK_APPLICATION, kKeyMenu, true},
    {SDLK_KP_MULTIPLY, kKeyPadMultiply},
    {SDLK_KP_PLUS, kKeyPadPlus},
    {SDLK_KP_MINUS, kKeyPadMinus},
    {SDLK_KP_DIVIDE, kKeyPadDivide, true},
    {SDLK_PLUS, kKeyPlus},
    {SDLK_EQUALS, kKeyPlus},
    {SDLK_COMMA, kKeyComma},
    {SDLK_MINUS, kKeyMinus},
    {SDLK_PERIOD, kKeyPeriod},
};

// The number pad in SDL's order (1 to 9, 0, point), with Num Lock and without.
constexpr int kPadKeys[][2] = {
    {kKeyPad0 + 1, kKeyEnd},    {kKeyPad0 + 2, kKeyDown},  {kKeyPad0 + 3, kKeyPageDown}, {kKeyPad0 + 4, kKeyLeft},
    {kKeyPad0 + 5, kKeyClear},  {kKeyPad0 + 6, kKeyRight}, {kKeyPad0 + 7, kKeyHome},     {kKeyPad0 + 8, kKeyUp},
    {kKeyPad0 + 9, kKeyPageUp}, {kKeyPad0, kKeyInsert},    {kKeyPadPoint, kKeyDelete},
};

int UnnamedKeyOf(const SDL_Keysym& symbol) {
    const SDL_Keycode code = symbol.sym;
    if (code >= SDLK_a && code <= SDLK_z) return 'A' + (code - SDLK_a);
    if (code >= SDLK_0 && code <= SDLK_9) return code;
    if (code >= SDLK_F1 && code <= SDLK_F12) return kKeyF1 + (code - SDLK_F1);
    if (code >= SDLK_KP_1 && code <= SDLK_KP_PERIOD) return kPadKeys[code - SDLK_KP_1][symbol.mod & KMOD_NUM ? 0 : 1];
    // A layout of another script, such as Cyrillic: its shortcuts go by the Latin letter in the same place.
    constexpr SDL_Keycode kLastLatin = 0x24F;
    const bool isOtherScript = code > kLastLatin && !(code & SDLK_SCANCODE_MASK);
    if (isOtherScript && symbol.scancode >= SDL_SCANCODE_A && symbol.scancode <= SDL_SCANCODE_Z) {
        return 'A' + (symbol.scancode - SDL_SCANCODE_A);
    }
    return kKeyNone;
}

}  // namespace

KeyRecord KeyOf(const SDL_Keysym& symbol) {
    for (const NamedKey& named : kNamedKeys) {
        if (named.code == symbol.sym) return {named.key, 1, symbol.scancode, named.isExtended};
    }
    return {UnnamedKeyOf(symbol), 1, symbol.scancode};
}

// The right Alt key types characters in most layouts, so it is no modifier.
unsigned ModifiersOf(const SDL_Keysym& symbol) {
    return (symbol.mod & KMOD_CTRL ? kControlBit : 0u) | (symbol.mod & KMOD_LALT ? kAltBit : 0u) |
           (symbol.mod & KMOD_SHIFT ? kShiftBit : 0u);
}

}  // namespace platform
