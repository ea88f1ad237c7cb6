#pragma once

#include <cmath>
#include <memory>
#include <numbers>
#include <span>
#include <stdexcept>
#include <vector>

#include "stereogen/base/buffers/ScratchPool.h"
#include "stereogen/base/windows/WindowMasks.h"
#include "stereogen/clip/engine/ClipCore.h"

// One clip engine between the chain's analysis window and its overlap-add. Signals are in sample units.
class EngineBench {
public:
    static constexpr float kRate = 38400;

    explicit EngineBench(int order = 12) : size(1 << order) {
        record.window_masks = &windows;
        record.pool = &pool_;
        if (!record.configure(order, size, size / 2, 1, kRate, false)) throw std::length_error("block too long");
        core.begin_block(binding);
    }

    // Adds a tone of the given share of full scale.
    static void AddTone(std::vector<float>& signal, double hz, double level) {
        for (size_t i = 0; i < signal.size(); ++i) {
            const double phase = 2 * std::numbers::pi * hz * static_cast<double>(i) / kRate;
            signal[i] += static_cast<float>(kClipFullScale * level * std::sin(phase));
        }
    }

    // Has room for its spectrum.
    std::vector<float> Windowed(std::span<const float> signal) const {
        std::vector<float> block(size + 2);
        for (int i = 0; i < size; ++i) block[i] = signal[i] * windows.window[i];
        return block;
    }

    // The result lacks half a block at each end, where only one block contributes.
    std::vector<float> Run(std::span<const float> signal, bool oversample = true) {
        std::vector<float> sum(signal.size()), output(size);
        for (size_t start = 0; start + size <= signal.size(); start += size / 2) {
            const std::vector<float> block = Windowed(signal.subspan(start));
            core.begin_block(binding);
            core.process_block(block.data(), block.data(), output.data(), oversample);
            core.end_block();
            for (int i = 0; i < size; ++i) sum[start + i] += output[i] * windows.shape_over_window[i];
        }
        return {sum.begin() + size / 2, sum.end() - size / 2};
    }

    const int size;
    WindowMasks windows{WindowMasks::Kind::full, BlockFormat::kMaxSize};
    ChainBlockRecord record;
    const std::unique_ptr<ClipCoreMemory> memory = std::make_unique<ClipCoreMemory>();
    ClipCore::Binding binding{.record = record, .memory = *memory};
    ClipCore core;

private:
    ScratchPool pool_;
};
