#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace nfgui {

// A bin's value counts thousandths of a dB from -188 dB.
constexpr int kSpectrumStepsPerDb = 1000;
constexpr int kSpectrumFullScale = 188 * kSpectrumStepsPerDb;

// The two traces of a spectrum, bin by bin: one that falls slowly, and one that holds the peaks.
class CSpectrumTraces {
public:
    static constexpr int kStartHoldDelay = 50;

    void SetBinCount(int count);  // another one empties both
    void SetPeakHold(bool isOn);
    void SetHoldDelay(int frames) { holdDelay_ = frames; }  // so long, peaks are not held
    void ClearPeak();
    void ClearCurrent();

    void AddFrame(std::span<const int32_t> values, int decay);

    std::span<const int32_t> GetCurrent() const { return current_; }
    std::span<const int32_t> GetPeak() const { return peak_; }

private:
    std::vector<int32_t> current_, peak_;
    bool holdsPeaks_ = true;
    int holdDelay_ = kStartHoldDelay;
};

// The value of a column that reaches from one position among the bins to another: the largest of the bins in it, never
// an average; between two bins, a straight line; beyond the last, 0.
int32_t ValueOfColumn(std::span<const int32_t> bins, double from, double to);

}  // namespace nfgui
