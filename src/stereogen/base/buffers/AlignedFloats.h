#pragma once

#include <cstddef>
#include <memory>

// A block of floats on a 64-byte border, zeroed when it is made. Make it when a module is built, never on an audio
// thread.
class AlignedFloats {
public:
    AlignedFloats() = default;
    explicit AlignedFloats(std::size_t count);

    float* data() const { return floats_.get(); }
    std::size_t size() const { return size_; }
    float& operator[](std::size_t i) const { return floats_[i]; }

private:
    struct Release {
        void operator()(float* floats) const;
    };

    std::unique_ptr<float[], Release> floats_;
    std::size_t size_ = 0;
};
