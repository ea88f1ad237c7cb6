#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "newframeworklib/choices/NfGrayList.h"
#include "newframeworklib/choices/NfMultistring.h"
#include "newframeworklib/texts/NfTitle.h"
#include "nfcommonlib/threads/NfShared.h"

class CNfParameter;

// Control types, in the order of their numbers.
enum : int { nfslider, nftoggle, nfmultistring, nfedit, nftext, nfcommand, nfcoupler, nfalarm };
// Data types. nfasciiz is a char array of the owner.
enum : int { nfi8 = 1, nfu8, nfi16, nfu16, nfint, nffloat, nfstring, nfasciiz, nfnodata };

// A bit of the two flag words: 0 to 31 of flags, 32 and up of flags2. The words are sent as they are.
enum class NfFlag : int {
    BreakBefore = 0,  // starts a row or column
    BreakAfter,       // ends a row
    NoSave,           // not written to settings and presets
    NoLoad,           // not read from them
    Visible,
    NoModified = 7,  // never reported as modified
    NoStored,        // has no value in the backup preset
    GroupBreak,      // starts a group line, section or sub-category
    Display13 = 13,  // Display...: carried for the remote GUI; multistrings use 13, 23 and 28
    Display14,
    FromProxy,
    DigitsFirst,            // the keyboard opens on digits
    KeepWithSettings = 20,  // saved and loaded with the settings in spite of NoSave and NoLoad
    Display23 = 23,
    ServerLink,  // a link whose changes are sent by themselves
    Display25,
    Display26,
    Display28 = 28,
    Protected = 30,  // set by the preset protection

    ReadOnly = 32,
    xPreset,   // not part of presets
    Volatile,  // changes all the time: saved at leisure
    FrontPanelOnly,
    NotOnFrontPanel,
    SameHostOnly,  // not over a remote connection
    WebHidden,
    Internal,
    StoreByIdentifier,  // saved as the identifier of the choice, not as its number
    OneLine,
    NoLabel,
    Monospace,
    Monospace2,
    LowerCaseEntry,
    ShortText,
    SubCategoryEnd = 48,
    ShowSectionTitle,
    KeepFlat,
    NotInMenu,
    Debug
};

// Several flags at once, for tables.
class CNfFlagSet {
public:
    constexpr CNfFlagSet() = default;
    constexpr CNfFlagSet(NfFlag flag) : bits_(uint64_t{1} << static_cast<int>(flag)) {}
    constexpr CNfFlagSet operator|(CNfFlagSet other) const { return CNfFlagSet(bits_ | other.bits_); }
    constexpr uint32_t GetFlags() const { return static_cast<uint32_t>(bits_); }
    constexpr uint32_t GetFlags2() const { return static_cast<uint32_t>(bits_ >> 32); }

private:
    constexpr explicit CNfFlagSet(uint64_t bits) : bits_(bits) {}
    uint64_t bits_ = 0;
};
constexpr CNfFlagSet operator|(NfFlag a, NfFlag b) {
    return CNfFlagSet(a) | b;
}

constexpr uint32_t kNfNoColour = 0xFF000000;
constexpr int kNfMaxAuxBytes = 8;

// Where a parameter stands. A link has its own; everything else it takes from its master.
struct CNfParameterPlace {
    std::string key;                // unique within a core
    std::string shortId;            // id of the adjustment levels
    std::string lookupName;         // set by the tree; read it with GetLookupName
    CNfShared<int32_t> index = -1;  // position in the tree's list and number on the wire, -1 outside a tree
    CNfShared<int32_t> instance = -1, core = -1;
    CNfTitle groupTitle, sectionTitle;  // set by the builder
    CNfShared<int32_t> visListIndex = -1;
    CNfShared<int32_t> callbackId = -1, callbackIndex = -1;  // free for the owner's callback
    CNfShared<uint32_t> exclusionBits = 0;  // bit i: not shown at adjustment level i; set by the builder
};

// Edit styles: which keys a text field offers first, and whether it has several lines.
constexpr int32_t kNfEditUrl = 1;
constexpr int32_t kNfEditPassword = 2;  // hidden wherever values are shown, logged or stored
constexpr int32_t kNfEditLocation = 3;  // a path or URL
constexpr int32_t kNfEditPath = 4;
constexpr int32_t kNfEditNumber = 5;  // also an IP address, or codes in hex
constexpr int32_t kNfEditCapitals = 6;
constexpr int32_t kNfEditLongText = 7;
constexpr int32_t kNfEditLongNumbers = 8;

// Confirm modes: which changes the operator is asked about first.
constexpr int32_t kNfConfirmAlways = 2;
constexpr int32_t kNfConfirmOn = 3;
constexpr int32_t kNfConfirmOff = 4;

// What a parameter is. Fill the fields in directly while declaring it. From Finalize on other threads read them:
// numbers may still be changed, texts and lists only through the operations of CNfParameter.
struct CNfParameterTraits {
    CNfTitle title;  // variants with a value format ("Gain: %.1f dB"); second: short label
    CNfShared<int32_t> controlType = nfslider;
    CNfShared<int32_t> dataType = nfint;
    CNfShared<int32_t> minValue = 0, maxValue = 100;  // raw; the minimum may be above the maximum
    CNfShared<int32_t> defaultValue = 0;              // taken at Finalize
    std::string defaultText;
    CNfShared<float> scale = 1.0F, offset = 0.0F;  // x = raw / scale + offset
    CNfShared<int32_t> curve = 0, curveArg = 0;    // value curve of x, and its decimals

    struct ValueTitle {
        int32_t value = 0;
        CStringAbbr title;
    };
    std::vector<ValueTitle> valueTitles;  // shown in place of title for one exact value
    CNfParameterAutoGrayList grayList;
    std::vector<CNfParameter*> members, members2;  // of a coupler: moved with it, moved against it

    std::array<uint8_t, kNfMaxAuxBytes> auxBytes{};
    CNfShared<int32_t> auxCount = 0;
    CNfShared<uint32_t> colour = kNfNoColour;
    std::string optionText;              // blank-separated words and name=value pairs
    std::string translation;             // expression that gives the display text
    CNfShared<int32_t> confirmMode = 0;  // 0: never asks
    std::string confirmText;             // "\n" separates lines
    CNfShared<int32_t> confirmIcon = 0;
    CNfShared<int32_t> editStyle = 0;
    CNfShared<int32_t> maxTextLength = 256;           // letters
    bool (*isValidText)(std::string_view) = nullptr;  // for Accepts; null: any text
    bool (*isOpenText)(std::string_view) = nullptr;   // what operators below the administrator may choose; null: any
    CNfShared<int32_t> priority = -1;                 // 0 and more: "Minimal" page; 1000 and more: header list
    CNfShared<int32_t> lineStyle = 0, sizeHint = 0, minWidth = 0, minHeight = 0;
    std::string helpId;
    CNfShared<int32_t> helpSubIndex = 0;
    CNfShared<int32_t> displaySet = -1;
    CNfShared<uint32_t> guiFlags = 0;                                                 // bit 1: no key in tooltips
    CNfShared<uint32_t> flags = 1U << static_cast<int>(NfFlag::Visible), flags2 = 0;  // use Has and Set
    CNfShared<uint32_t> accessBits = 0;  // bit 0 factory calibration, 1 a further closed class, 2 not on web pages
    CNfShared<uint32_t> userMask = ~0U;  // bit n-1: custom level n may change it
};
