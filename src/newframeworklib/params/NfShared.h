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

// A copy of a record whose fields are bound to parameters, while others may be setting them: each field is whole.
template <class Record>
Record NfCopyBound(const Record& record) {
    static_assert(std::is_trivially_copyable_v<Record> && alignof(Record) == sizeof(uint32_t));
    using Word [[gnu::may_alias]] = uint32_t;
    std::array<uint32_t, sizeof(Record) / sizeof(uint32_t)> words;
    const auto* const from = reinterpret_cast<const Word*>(&record);
    for (size_t i = 0; i < words.size(); ++i) words[i] = __atomic_load_n(from + i, __ATOMIC_RELAXED);
    return std::bit_cast<Record>(words);
}
