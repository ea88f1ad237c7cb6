#pragma once

#include <vector>

#include "nfguilib/controls/keyboard/OnScreenKeyboardParams.h"

// Which keys an on-screen keyboard has in each of its states, and where they stand.
namespace nfgui {

enum OskKeyKind {
    OSK_CHAR,
    OSK_GAP,
    OSK_LAYOUT,
    OSK_SHIFT,
    OSK_NUMBERS,
    OSK_ACCENTS,
    OSK_BACKSPACE,
    OSK_LEFT,
    OSK_RIGHT,
    OSK_DONE,
    OSK_SYMBOLS,
    OSK_ABORT,
    OSK_UP,
    OSK_DOWN,
    OSK_NEWLINE,
};

struct OskKey {
    OskKeyKind kind = OSK_CHAR;
    CStringAbbr label;
    float edgeWidth = 0;  // of the row's width; 0: the key shares the middle of the row
    int widthUnits = 1;   // its share of that
    SkinPicture iconId = SkinPicture::None;
    float iconScale = 1;
    bool repeats = false;
};

using OskRow = std::vector<OskKey>;

struct OskState {
    OskLayout layout = OskLayout::Qwerty;
    OskPage page = OskPage::Letters;
    OskShift shift = OskShift::Automatic;
    bool isWordStart = true;  // the automatic shift gives a capital
    bool isCompact = false;

    bool operator==(const OskState&) const = default;
};

std::vector<OskRow> BuildOskRows(const OskState& state, const COnScreenKeyboardParams& params);
bool IsOskKeyLatched(const OskKey& key, const OskState& state);
// One rectangle for every key but the gaps, row by row.
std::vector<Rect> PlaceOskKeys(const std::vector<OskRow>& rows, const Rect& area, int gap);

}  // namespace nfgui
