#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "nfcommonlib/text/StringAbbr.h"

// Meters as displays and the remote link see them: the values of one moment, with everything that is needed to draw
// them.

// What an item of a meter means. Levels run to 64000, the full bar.
enum NfMeterItemKind : uint16_t {
    kNfMeterLevel = 1,  // to 4: levels 0 to 3
    kNfMeterPeakLine = 5,
    kNfMeterScaleOffset = 6,  // scales in hundredths
    kNfMeterScaleTop = 7,
    kNfMeterScaleBottom = 8,
    kNfMeterScaleSpan = 9,
    kNfMeterGradient = 10,  // to 13: of levels 0 to 3; bit 15 of the value greys them
    kNfMeterPeakGradient = 14,
    kNfMeterStatus = 15,
    kNfMeterScaleStep = 19,
    kNfMeterBackground = 20,
    kNfMeterLevel4 = 21,
    kNfMeterGradient4 = 22,
    kNfMeterFirstWithExt = 0x4000,
    kNfMeterGroupTitle = 0xF001,
    kNfMeterText = 0xF100  // + cell
};
constexpr uint16_t kNfMeterGrey = 0x8000;

// The colours of bars, each a ramp that nfguivis/meters/NfFlexmeterGradients.cpp gives. Numbers are sent.
namespace NfMeterColour {
enum : uint16_t {
    Amber = 0,
    DarkAmber,
    DarkerAmber,
    Red,
    Maroon,
    Black,
    RedFromCentre,
    YellowFromCentre,
    LoudnessTarget,
    LoudnessWithTarget,
    PaleFromCentre,
    Loudness,
    Green,
    DarkGreen,
    DarkerGreen,
    PlainRed,
    Blue,
    DarkBlue,
    DarkerBlue,
    RedGlow,
    BrightRedGlow,
    GreenGlow,
    BrightGreenGlow,
    NarrowLoudnessTarget,
    NarrowLoudnessWithTarget,
    NarrowLoudness,
    GreenAboveRed,
    LeafGreen,
    FadingRed,
    AmberAboveRed,
    BrightWhite,
    White,
    Grey,
    FlatRed,
    BlueToGreen,
    MiddleLoudnessTarget,
    BlueToRed,
    LoweredLoudness,
    Count
};
}

// What an item carries when 16 bits do not hold it. The top four bits of its kind tell which.
struct CNfMeterDataItemExt {
    virtual ~CNfMeterDataItemExt() = default;
    virtual std::shared_ptr<CNfMeterDataItemExt> Clone() const = 0;
    virtual bool Equals(const CNfMeterDataItemExt& other) const = 0;  // of the same class
};
struct CNfMeterDataItemExt_DWORD : CNfMeterDataItemExt {
    std::shared_ptr<CNfMeterDataItemExt> Clone() const override;
    bool Equals(const CNfMeterDataItemExt& other) const override;
    uint32_t value = 0;
};
struct CNfMeterDataItemExt_Data : CNfMeterDataItemExt {
    std::shared_ptr<CNfMeterDataItemExt> Clone() const override;
    bool Equals(const CNfMeterDataItemExt& other) const override;
    std::vector<uint8_t> bytes;
};
struct CNfMeterDataItemExt_StringAbbr : CNfMeterDataItemExt {
    std::shared_ptr<CNfMeterDataItemExt> Clone() const override;
    bool Equals(const CNfMeterDataItemExt& other) const override;
    CStringAbbr text;
};

class CNfMeterDataItem {
public:
    uint16_t value = 0;
    uint16_t kind = 0;
    bool changed = false;

    // Copies of an item share their extension, so what GetExt gives never changes. To change it, ask GetOrCreateExt
    // each time anew: it gives the item one of its own. Null for kinds without extension.
    const CNfMeterDataItemExt* GetExt() const { return ext_.get(); }
    CNfMeterDataItemExt* GetOrCreateExt();
    const std::shared_ptr<const CNfMeterDataItemExt>& ShareExt() const { return ext_; }
    void SetExt(std::shared_ptr<const CNfMeterDataItemExt> ext) { ext_ = std::move(ext); }

private:
    std::shared_ptr<const CNfMeterDataItemExt> ext_;
};

enum NfMeterType : int {
    kNfMeterBar = 0,
    kNfMeterInvertedBar = 1,
    kNfMeterSymmetric = 2,
    kNfMeterCentreZero = 3,
    kNfMeterScale = 1000,
    kNfMeterStatusValues = 2000,  // not drawn
    kNfMeterTextRow = 3000,
    kNfMeterStatusText = 4000
};

// What describes a meter, besides its items.
struct NfMeterTraits {
    std::string GetHelpName() const;

    int type = kNfMeterInvertedBar;
    std::string name, groupName, helpName;
    CStringAbbr title;                  // meters that follow each other with one groupId share it as their label
    int groupId = -1;                   // also chooses the cell of a layout grid
    int sizeShare = 100, gapShare = 0;  // percent: width in the row, gap after a group
    bool plusSign = false;              // of a scale
    bool operator==(const NfMeterTraits&) const = default;

    // --- Idle: no program switches these on ---
    bool flag1 = false;  // sent, but not drawn
};

struct CNfMeterSource : NfMeterTraits {
    std::vector<CNfMeterDataItem> items;
};

struct CNfMeterData {
    uint32_t time = 0;  // object time
    std::vector<CNfMeterSource> sources;
    std::vector<uint16_t> order;  // the sources that are shown, as they follow each other
};

// A rectangle of a layout grid and what it shows.
struct CNfMeterLayoutCell {
    void AddGroupRange(int first, int last) { ranges.emplace_back(first, last); }

    int left = 0, top = 0, right = 0, bottom = 0;
    uint8_t horizontal = 0, labels = 1, scale = 1;
    uint8_t inverted = 0;  // shows the groups outside its ranges
    int style = 23;
    int colour = 0;
    std::vector<std::pair<int, int>> ranges;

    // --- Idle: no program switches these on ---
    void SetPosition(int l, int t, int r, int b);  // grid units, the ends excluded
};

// An arrangement of meters for displays of some sizes; in pixels that do not depend on the resolution.
struct CNfMeterLayoutGrid {
    void AddCell(const CNfMeterLayoutCell& cell) { cells.push_back(cell); }

    int minWidth = 0, maxWidth = 100000, minHeight = 0, maxHeight = 100000;
    float minRatio = 0, maxRatio = 1000;           // width to height, for being chosen
    float fitMinRatio = 0.01F, fitMaxRatio = 100;  // to which the display fits it
    bool frontPanelUse = true, displayUse = true;
    std::vector<CNfMeterLayoutCell> cells;
};

struct CNfMeterLayoutGridManager {
    const CNfMeterLayoutGrid* FindGrid(int width, int height, bool frontPanel) const;  // null when none fits

    std::vector<CNfMeterLayoutGrid> grids;
};
