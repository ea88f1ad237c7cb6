#pragma once

#include <algorithm>
#include <atomic>
#include <vector>

#include "glisseo/detectors/RmsDetector.h"

namespace aoip {

// Tells when all channels have been silent for a while. The limit may be set from any thread.
class CSxSilenceDetector {
public:
    void Setup(int channels) {
        detectors_.resize(channels);
        for (CRmsDetector& detector : detectors_) {
            detector.samples24 = true;
            detector.SetWindow(kWindowFrames);
        }
    }
    void SetLimit(int frames) { limitFrames_ = frames; }  // 0: never silent

    bool IsSilent(const int32_t* const* rows, int frames) {
        const int limit = limitFrames_;
        if (limit == 0 || detectors_.empty()) return false;
        int32_t level = 0;
        for (size_t c = 0; c < detectors_.size(); ++c) {
            detectors_[c].ProcessMono(rows[c], frames);
            level = std::max(level, detectors_[c].GetFirstLevel());
        }
        silentFrames_ = level < kThreshold ? std::min(silentFrames_ + frames, limit) : 0;
        return silentFrames_ == limit;
    }

private:
    static constexpr int kWindowFrames = 256;
    static constexpr int32_t kThreshold = 15;  // -79 dBFS

    std::vector<CRmsDetector> detectors_;
    std::atomic<int> limitFrames_{0};
    int silentFrames_ = 0;
};

}  // namespace aoip
