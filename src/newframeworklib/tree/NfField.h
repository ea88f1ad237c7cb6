#pragma once

#include <cstdint>
#include <string>
#include <tuple>
#include <type_traits>
#include <utility>

#include "newframeworklib/params/NfParameterFields.h"

// The variable of a settings record that a row of a parameter table is bound to: NfField<&Settings::gain>, or on the
// way through members NfField<&Settings::bands, &Band::attack>.

// Leads from a record to one variable in it, and knows its type. A member that is an array gives its element i.
struct NfFieldRef {
    int dataType = 0;  // 0: the parameter keeps its value itself
    int length = 0;    // of a char array
    int count = 0;     // elements, 0 for a single variable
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
    using FieldType = Field;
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

template <class T>
constexpr int CountOf() {
    if constexpr (std::is_array_v<T> && !kIsCharArray<T>) {
        return static_cast<int>(std::extent_v<T>);
    } else if constexpr (requires { std::tuple_size<T>::value; }) {
        return static_cast<int>(std::tuple_size_v<T>);
    } else {
        return 0;
    }
}

// Of the shortest array on the way.
template <auto... Members>
constexpr int CountOnTheWay() {
    int count = 0;
    for (const int next : {CountOf<typename MemberOf<decltype(Members)>::FieldType>()...}) {
        if (next > 0 && (count == 0 || next < count)) count = next;
    }
    return count;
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
            CountOnTheWay<First, Rest...>(),
            [](void* record, int i) -> void* { return &Walk<First, Rest...>(*static_cast<Record*>(record), i); },
            &kRecordType<Record>};
}

}  // namespace NfTable

template <auto... Members>
inline constexpr NfFieldRef NfField = NfTable::MakeField<Members...>();

// The record whose fields the rows of a table name.
class CNfTableRecord {
public:
    CNfTableRecord() = default;
    template <class Record>
    explicit CNfTableRecord(Record& record) : record_(&record), type_(&NfTable::kRecordType<Record>) {}

    // Item i of the field. Null for a row that names no field, and with a line in the log for one that is not there.
    void* Find(const NfFieldRef& field, int i, const char* row) const;

private:
    void* record_ = nullptr;
    const void* type_ = nullptr;
};

// A text of a repeated row: {i} becomes the index of the item from 0, {n} the same from 1.
std::string NfNumbered(const char* text, int i);
