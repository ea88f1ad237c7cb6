#pragma once

#include <atomic>
#include <cstdint>

#include "corvex/composite/MpxPowerLimiter.h"
#include "corvexlib/TrevoParamsNf.h"
#include "glisseo/detectors/SimpleStereoDetector.h"
#include "glisseo/dynamics/BassClipper.h"
#include "nfcommonlib/audio/DitheredVolumeControl.h"

class CCorvex_Trevo;

// The last stages that act on the programme itself, and its way into the stereo generator.
class CGeneratorFeed {
public:
    CGeneratorFeed(CCorvex_Trevo& generator, const CTrevoParamsNf::Programme& settings)
        : generator_(generator), settings_(settings) {}

    void Init(int sampleRate);  // when the generator has been set up
    // On the processing thread. The programme is changed in place: listeners hear what the generator gets.
    void Process(int32_t* const* programme, const int32_t* const* externalComposites, int frames, bool isForGenerator);

    int GetDelay() const { return delayFrames_; }
    // The local processor has a drive and a bass clipper of its own; those in here then do nothing. Any thread.
    void SetLocalProcessorInUse(bool inUse) { isLocalInUse_ = inUse; }

    CMpxPowerLimiter& GetPowerLimiter() { return powerLimiter_; }
    const CMpxPowerLimiter& GetPowerLimiter() const { return powerLimiter_; }

private:
    void ClipBass(int32_t* const* programme, int frames);
    bool IsStereo(const int32_t* const* programme, int frames);

    static constexpr int kLongestPiece = 4096;

    CCorvex_Trevo& generator_;
    const CTrevoParamsNf::Programme& settings_;
    int sampleRate_ = 48000;
    int delayFrames_ = 0;
    std::atomic<bool> isLocalInUse_{false};
    CDitheredVolumeControl drive_;
    CBassClipper bassClippers_[2] = {CBassClipper(kLongestPiece), CBassClipper(kLongestPiece)};
    CMpxPowerLimiter powerLimiter_;
    CSimpleStereoDetector stereoDetector_;
    bool soundsStereo_ = true;
};
