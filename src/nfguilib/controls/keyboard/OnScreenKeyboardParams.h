#pragma once

#include <string>

#include "nfguilib/controls/UiControlParams.h"
#include "nfguilib/controls/edit/EditBox.h"

namespace nfgui {

enum class OskLayout { Qwerty = 0, Azerty = 1, Qwertz = 2, Dvorak = 3, Alphabetic = 4, Fitaly = 5 };  // as stored
enum class OskPage { Letters = 0, Numbers = 1, Accents = 2, Symbols = 3 };  // only Fitaly has symbols apart
enum class OskShift { Automatic = 0, OneCapital = 1, Capitals = 2, Small = 3 };

// The value of a keyboard's CN_CLICKED.
constexpr int kOskDone = 1;
constexpr int kOskAbort = 2;

struct COnScreenKeyboardParams : CUiControlParams {
    Watched<CEditBox> editBox;  // gets the keys

    OskLayout defaultLayout = OskLayout::Qwerty;  // when the settings file holds none
    OskPage initialPage = OskPage::Letters;
    OskShift initialShift = OskShift::Automatic;
    std::string initialKey;  // the label of the key that has the focus

    bool colonForApostrophe = false;  // these two on the letters page
    bool backslashForSemicolon = false;
    bool showAbort = false;
    bool allowFitalyCode = true;  // Done on the code word unlocks that layout
    bool multiLine = false;       // keys for up, down and a new line
    bool doneAsIcon = false;
    bool hideDone = false;
    bool forceCompact = false;  // `compact` decides between five rows and four, instead of the rectangle's shape
    bool compact = false;
    bool preview = true;  // a held key shows enlarged above the finger

    std::string settingsFile;  // keeps the layout; empty: nothing is kept
    std::string settingsSection = "OSK";
};

}  // namespace nfgui
