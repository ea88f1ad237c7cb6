#pragma once

#include "corvexlib/TrevoClipParamsNf.h"
#include "newframeworklib/tree/NfBoundRecord.h"
#include "nfcommonlib/threads/NfShared.h"
#include "nfcommonlib/threads/SimpleMutex.h"

class CCorvex_Trevo;

// The operator's settings of the stereo generator but for RDS, and which of the two sets of clipper parameters counts:
// the first, or the second while the local processor is in use.
class CTrevoParamsNf : private CTrevoClipParamsNf_Callback {
public:
    explicit CTrevoParamsNf(CCorvex_Trevo& generator) : generator_(generator) {}

    void Declare(CNfBuilder& builder);       // with the first clipper set
    void DeclareLocal(CNfBuilder& builder);  // the second set, in the core of the local processor

    void UpdateStatus(bool localProcessorInUse, platform::TickMs now);  // every 250 ms

    // What acts on the programme before the generator. The thread that processes audio may read it.
    enum StereoMode : int { kStereo, kMono, kAuto };
    struct Programme {
        CNfShared<float> driveDb = 0;
        CNfShared<float> bassClipDb = 0;  // 0: off
        CNfShared<int> stereoMode = kStereo;
        CNfShared<bool> pilotOn = true;
        CNfShared<int> preEmphasisUs = 50;  // 0: none
        CNfShared<bool> powerLimitOn = false;
        CNfShared<float> powerLimitDbr = 0;
    };
    const Programme& GetProgramme() const { return programme_; }

private:
    struct Values {
        int32_t stereoMode = kStereo;
        float pilotLevel = 9;  // percent
        int32_t allowQuadrature = 0, phaseCorrection = 0;
        int32_t rfBandwidthControl = 0;
        int32_t preEmphasis = 50;  // us; 0 is none
        int32_t highPassFilter = 0, fullClipper = 1;
        int32_t powerLimitOn = 0;
        float powerLimit = 0;
        float clipperDrive = 0, bassClipThreshold = 0;  // dB
    };
    void Apply(const Values& values);
    void OnBeforeHighs(CTrevoClipParamsNf* set) override;
    void OnLows(CTrevoClipParamsNf* set) override;
    void OnValuesChanged(CTrevoClipParamsNf* set) override;
    void ApplyClipSet();

    CCorvex_Trevo& generator_;
    CNfBuilder* builder_ = nullptr;
    CNfBoundRecord<Values> values_{"CTrevoParamsNf", [this](const Values& values) { Apply(values); }};
    Programme programme_;
    CTrevoClipParamsNf main_, local_;
    // Held while the set in use is chosen and applied, so the last caller wins.
    CSimpleCritSec applyMutex_{"CTrevoParamsNf::applyMutex"};
    CNfShared<bool> isLocalInUse_ = false;
};
