#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>

// Growable list of numbers that keeps its memory: it allocates only when it outgrows its capacity, which then doubles.
class IntList {
public:
    explicit IntList(int capacity) : data_(new int32_t[capacity]), capacity_(capacity) { data_[0] = 0; }

    void clear() {
        count_ = 0;
        data_[0] = 0;
    }
    void push_back(int32_t value) {
        if (count_ == capacity_) {
            std::unique_ptr<int32_t[]> larger(new int32_t[2 * capacity_]);
            std::copy_n(data_.get(), count_, larger.get());
            data_ = std::move(larger);
            capacity_ *= 2;
        }
        data_[count_++] = value;
    }
    int32_t at(int index) const { return data_[index]; }
    int count() const { return count_; }
    int capacity() const { return capacity_; }

private:
    std::unique_ptr<int32_t[]> data_;
    int count_ = 0;
    int capacity_;
};
