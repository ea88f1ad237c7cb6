#pragma once

#include "stereogen/DenseProgramme.h"
#include "stereogen/clip/ChainBlockBench.h"
#include "stereogen/clip/ClipMemory.h"
#include "stereogen/clip/rf/SpectralFilterModule.h"
#include "stereogen/settings/GeneratorClipSettings.h"

// Blocks on their way through a final clipper, as the chain sets it up for a composite with 9 % pilot. Its settings are
// not the engine's (EngineSettings.h), whose bass ceilings lie too near to each other to show every change.
struct ClipBench : ChainBlockBench {
    ClipBench() {
        encoder.settings.pilot_level = 9;
        encoder.settings.mask_on = encoder.settings.rotate_allowed = true;
    }
    virtual ~ClipBench() = default;

    virtual void Process() = 0;  // the rows

    // Returns the block as it was before.
    std::vector<float> Run(const Signal& left, const Signal& right) {
        NextBlock(left, right);
        const std::vector<float> before = Copy();
        Process();
        return before;
    }
    std::vector<float> RunDense(double gain) {
        return Run([=](double t) { return gain * DenseProgramme(t, 0); },
                   [=](double t) { return gain * DenseProgramme(t, 1); });
    }

    // Of the block, or of its difference to another, against that one; as they count in the output.
    double LevelDb(const std::vector<float>& other, bool difference = false) const {
        double own = 1e-9, others = 0;
        for (const int row : {0, kRow}) {
            for (int i = 0; i < kSize; ++i) {
                const double weight = masks.shape_over_window[i], sample = other[row + i];
                own += std::pow((rows[row + i] - (difference ? sample : 0)) * weight, 2);
                others += std::pow(sample * weight, 2);
            }
        }
        return 10 * std::log10(own / others);
    }

    // The worst ratio of the RF spectrum to its mask in the middle half of the block.
    float RfExcessRatio() {
        std::vector<float> mpx(16 * kSize + 2), right(4 * kSize + 2), unwindow(16 * kSize);
        std::copy_n(rows.data(), kSize, mpx.begin());
        std::copy_n(rows.data() + kRow, kSize, right.begin());
        for (float* channel : {mpx.data(), right.data()}) fft_upsample(channel, kOrder, 4);
        encoder.ComposeMpx(3, mpx.data(), right.data(), kSize, 4, false);
        fft_upsample(mpx.data(), kOrder + 2, 4);
        for (int i = 0; i < 16 * kSize; ++i) unwindow[i] = masks.inv_window_raw[i / 16];
        SpectralFilterModule mask;
        RfExcess excess;
        mask.update_mask(record, settings);
        mask.measure_short({.composite = mpx.data(), .weights = unwindow.data(), .dense = true, .extent = 0.5f},
                           excess);
        return *std::max_element(excess.cells(), excess.cells() + kSize);
    }

    GeneratorClipSettings settings;
    ClipMemory memory;
};
