#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "glisseo/dynamics/NewNatl.h"
#include "glisseo/mixing/Delay.h"

class CTwoBandLimiter;

class CTwoBandLimiterCallback {
public:
    // The sums of the limited parts, before the last limiter.
    virtual void OnTwoBandSum(CTwoBandLimiter& limiter, int32_t* const* sums, int channels, int count) = 0;

protected:
    ~CTwoBandLimiterCallback() = default;
};

// One channel of the two-band limiter.
class CTwoBandLimiterChannel {
public:
    // The lowest gains since the meters last read them; the reader sets them back.
    struct Minima {
        int32_t overall = kUnityGain, low = kUnityGain, high = kUnityGain, sum = kUnityGain;
    };

    explicit CTwoBandLimiterChannel(int maximumBlock);

    int32_t GetDrive() const { return driveState_ >> 15; }  // of the low part; 32768 is 1

    Minima minima;

private:
    friend class CTwoBandLimiter;

    void SetCeiling(int32_t ceiling);
    void LimitParts(const int32_t* low, const int32_t* high, int offset, int count);
    void AdaptDrive(const int32_t* sums, int count);
    void UpdateMeters();

    CNewNatl low_, high_, sum_;
    std::vector<int32_t> sums_;
    float scale_ = 1;  // of the samples, against 16 bits
    int32_t driveState_ = 1 << 30;
};

// Idle: the composite clipper is the engine's last limiter. Final limiter that limits the low and the high part of each
// channel apart, and then their sum. While the sum is still too high the low part's threshold comes down, so the bass
// gives way before the last limiter has to pump the rest. Only Init allocates.
class CTwoBandLimiter {
public:
    static constexpr int kLookahead = 25;  // samples, of each limiter
    static constexpr int32_t kCeiling = 32700;

    void Init(int maximumBlock, int channels, CTwoBandLimiterCallback* callback);
    void SetCeiling(int32_t ceiling);

    // For an owner that limits the sum itself, after a cross-fade (ApplyFinalLimiters), and reads the meters then.
    void SetFinalLimiter(bool on) { finalLimiter_ = on; }
    void SetMetersOff(bool on) { metersOff_ = on; }

    // Without low parts it is the bypass form: the high parts are the whole signal and pass only the last limiter.
    void Process(int32_t* const* low, int32_t* const* high, int32_t* const* out, int channels, int count);
    int GetLatency(bool bypassForm = false) const;  // samples

    void ApplyFinalLimiters(const int32_t* const* in, int32_t* const* out, int channels, int count);
    void SetFinalLimiterBypass(bool on);
    void CopyFinalState(const CTwoBandLimiter& source);

    void UpdateMeters(int channels);
    void ResetLimiters();
    void RequestReset() { resetRequested_ = true; }  // at the next Process

    CTwoBandLimiterChannel* GetChannel(int index);  // null when there is no such channel

private:
    std::vector<CTwoBandLimiterChannel> channels_;
    std::vector<int32_t*> sums_;
    CTwoBandLimiterCallback* callback_ = nullptr;
    CDelay bypassDelay_;
    bool resetRequested_ = false;
    bool finalLimiter_ = true;
    bool metersOff_ = false;
    bool bypassForm_ = false;
};
