#pragma once

#include <cstdint>
#include <vector>

// Growable list of numbers that keeps its memory: it allocates only when it outgrows its capacity, which then doubles.
class IntList {
public:
    explicit IntList(int capacity) { values_.reserve(static_cast<size_t>(capacity)); }

    void clear() { values_.clear(); }
    void push_back(int32_t value) {
        if (values_.size() == values_.capacity()) values_.reserve(2 * values_.capacity());
        values_.push_back(value);
    }
    int32_t at(int index) const { return index >= 0 && index < count() ? values_[static_cast<size_t>(index)] : 0; }
    int count() const { return static_cast<int>(values_.size()); }
    int capacity() const { return static_cast<int>(values_.capacity()); }

private:
    std::vector<int32_t> values_;
};
