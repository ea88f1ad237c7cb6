#pragma once

#include <atomic>

// A setting that some threads change while the audio thread uses it. Each access is whole; nothing else is ordered by
// it.
template <class T>
class LiveValue {
public:
    LiveValue(T value = T()) : value_(value) {}
    LiveValue(const LiveValue& other) : value_(T(other)) {}
    LiveValue& operator=(const LiveValue& other) { return *this = T(other); }
    LiveValue& operator=(T value) {
        value_.store(value, std::memory_order_relaxed);
        return *this;
    }
    operator T() const { return value_.load(std::memory_order_relaxed); }

private:
    std::atomic<T> value_;
    static_assert(std::atomic<T>::is_always_lock_free);
};
