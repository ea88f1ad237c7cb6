#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

#include "glisseo/rds/RdsBlockSync.h"
#include "glisseo/rds/RdsTexts.h"
#include "nfcommonlib/threads/SimpleMutex.h"

// Receives the RDS of a composite signal. One audio thread feeds it; the texts are asked for on other threads, which
// never make it wait.
class CRdsDemod {
public:
    CRdsDemod();

    // Any rate from 128 kHz. The first call with a new one allocates.
    void Process(const int32_t* composite, int rate, int count);

    // In the RDS character set; empty when nothing has been received for a second, or the text itself for longer.
    std::string GetPs() const;
    std::string GetRt() const;
    // The station's local time as it came last. False when it sends none, or nothing has been received for a second.
    [[nodiscard]] bool GetClockTime(platform::SystemTime& time) const;

private:
    void SetRate(int rate);
    void TakeBasebandSample(float inPhase, float quadrature);
    void FollowCarrier(float inPhase, float quadrature);
    void TakeSymbol(float value);
    void ChooseInstant();
    void Publish();
    bool HasFreshData() const;

    int rate_ = 0;

    // Mixing down to baseband and decimating to about 12 kHz.
    uint32_t phase_ = 0, nominalStep_ = 0;  // 2^32 is a cycle of the carrier
    double stepCorrection_ = 0;
    int decimation_ = 0;
    std::vector<float> taps_;
    std::vector<float> inPhase_, quadrature_;
    size_t fill_ = 0;
    int untilOutput_ = 0;
    double power_ = 0;

    // Symbols: the carrier is their clock, so only the right instant in each of them must be found.
    static constexpr int kInstants = 10;
    std::array<float, 16> symbolTaps_{}, recent_{};
    int symbolLength_ = 0;
    double symbolPhase_ = 0;
    int instant_ = 0;
    bool symbolTaken_ = false;
    struct Strength {
        float sum = 0;
        int count = 0;
    };
    std::array<Strength, kInstants> strengths_{};
    int symbolsCounted_ = 0;
    bool lastSymbol_ = false;

    CRdsBlockSync sync_;
    CRdsTexts texts_;
    std::atomic<platform::TickMs> lastGoodBlock_{0};  // 0: none yet
    bool isUnpublished_ = false;

    mutable CSimpleCritSec publishedMutex_{"CRdsDemod::mutex"};
    CRdsTexts::Shown published_;
};
