#include "corvex/composite/GeneratorFeed.h"

#include <cmath>

#include "corvexlib/Corvex_Trevo.h"
#include "nfcommonlib/audio/samples/SampleBuffers.h"

namespace {

constexpr int kRmsWindow = 2048;  // samples
constexpr double kFullScale = 1 << 23;
constexpr int kUnityQ12 = 4096;

double FactorOfDb(double db) {
    return std::pow(10, db / 20);
}

}  // namespace

void CGeneratorFeed::Init(int sampleRate) {
    sampleRate_ = sampleRate;
    stereoDetector_.Init(true, sampleRate, kRmsWindow);
}

void CGeneratorFeed::Process(int32_t* const* programme, int frames) {
    const int drive = static_cast<int>(std::lround(kUnityQ12 * FactorOfDb(settings_.driveDb)));
    if (drive != kUnityQ12) {
        ScaleChannelsQ12(programme, 2, frames, drive);
        ClipToInt24(programme, 2, frames);
    }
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

void CGeneratorFeed::ClipBass(int32_t* const* programme, int frames) {
    constexpr int kOff = 0, kSteep = 1;
    const float thresholdDb = settings_.bassClipDb;
    for (int i = 0; i < 2; ++i) {
        if (thresholdDb != bassClipDb_) {
            bassClippers_[i].SetMode(sampleRate_, static_cast<int32_t>(kFullScale * FactorOfDb(thresholdDb)),
                                     thresholdDb == 0 ? kOff : kSteep);
        }
        bassClippers_[i].Process(programme[i], nullptr, programme[i], nullptr, frames);
    }
    bassClipDb_ = thresholdDb;
}

// RDS tells receivers what the programme sounds like, whatever the operator has chosen for the composite.
bool CGeneratorFeed::IsStereo(const int32_t* const* programme, int frames) {
    stereoDetector_.Process(programme[0], programme[1], frames);
    if (stereoDetector_.IsStereo() || stereoDetector_.IsMono()) soundsStereo_ = stereoDetector_.IsStereo();
    generator_.GetRds().SetAutoStereo(soundsStereo_);
    const int mode = settings_.stereoMode;
    return mode == CTrevoParamsNf::kAuto ? soundsStereo_ : mode == CTrevoParamsNf::kStereo;
}
