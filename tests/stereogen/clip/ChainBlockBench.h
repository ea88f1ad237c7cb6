#pragma once

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>
#include <vector>

#include <gtest/gtest.h>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/buffers/ScratchPool.h"
#include "stereogen/base/buffers/ScratchSet.h"
#include "stereogen/base/windows/FftSpecTable.h"
#include "stereogen/base/windows/WindowMasks.h"
#include "stereogen/encoder/StereoEncoder.h"
#include "stereogen/rds/RdsGenerator.h"
#include "stereogen/rds/RdsInterface.h"

// Blocks as the chain sees them at a programme rate of 48 kHz, with the encoder's carriers. The pilot is silent until
// its level is set.
class ChainBlockBench {
public:
    static constexpr int kOrder = 12, kSize = 4096, kHop = 2048, kRow = ScratchPool::kRowFloats;
    static constexpr float kRate = 38400;

    using Signal = std::function<double(double seconds)>;  // full scale is 1
    static Signal Sine(double hz, double level) {
        return [=](double seconds) { return level * std::sin(2 * std::numbers::pi * hz * seconds); };
    }

    ChainBlockBench() {
        record.window_masks = &masks;
        fast_record_.window_masks = &fast_masks_;
        record.pool = fast_record_.pool = &pool_;
        EXPECT_TRUE(record.configure(kOrder, kSize, kHop, 1, kRate, false));
        EXPECT_TRUE(fast_record_.configure(kOrder + 2, 4 * kSize, 4 * kHop, 1, 4 * kRate, false));
        StGen_SetModulatorRate(rds_, 4 * kRate);
        encoder.settings.pilot_enabled = true;
    }

    void NextBlock(const Signal& left, const Signal& right) {
        encoder.PrepareBlock(fast_record_, rds_);
        for (int i = 0; i < kSize; ++i) {
            const double seconds = (block_ * kHop + i) / double{kRate};
            rows[i] = static_cast<float>(32768 * left(seconds)) * masks.window[i];
            rows[kRow + i] = static_cast<float>(32768 * right(seconds)) * masks.window[i];
        }
        ++block_;
    }

    std::vector<float> Copy() const { return {rows.data(), rows.data() + rows.size()}; }

    // Of the middle half of the block, seen at 16 times the composite's rate; 1 is full modulation.
    double CompositePeak(bool with_quadrature = false) {
        std::vector<float> composite(16 * 4 * kSize + 2), right(4 * kSize + 2);
        std::copy_n(rows.data(), kSize, composite.begin());
        std::copy_n(rows.data() + kRow, kSize, right.begin());
        for (float* channel : {composite.data(), right.data()}) fft_upsample(channel, kOrder, 4);
        encoder.ComposeMpx(3, composite.data(), right.data(), kSize, 4, with_quadrature);
        fft_forward(composite.data(), composite.data(), kOrder + 2);
        static const platform::CRealFft fine(64 * kSize);
        fine.Inverse(composite.data(), composite.data());
        double peak = 0;
        for (int i = 16 * kSize; i < 48 * kSize; ++i) {
            peak = std::max<double>(peak, std::abs(composite[i]) / 1024 / masks.window[i / 64]);
        }
        return peak;
    }

    WindowMasks masks{WindowMasks::Kind::full, kSize};
    ChainBlockRecord record;
    StereoEncoder encoder;
    ScratchSet scratch;
    AlignedFloats rows{2 * kRow};

private:
    ScratchPool pool_;
    WindowMasks fast_masks_{WindowMasks::Kind::small, 4 * kSize};
    ChainBlockRecord fast_record_;
    RdsGenerator rds_;
    int block_ = 0;
};
