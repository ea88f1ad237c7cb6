#pragma once

#include <cstdint>

namespace platform {

// Keys by their meaning in the user's layout. Digits and letters are '0' to '9' and 'A' to 'Z'. The numbers are those
// that front panels and settings use, so this is a plain enumeration that compares with them.
enum Key : int {
    kKeyNone = 0,
    kKeyBackspace = 8,
    kKeyTab = 9,
    kKeyClear = 12,  // 5 on the number pad, without Num Lock
    kKeyReturn = 13,
    kKeyShift = 16,
    kKeyControl = 17,
    kKeyAlt = 18,
    kKeyPause = 19,
    kKeyCapsLock = 20,
    kKeyEscape = 27,
    kKeySpace = 32,
    kKeyPageUp = 33,
    kKeyPageDown = 34,
    kKeyEnd = 35,
    kKeyHome = 36,
    kKeyLeft = 37,
    kKeyUp = 38,
    kKeyRight = 39,
    kKeyDown = 40,
    kKeyInsert = 45,
    kKeyDelete = 46,
    kKeyMenu = 93,
    kKeyPad0 = 96,  // to kKeyPad0 + 9
    kKeyPadMultiply = 106,
    kKeyPadPlus = 107,
    kKeyPadMinus = 109,
    kKeyPadPoint = 110,
    kKeyPadDivide = 111,
    kKeyF1 = 112,  // to kKeyF1 + 11
    kKeyF2 = 113,
    kKeyPlus = 187,
    kKeyComma = 188,
    kKeyMinus = 189,
    kKeyPeriod = 190,
};

enum ModifierBit : unsigned { kControlBit = 1, kAltBit = 2, kShiftBit = 4 };

struct KeyRecord {
    int key = kKeyNone;
    int repeatCount = 1;
    int scanCode = 0;
    bool isExtended = false;  // the right-hand twin of a key, or one of the blocks between letters and number pad
};

// The control character that a key types (Return, Tab, Backspace, Escape, Ctrl with a letter); 0 for other keys.
constexpr char ControlCharacterOf(int key, unsigned modifiers) {
    if (modifiers & kAltBit) return 0;
    if (!(modifiers & kControlBit)) {
        const bool types = key == kKeyBackspace || key == kKeyTab || key == kKeyReturn || key == kKeyEscape;
        return types ? static_cast<char>(key) : 0;
    }
    if (key == kKeyReturn) return '\n';
    return key >= 'A' && key <= 'Z' ? static_cast<char>(key - 'A' + 1) : 0;
}

}  // namespace platform
