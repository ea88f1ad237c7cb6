#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

// Measures the finished output on the collecting thread and passes it back to the chain, a block at a time.
//
// The chain gets each measurement kLagBlocks later. By then that block has been collected with any number of workers,
// so nobody locks or waits, and the regulation doesn't depend on which thread was faster.
class OutputPowerMeter {
public:
    static constexpr int kLagBlocks = 7;
    static constexpr int kChunkSamples = 256;
    static constexpr int kLongestBlock = 25088;

    // Energies are sums of squares; 32768 is 100 %.
    struct Measurement {
        std::span<const int64_t> chunks() const { return std::span(chunk_energies).first(chunk_count); }

        uint32_t block = 0;
        float rate = 0;  // Hz; 0 while nothing was measured
        double energy = 0;
        float peak = 0;
        std::array<int64_t, kLongestBlock / kChunkSamples> chunk_energies{};  // of those that ended in this block
        size_t chunk_count = 0;
    };

    // The collecting thread.
    void begin_block(uint32_t number, float rate);
    void add_output_pair(float left, float right);
    void add_output_sample(float composite);

    // The thread that works on the block of this number. Null when the earlier block wasn't measured at this rate.
    const Measurement* due_at(uint32_t number, float rate) const;

private:
    void add(float energy, float peak);

    std::array<Measurement, kLagBlocks + 1> measurements_;
    Measurement* current_ = measurements_.data();
    double chunk_energy_ = 0;
    int chunk_fill_ = 0;
};
