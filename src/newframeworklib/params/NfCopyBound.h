#pragma once

#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <type_traits>

// An unsigned number of that many bytes, and the same as a view of other variables.
template <size_t Bytes>
struct NfWord;
template <>
struct NfWord<1> {
    using Type = uint8_t;
    using View [[gnu::may_alias]] = uint8_t;
};
template <>
struct NfWord<2> {
    using Type = uint16_t;
    using View [[gnu::may_alias]] = uint16_t;
};
template <>
struct NfWord<4> {
    using Type = uint32_t;
    using View [[gnu::may_alias]] = uint32_t;
};

// A copy of a record whose fields are bound to parameters, while others may be setting them: each number is whole. The
// widest field gives the record its alignment, so no field lies across two words.
template <class Record>
Record NfCopyBound(const Record& record) {
    static_assert(std::is_trivially_copyable_v<Record>);
    using Word = NfWord<alignof(Record)>;
    std::array<typename Word::Type, sizeof(Record) / alignof(Record)> words;
    const auto* const from = reinterpret_cast<const typename Word::View*>(&record);
    for (size_t i = 0; i < words.size(); ++i) words[i] = __atomic_load_n(from + i, __ATOMIC_RELAXED);
    return std::bit_cast<Record>(words);
}
