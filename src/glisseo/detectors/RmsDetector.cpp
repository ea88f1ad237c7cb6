#include "glisseo/detectors/RmsDetector.h"

#include <algorithm>
#include <cmath>

void CRmsDetector::SetWindow(int samples) {
    window_ = std::max(samples, 16);
    Reset();
}

void CRmsDetector::Reset() {
    for (Signal& signal : signals_) signal.sum = 0;
    position_ = 0;
}

void CRmsDetector::ProcessStereo(const int32_t* first, const int32_t* second, int count) {
    const int32_t* const signals[] = {first, second};
    Process(signals, 2, count);
}

void CRmsDetector::ProcessMono(const int32_t* samples, int count) {
    Process(&samples, 1, count);
}

void CRmsDetector::Process(const int32_t* const* signals, int signalCount, int count) {
    const int shift = samples24 ? 0 : 8;
    for (int done = 0; done < count;) {
        const int length = std::min(window_ - position_, count - done);
        for (int k = 0; k < signalCount; ++k) {
            Signal& signal = signals_[static_cast<size_t>(k)];
            int64_t dc = signal.dc, sum = signal.sum;
            for (int i = done; i < done + length; ++i) {
                const int64_t value = int64_t{signals[k][i]} << shift;
                dc += (value - dc) >> 10;
                const int64_t sample = (value - dc) >> 8;
                sum += sample * sample;
            }
            signal.dc = dc;
            signal.sum = sum;
        }
        done += length;
        position_ += length;
        if (position_ < window_) continue;
        position_ = 0;
        for (Signal& signal : signals_) {
            const auto level = static_cast<int32_t>(std::sqrt(static_cast<double>(signal.sum / (window_ / 16))));
            signal.level += (level - signal.level) / 2;
            signal.sum = 0;
        }
    }
}
