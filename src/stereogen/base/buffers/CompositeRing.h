#pragma once

#include <atomic>
#include <complex>
#include <cstdint>
#include <span>
#include <vector>

// Takes the finished composite from the thread that collects it to the one that hands over blocks. When nobody reads
// for too long, all that has piled up is dropped, so that the reader goes on with the present.
class CompositeRing {
public:
    using Frame = std::complex<float>;
    static constexpr uint32_t kFrames = 1 << 18;  // over a second at 192 kHz

    CompositeRing() : frames_(kFrames) {}

    void Write(std::span<const Frame> frames);                // one thread
    [[nodiscard]] size_t Read(std::span<Frame> destination);  // another one; returns the number of frames

private:
    std::vector<Frame> frames_;
    std::atomic<uint32_t> written_{0}, read_{0};
    std::atomic<bool> overrun_{false};
};
