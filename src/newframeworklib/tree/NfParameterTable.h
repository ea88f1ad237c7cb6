#pragma once

#include <cstdint>
#include <functional>
#include <limits>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfField.h"

class CNfBuilder;

// Sets of parameters, written as the tables that they are:
//
//     struct ExpanderSettings { int16_t range = 0; std::array<int16_t, 7> threshold{}; };
//
//     constexpr NfRow kExpanderRows[] = {
//         NfGroup("gnf_exp", "Downward Expanders|Expanders|DExp"),
//         {.key = "ng_range", .shortId = "ny", .title = "Maximum Gain Reduction: %.0f dB|Max G/R: %.0f dB", .curve = 5,
//          .field = NfField<&ExpanderSettings::range>, .set = NfFlag::BreakAfter},
//         {.key = "ng_threshold[{i}]", .shortId = "nt{i}", .title = "B{n} Threshold: %.0f dBFS", .min = -90, .max = 0,
//          .field = NfField<&ExpanderSettings::threshold>, .repeat = true, .gray = {{NfGray::Equal, "ng_range", 0}}},
//     };
//
//     CNfTableDeclarer(builder, owner, settings).Declare(kExpanderRows);
//
// In texts {i} is the index of a repeated row from 0, {n} the same from 1.

struct NfGrayRow {
    int op = NfGray::Ignored;
    const char* source = nullptr;  // key in the same core; declared before
    int value = 0;
};

struct NfGrayRows {
    NfGrayRow first{}, second{}, third{};
};

struct NfChoiceRow {
    const char* titles = nullptr;  // variants, longest first, with "|" between them
    int value = 0;
    const char* identifier = "";
};

struct NfRow {
    enum class Kind : uint8_t { Parameter, Group, Section };

    Kind kind = Kind::Parameter;
    const char* key = "";
    const char* shortId = "";
    const char* title = "";  // variants, longest first, with "|" between them
    int control = nfslider;
    int type = 0;            // 0: that of the field, or nfint
    int min = 0, max = 100;  // raw
    int curve = 0;
    float scale = 1.0F;  // value = raw / scale; a float field holds the value, an integer one the raw number
    NfFieldRef field{};
    bool repeat = false;    // once per item of the declarer's count
    int value = 0;          // initial, where there is no field
    const char* text = "";  // likewise
    std::span<const NfChoiceRow> choices{};
    CNfFlagSet set{}, clear{};
    NfGrayRows gray{};
    const char* helpId = "";
    int id = -1;  // by which the owner's callback knows it; the item's number is callbackIndex
    int editStyle = 0, maxText = 256;
    NfChoiceRow atValue{};  // titles for one exact value
    bool (*isValidText)(std::string_view) = nullptr;
};

constexpr NfRow NfGroup(const char* key, const char* titles) {
    return {.kind = NfRow::Kind::Group, .key = key, .title = titles};
}
// An empty key ends the section.
constexpr NfRow NfSection(const char* key, const char* titles) {
    return {.kind = NfRow::Kind::Section, .key = key, .title = titles};
}

// A text between the parameters. It has no value.
constexpr NfRow NfLabel(const char* key, const char* title, CNfFlagSet flags = {}) {
    return {.key = key,
            .title = title,
            .control = nftext,
            .type = nfnodata,
            .min = std::numeric_limits<int>::min(),
            .max = std::numeric_limits<int>::max(),
            .set = NfFlag::NoSave | NfFlag::NoLoad | NfFlag::xPreset | flags};
}

constexpr int kNfNameMarkLetters = 4;  // of " (M)", which stands after the name of a preset that was changed

// Gives a core presets: the name of the one in use.
constexpr NfRow NfPresetName(const char* firstName) {
    return {.key = "presetname",
            .title = "Current Preset|Current|Cur",
            .control = nftext,
            .type = nfstring,
            .text = firstName,
            .set = NfFlag::xPreset,
            .clear = NfFlag::Visible,
            .maxText = 63 + kNfNameMarkLetters};
}

// A parameter made from one row, for those that stand in no builder's tree. It has neither field nor grey conditions.
std::unique_ptr<CNfParameter> NfMakeParameter(const NfRow& row, CNfParameterCallback* owner = nullptr, int i = 0);

// Declares tables in the builder's current core. A parameter that the owner needs later is found there by its key
// (FindParameterInCurrentCore).
class CNfTableDeclarer {
public:
    CNfTableDeclarer(CNfBuilder& builder, CNfParameterCallback* owner) : builder_(builder), owner_(owner) {}
    // The record holds the values of the rows that name a field.
    template <class Record>
    CNfTableDeclarer(CNfBuilder& builder, CNfParameterCallback* owner, Record& record)
        : builder_(builder), owner_(owner), record_(record) {}

    // For rows that repeat.
    CNfTableDeclarer& Repeat(int count) {
        repeat_ = count;
        return *this;
    }
    // Called for each parameter before it is added: what no column has.
    using Finish = std::function<void(CNfParameter& parameter, const NfRow& row, int i)>;
    CNfTableDeclarer& BeforeAdd(Finish finish) {
        finish_ = std::move(finish);
        return *this;
    }

    void Declare(std::span<const NfRow> rows);
    void Declare(const NfRow& row) { Declare(std::span(&row, 1)); }
    void DeclareItem(std::span<const NfRow> rows, int i);  // all rows once, as those of item i

private:
    void DeclareParameter(const NfRow& row, int i, bool isItem);

    CNfBuilder& builder_;
    CNfParameterCallback* const owner_;
    const CNfTableRecord record_;  // without a field in it, a parameter keeps its value itself
    int repeat_ = 1;
    Finish finish_;
};
