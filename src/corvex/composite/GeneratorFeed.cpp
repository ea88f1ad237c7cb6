#include "corvex/composite/GeneratorFeed.h"

#include <cmath>

#include "corvexlib/Corvex_Trevo.h"
#include "nfcommonlib/audio/samples/SampleBuffers.h"
#include "nfcommonlib/data/numbers/Decibels.h"

namespace {

constexpr int kRmsWindow = 2048;  // samples
constexpr double kFullScale = 1 << 23;

}  // namespace

void CGeneratorFeed::Init(int sampleRate) {
    sampleRate_ = sampleRate;
    stereoDetector_.Init(true, sampleRate, kRmsWindow);
}

void CGeneratorFeed::Process(int32_t* const* programme, int frames) {
    drive_.SetGainDb(settings_.driveDb);
    drive_.Process(programme, 2, frames);
    ClipToInt24(programme, 2, frames);
    ClipBass(programme, frames);
    powerLimiter_.Process(programme, frames);

    isStereo_ = IsStereo(programme, frames);
    generator_.SetInputFlags(isStereo_, settings_.pilotOn);
    constexpr int32_t* kNoOutput[2] = {};  // it comes back on the generator's own thread
    generator_.ProcessBlock(nullptr, programme, kNoOutput, frames);
}

void CGeneratorFeed::OnSecond() {
    const CCorvex_Trevo_RDS& rds = generator_.GetRds();
    const bool hasRds = rds.GetParameters().Value("rds_enable") != 0;
    powerLimiter_.OnSecond({.isOn = settings_.powerLimitOn,
                            .limitDbr = settings_.powerLimitDbr,
                            .pilot = isStereo_ ? settings_.pilotPercent / 100.0 : 0,
                            .rds = hasRds ? rds.GetInjectionLevel() / 100.0 : 0});
}

// At 0 dB nothing is taken away. The clippers go on working, since their delay would be heard to come and go.
void CGeneratorFeed::ClipBass(int32_t* const* programme, int frames) {
    constexpr int kSteep = 1;
    const auto level = static_cast<int32_t>(kFullScale * DbToGain<double>(settings_.bassClipDb));
    for (int i = 0; i < 2; ++i) {
        bassClippers_[i].SetMode(sampleRate_, level, kSteep);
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
