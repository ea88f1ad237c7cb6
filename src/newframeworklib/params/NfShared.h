#pragma once

#include <array>
#include <atomic>
#include <bit>
#include <cstdint>
#include <type_traits>

// A number that one thread may write while others read it, and that copies like a plain one. Each read and write stands
// for itself: it tells nothing about other fields.
template <class T>
class CNfShared {
public:
    constexpr CNfShared(T value = T{}) : value_(value) {}
    CNfShared(const CNfShared& other) : value_(other.load()) {}
    CNfShared& operator=(const CNfShared& other) { return *this = other.load(); }
    CNfShared& operator=(T value) {
        value_.store(value, std::memory_order_release);
        return *this;
    }

    operator T() const { return load(); }
    T load() const { return value_.load(std::memory_order_acquire); }
    T exchange(T value) { return value_.exchange(value); }

    T operator|=(T bits) { return value_.fetch_or(bits) | bits; }
    T operator&=(T bits) { return value_.fetch_and(bits) & bits; }

private:
    std::atomic<T> value_;
};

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
