#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>

#include "glisseo/equaliser/FftParametricEqAutoSize.h"
#include "glisseo/filters/TiltCorrection2.h"
#include "glisseo/noise/TestToneGenerator.h"
#include "newframeworklib/tree/NfBoundRecord.h"
#include "nfaudioout/calibration/FMCalMPXIdle.h"
#include "nfcommonlib/audio/DitheredVolumeControl.h"
#include "nfcommonlib/data/buffers/StateHold.h"
#include "nfcommonlib/threads/Handover.h"
#include "nfcommonlib/timers/UtilityTimer.h"

struct CGlInstProcFMCalMPXSetup : CGlInstProcFMCalMPXIdleSettings {
    CNfBuilder* builder = nullptr;
    int sampleRate = 0;
    bool samples24 = true;  // else they have 16 bits
};

// Lines a composite output up with the transmitter behind it: test tones, then tilt correction, an equaliser, the
// level, and a warning when full scale is reached.
class CGlInstProcFMCalMPX final : private CUtilityTimerCallback, private CFftParametricEq_AutoSize_Callback {
public:
    static constexpr int kMaxBands = 32;
    static constexpr int kMaxBlockFrames = 16384;

    struct Band {
        int32_t kind = kEqPeaking;
        float gainDb = 0;
        int32_t frequencyRaw = 942, widthRaw = 144;
        bool phaseLinear = false;
    };
    struct Settings {
        float levelDb = -3;
        uint8_t testMode = CTestToneGenerator::kOff;
        int32_t sineRaw = 2511;  // 1 kHz
        int32_t tiltAmount = 0, tiltSafety = 35;
        int32_t equaliserOn = 0;
        std::array<Band, kMaxBands> bands{};
    };

    ~CGlInstProcFMCalMPX() override { Close(); }

    void Init(const CGlInstProcFMCalMPXSetup& setup);  // declares its parameters in the builder's current group
    void Stop() { timer_.Stop(); }
    void Close();  // when no more audio comes

    // Audio thread. One channel; in and out may be the same. A change of the block length restarts the equaliser.
    void ProcessBlock(int32_t* in, int32_t* out, int count);

private:
    void DeclareHead();
    void DeclareGenerator();
    void DeclareBand(int band);
    CNfParameter* Declare(const NfRow& row, std::initializer_list<CNfParameterAutoGrayList::Condition> grayWhen = {},
                          int band = 0);
    void Apply(const Settings& settings);

    void TakeSettings();
    void Equalise(int32_t* samples, int count);
    void CheckOverload(int32_t* samples, int count);

    void OnTimer(CUtilityTimer*) override;
    void OnEqualiserChanged(CFftParametricEq_AutoSize&) override;

    CGlInstProcFMCalMPXSetup setup_;
    CNfBoundRecord<Settings> record_{"CGlInstProcFMCalMPX", [this](const Settings& settings) { Apply(settings); }};
    CNfParameter *title_ = nullptr, *testMode_ = nullptr, *sineFrequency_ = nullptr, *equaliserOn_ = nullptr;
    CHandover<Settings> handover_;

    std::optional<CTestToneGenerator> generator_;
    CTiltCorrection2 tilt_;
    CFftParametricEq_AutoSize equaliser_;
    bool equaliserRested_ = false;
    CDitheredVolumeControl level_;

    std::atomic<bool> overloaded_{false};  // since the timer last looked
    CStateHold overloadHold_{3000};
    CUtilityTimer timer_;
};
