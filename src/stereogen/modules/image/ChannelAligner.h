#pragma once

#include <array>
#include <complex>
#include <optional>
#include <span>

#include "stereogen/base/Remembered.h"
#include "stereogen/settings/ModuleSettings.h"

// The delay correction as it goes from block to block. Delays are phase slopes: radians for each bin.
struct AlignmentMemory {
    static constexpr int kHistoryBlocks = 512;
    static constexpr float kNotYet = -11000;

    AlignmentMemory() { clear_histories(); }

    void clear_histories();

    float offset_state = 0;  // by which the left channel is delayed
    int fft_size = 0;        // that the slopes belong to

    // --- Idle: no program switches these on ---
    // For a display. Histories have the newest block first.
    float detected_slope = 0;  // the last search result that could be trusted
    bool align_ran = false;
    bool detected = false;  // in the last block
    float applied_slope = 0, slope_limit = 0;
    std::array<float, kHistoryBlocks> detected_history, applied_history;
    std::array<bool, kHistoryBlocks> detected_flag_history;
    bool history_updated;  // the display clears it
};

// Takes out a delay between left and right, as a misaligned tape head leaves it. Such a delay moves treble from the sum
// into the difference, where mono receivers lose it and multipath reception suffers from it.
//
// A delay shows as a phase difference that grows with frequency. Each block is searched for the slope that fits best,
// and the correction creeps towards it, so slowly that the programme's own stereo image doesn't move it.
class ChannelAligner {
public:
    using Bins = std::span<std::complex<float>>;  // 0 to half the transform's size, less one

    enum class SearchMode { fine, medium, coarse };  // coarse tries half as many slopes as fine

    static bool is_wanted(const PhaseCorrectionSettings& settings) { return settings.on && settings.largest_delay > 0; }

    void align(const PhaseCorrectionSettings& settings, float bin_hz, Bins left, Bins right,
               Remembered<AlignmentMemory>& memory, BlockTurn turn);

    SearchMode search_mode = SearchMode::fine;

private:
    static constexpr int kMostBins = 2048, kMostCandidates = 256;

    void compare(Bins left, Bins right);
    float error_of(float slope, int bins) const;
    std::optional<float> search(float slope_limit, int fft_size, int bins);  // none when no slope stands out

    std::array<float, kMostBins> phase_difference_, weight_;
    std::array<float, kMostCandidates> errors_, ratios_;
};
