#include "corvex/composite/GeneratorFeed.h"

#include <cmath>

#include "corvexlib/Corvex_Trevo.h"
#include "nfcommonlib/data/numbers/Decibels.h"

namespace {

constexpr int kRmsWindow = 2048;  // samples
constexpr double kFullScale = 1 << 23;
constexpr int kSteepBassClipper = 1;

}  // namespace

void CGeneratorFeed::Init(int sampleRate) {
    sampleRate_ = sampleRate;
    stereoDetector_.Init(true, sampleRate, kRmsWindow);
    for (CBassClipper& clipper : bassClippers_) clipper.SetMode(sampleRate, INT32_MAX, kSteepBassClipper);
    delayFrames_ = bassClippers_[0].GetDelay();
    powerLimiter_.Init(sampleRate, generator_.GetDelay());
}

void CGeneratorFeed::Process(int32_t* const* programme, const int32_t* const* externalComposites, int frames,
                             bool isForGenerator) {
    drive_.SetGainDb(isLocalInUse_ ? 0.0F : float{settings_.driveDb});
    drive_.Process(programme, 2, frames);
    ClipBass(programme, frames);
    if (!isForGenerator) {
        powerLimiter_.KeepLevel(programme, frames);
        return;
    }
    powerLimiter_.Process(programme, frames, {.isOn = settings_.powerLimitOn, .limitDbr = settings_.powerLimitDbr});

    generator_.SetInputFlags(IsStereo(programme, frames), settings_.pilotOn);
    constexpr int32_t* kNoOutput[2] = {};  // it comes back on the generator's own thread
    generator_.ProcessBlock(externalComposites, programme, kNoOutput, frames);
}

// Switched off, the clippers go on working at a level that nothing reaches: their delay would be heard to come and go.
void CGeneratorFeed::ClipBass(int32_t* const* programme, int frames) {
    const float levelDb = settings_.bassClipDb;
    const bool isOff = levelDb == 0 || isLocalInUse_;
    const int32_t level = isOff ? INT32_MAX : static_cast<int32_t>(kFullScale * DbToGain<double>(levelDb));
    for (int i = 0; i < 2; ++i) {
        bassClippers_[i].SetMode(sampleRate_, level, kSteepBassClipper);
        bassClippers_[i].Process(programme[i], nullptr, programme[i], nullptr, frames);
    }
}

// RDS tells receivers what the programme sounds like, whatever the operator has chosen for the composite.
bool CGeneratorFeed::IsStereo(const int32_t* const* programme, int frames) {
    stereoDetector_.Process(programme[0], programme[1], frames);
    if (stereoDetector_.IsStereo() || stereoDetector_.IsMono()) soundsStereo_ = stereoDetector_.IsStereo();
    generator_.GetRds().SetAutoStereo(soundsStereo_);
    const int mode = settings_.stereoMode;
    return mode == CTrevoParamsNf::kAuto ? soundsStereo_ : mode == CTrevoParamsNf::kStereo;
}
