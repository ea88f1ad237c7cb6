#pragma once

#include <functional>
#include <span>
#include <utility>

#include "newframeworklib/tree/NfField.h"
#include "newframeworklib/vis/meters/NfMeterSource.h"

// Meters, written as the table that they are:
//
//     struct Levels { std::array<uint16_t, 2> input{}; uint16_t gain = 0; };  // filled in OnMeterRefresh
//
//     constexpr NfMeterRow kMeters[] = {
//         NfMeterScale("input_range", kInputGroup, {.top = 0, .bottom = -48}),
//         {.name = "input{i}", .title = "Input|In", .group = kInputGroup, .repeat = true,
//          .items = {{kNfMeterLevel, NfField<&Levels::input>}, {kNfMeterGradient, NfMeterColour::Green}}},
//     };
//
//     CNfMeterDeclarer(meters, this, levels_).Repeat(2).Declare(kMeters);
//
// In names and titles {i} is the index of a repeated row from 0, {n} the same from 1. Where the help
// of a meter stands, CNfVis::GetHelpId tells.

// A constant, or a field of the owner's record.
struct NfMeterItemRow {
    constexpr NfMeterItemRow() = default;
    constexpr NfMeterItemRow(int itemKind, int constant, int ownersLink = 0)
        : kind(itemKind), value(constant), link(ownersLink) {}
    constexpr NfMeterItemRow(int itemKind, const NfFieldRef& variable, float fall = 0)
        : kind(itemKind), field(variable), decay(fall) {}

    int kind = 0;  // NfMeterItemKind; 0 ends the list
    int value = 0;
    NfFieldRef field{};
    int link = 0;     // as in CNfMeterDataItemSource
    float decay = 0;  // likewise
};

struct NfMeterRow {
    int type = kNfMeterBar;
    const char* name = "";
    const char* title = "";      // variants, longest first, with "|" between them; empty: the declarer's
    int group = -1;              // meters that follow each other with one group share the title
    const char* groupName = "";  // by which a display finds them
    int sizeShare = 100;         // percent
    bool plusSign = false;       // of a scale
    bool repeat = false;         // once per item of the declarer's count
    NfMeterItemRow items[9]{};
};

// Labels from top to bottom, plain numbers in the unit of the meter: dB, LUFS, percent ...
struct NfMeterRange {
    float top = 0, bottom = -60;
    float span = top - bottom;  // that the length of the bar stands for
    float step = 0;             // between labels; 0: as fits the span
    NfFieldRef fullBar{};       // where a full bar is not always the top: its value in hundredths
};
constexpr NfMeterRow NfMeterScale(const char* name, int group, const NfMeterRange& range) {
    const auto hundredths = [](float x) { return static_cast<int>(100 * x + (x < 0 ? -0.5F : 0.5F)); };
    NfMeterRow row{.type = kNfMeterScale, .name = name, .group = group};
    NfMeterItemRow* item = row.items;
    const int top = hundredths(range.top);
    *item++ = range.fullBar.dataType != 0 ? NfMeterItemRow(kNfMeterScaleOffset, range.fullBar)
                                          : NfMeterItemRow(kNfMeterScaleOffset, top);
    *item++ = {kNfMeterScaleTop, top};
    *item++ = {kNfMeterScaleBottom, hundredths(range.bottom)};
    *item++ = {kNfMeterScaleSpan, hundredths(range.span)};
    if (range.step > 0) *item = {kNfMeterScaleStep, hundredths(range.step)};
    return row;
}

// Declares tables in a set of meters, before the tree is finalised. The owner is called on the vis thread.
class CNfMeterDeclarer {
public:
    template <class Record>
    CNfMeterDeclarer(CNfVisMeters& meters, CNfMeterSourceCallback* owner, Record& record)
        : meters_(meters), owner_(owner), record_(record) {}

    // For rows that repeat.
    CNfMeterDeclarer& Repeat(int count) {
        repeat_ = count;
        return *this;
    }
    // For rows without a title.
    CNfMeterDeclarer& Titled(const CStringAbbr& title) {
        title_ = title;
        return *this;
    }
    // Called for each meter before it is added: what no column has.
    using Finish = std::function<void(CNfMeterSourceDesc& meter)>;
    CNfMeterDeclarer& BeforeAdd(Finish finish) {
        finish_ = std::move(finish);
        return *this;
    }

    void Declare(std::span<const NfMeterRow> rows);
    void DeclareItem(std::span<const NfMeterRow> rows, int i);  // all rows once, as those of item i

private:
    void DeclareMeter(const NfMeterRow& row, int i);

    CNfVisMeters& meters_;
    CNfMeterSourceCallback* const owner_;
    const CNfTableRecord record_;
    int repeat_ = 1;
    CStringAbbr title_;
    Finish finish_;
};
