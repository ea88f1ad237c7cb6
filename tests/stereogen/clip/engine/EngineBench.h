#pragma once

#include <cmath>
#include <memory>
#include <span>
#include <stdexcept>
#include <vector>

#include "stereogen/base/buffers/ScratchPool.h"
#include "stereogen/base/windows/WindowMasks.h"
#include "stereogen/base/windows/Windows.h"
#include "stereogen/clip/engine/base/BandShapes.h"
#include "stereogen/clip/engine/base/VectorMath.h"
#include "stereogen/idle/clip/ChannelClipper.h"
#include "support/Signals.h"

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

    struct Tone {
        double hz, level;  // full scale is 1
    };

    // Tones over noise that ends at 16 kHz; the noise level is its peak before that cut.
    static std::vector<float> Signal(int order, std::initializer_list<Tone> tones, float noise_level = 0) {
        const BlockFormat format{order, kRate};
        std::vector<float> signal = signals::Noise(format.size() + 2, noise_level * kClipFullScale);
        band_limit(format, signal.data(), signal.data(), BandEdges::below(15000, 16000));
        signal.resize(format.size());
        for (const Tone tone : tones) {
            const std::vector<float> sine = signals::Sine(format.size(), tone.hz, kRate, tone.level * kClipFullScale);
            vec::add(signal.data(), sine.data(), signal.data(), format.size());
        }
        return signal;
    }

    static float Peak(std::span<const float> signal) {
        float peak = 0;
        for (const float sample : signal) peak = std::isnan(sample) ? INFINITY : std::max(peak, std::abs(sample));
        return peak / kClipFullScale;
    }

    // Of a tone in the last third of a second.
    static double LevelDb(std::span<const float> signal, double hz) {
        constexpr int kLength = 12800;
        std::vector<float> faded(kLength);
        fade_window(faded.data(), kLength, kLength / 2);
        vec::multiply(faded.data(), signal.last(kLength).data(), kLength);
        return signals::Db(std::abs(signals::ResponseAt<float>(faded, hz, kRate)) * 4 / kLength / kClipFullScale);
    }

    // Has room for its spectrum.
    std::vector<float> Windowed(std::span<const float> signal) const {
        std::vector<float> block(size + 2);
        for (int i = 0; i < size; ++i) block[i] = signal[i] * windows.window[i];
        return block;
    }

    void Process(std::span<const float> block, std::span<float> output, bool oversample, ClipCoreMemory& with) {
        core.begin_block({record, with, binding.high_frequency_edge, binding.mid_weights});
        clipper.process_block(block.data(), block.data(), output.data(), oversample);
    }

    // The result lacks half a block at each end, where only one block contributes.
    std::vector<float> Run(std::span<const float> signal, bool oversample = true) {
        std::vector<float> sum(signal.size()), output(size);
        for (size_t start = 0; start + size <= signal.size(); start += size / 2) {
            Process(Windowed(signal.subspan(start)), output, oversample, *memory);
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
    ChannelClipper clipper{core};

private:
    ScratchPool pool_;
};
