#include "nfguivis/analysers/spectrum/SpectrumTraces.h"

#include <algorithm>
#include <cmath>

namespace nfgui {

void CSpectrumTraces::SetBinCount(int count) {
    if (count == std::ssize(current_)) return;
    current_.assign(std::max(count, 0), 0);
    peak_ = current_;
}

void CSpectrumTraces::SetPeakHold(bool isOn) {
    holdsPeaks_ = isOn;
    if (!isOn) ClearPeak();
}

void CSpectrumTraces::ClearPeak() {
    std::ranges::fill(peak_, 0);
}

void CSpectrumTraces::ClearCurrent() {
    std::ranges::fill(current_, 0);
}

void CSpectrumTraces::AddFrame(std::span<const int32_t> values, int decay) {
    const bool holds = holdsPeaks_ && holdDelay_ == 0;
    for (size_t i = 0; i < std::min(values.size(), current_.size()); ++i) {
        current_[i] = std::max({current_[i] - decay, values[i], 0});
        if (holds) peak_[i] = std::max(peak_[i], values[i]);
    }
    if (holdDelay_ > 0) --holdDelay_;
}

int32_t ValueOfColumn(std::span<const int32_t> bins, double from, double to) {
    const auto count = static_cast<double>(bins.size());
    if (!(from >= 0 && from <= count - 1)) return 0;
    const auto first = static_cast<size_t>(std::ceil(from)), end = static_cast<size_t>(std::min(std::ceil(to), count));
    if (first < end) return *std::max_element(&bins[first], bins.data() + end);
    if (first == 0) return bins[0];
    const double share = (from + to) / 2 - static_cast<double>(first - 1);
    return static_cast<int32_t>(std::lerp(bins[first - 1], bins[first], share));
}

}  // namespace nfgui
