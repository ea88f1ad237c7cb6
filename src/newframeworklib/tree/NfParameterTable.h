#pragma once

#include <cstdint>
#include <functional>
#include <limits>
#include <span>
#include <string>
#include <type_traits>
#include <utility>

#include "newframeworklib/params/NfParameter.h"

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

// Leads from a record to one variable in it, and knows its type. A member that is an array gives its element i.
struct NfFieldRef {
    int dataType = 0;  // 0: the parameter keeps its value itself
    int length = 0;    // of a char array
    void* (*find)(void* record, int i) = nullptr;
    const void* recordType = nullptr;
};

namespace NfTable {

template <class Record>
inline constexpr char kRecordType = 0;

template <class T>
struct MemberOf;
template <class Record, class Field>
struct MemberOf<Field Record::*> {
    using RecordType = Record;
};

template <class T>
constexpr int DataTypeOf() {
    if constexpr (std::is_same_v<T, int8_t>) return nfi8;
    if constexpr (std::is_same_v<T, uint8_t> || std::is_same_v<T, bool>) return nfu8;
    if constexpr (std::is_same_v<T, int16_t>) return nfi16;
    if constexpr (std::is_same_v<T, uint16_t>) return nfu16;
    if constexpr (std::is_same_v<T, int32_t>) return nfint;
    if constexpr (std::is_same_v<T, float>) return nffloat;
    if constexpr (std::is_same_v<T, std::string>) return nfstring;
    if constexpr (std::is_array_v<T>) return nfasciiz;
    return 0;
}

template <class T>
constexpr bool kIsCharArray = std::is_array_v<T>&& std::is_same_v<std::remove_extent_t<T>, char>;

template <class T>
decltype(auto) Element(T& member, int i) {
    if constexpr (std::is_array_v<T> && !kIsCharArray<T>) {
        return (member[i]);
    } else if constexpr (requires { std::tuple_size<T>::value; }) {
        return (member[static_cast<size_t>(i)]);
    } else {
        return (member);
    }
}

template <auto First, auto... Rest, class Record>
decltype(auto) Walk(Record& record, int i) {
    if constexpr (sizeof...(Rest) == 0) {
        return Element(record.*First, i);
    } else {
        return Walk<Rest...>(Element(record.*First, i), i);
    }
}

template <auto First, auto... Rest>
constexpr NfFieldRef MakeField() {
    using Record = typename MemberOf<decltype(First)>::RecordType;
    using Target = std::remove_reference_t<decltype(Walk<First, Rest...>(std::declval<Record&>(), 0))>;
    static_assert(DataTypeOf<Target>() != 0, "a parameter cannot be bound to this type");
    return {DataTypeOf<Target>(), kIsCharArray<Target> ? static_cast<int>(sizeof(Target)) : 0,
            [](void* record, int i) -> void* { return &Walk<First, Rest...>(*static_cast<Record*>(record), i); },
            &kRecordType<Record>};
}

}  // namespace NfTable

// NfField<&Settings::gain>, or on the way through members: NfField<&Settings::bands, &Band::attack>.
template <auto... Members>
inline constexpr NfFieldRef NfField = NfTable::MakeField<Members...>();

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
    float scale = 1.0F;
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

class CNfTableDeclarer {
public:
    CNfTableDeclarer(CNfBuilder& builder, CNfParameterCallback* owner) : builder_(builder), owner_(owner) {}
    // The record holds the values of the rows that name a field.
    template <class Record>
    CNfTableDeclarer(CNfBuilder& builder, CNfParameterCallback* owner, Record& record)
        : builder_(builder), owner_(owner), record_(&record), recordType_(&NfTable::kRecordType<Record>) {}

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
    void DeclareItem(std::span<const NfRow> rows, int i);  // all rows once, as those of item i

private:
    void DeclareParameter(const NfRow& row, int i, bool isItem);

    CNfBuilder& builder_;
    CNfParameterCallback* const owner_;
    void* const record_ = nullptr;
    const void* const recordType_ = nullptr;
    int repeat_ = 1;
    Finish finish_;
};
