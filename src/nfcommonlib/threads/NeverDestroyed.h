#pragma once

#include <utility>

// A process-wide object that is built on first use (as a function's static) and never destroyed. Threads and other
// static objects may use it until the very end of the process, whatever the order of their ends.
template <typename T>
class CNeverDestroyed {
public:
    template <typename... Arguments>
    explicit CNeverDestroyed(Arguments&&... arguments) : value_(std::forward<Arguments>(arguments)...) {}
    ~CNeverDestroyed() {}
    CNeverDestroyed(const CNeverDestroyed&) = delete;
    CNeverDestroyed& operator=(const CNeverDestroyed&) = delete;

    T& Get() { return value_; }

private:
    union {
        T value_;
    };
};
