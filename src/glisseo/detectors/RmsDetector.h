#pragma once

#include <array>
#include <cstdint>

// RMS levels of one or two signals, without their DC, in windows and smoothed. Levels are 4 x the RMS at 16-bit scale.
class CRmsDetector {
public:
    virtual ~CRmsDetector() = default;

    void SetWindow(int samples);  // at least 16
    void Reset();
    void ProcessStereo(const int32_t* first, const int32_t* second, int count);
    void ProcessMono(const int32_t* samples, int count);

    int32_t GetFirstLevel() const { return signals_[0].level; }
    int32_t GetSecondLevel() const { return signals_[1].level; }

    bool samples24 = false;

private:
    struct Signal {
        int64_t dc = 0;
        int32_t level = 0;
        int64_t sum = 0;
    };
    void Process(const int32_t* const* signals, int signalCount, int count);

    std::array<Signal, 2> signals_;
    int window_ = 256;
    int position_ = 0;
};
