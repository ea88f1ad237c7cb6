#pragma once

#include <atomic>

// A number that one thread may write while others, audio threads too, read it, and that copies like a plain one. Each
// read and write stands for itself: it tells nothing about other fields.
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
    static_assert(std::atomic<T>::is_always_lock_free);
    std::atomic<T> value_;
};
