#include "speakercomp/core/ChannelEQ.h"

#include <algorithm>
#include <cmath>

#include "glisseo/math/SampleConversion.h"
#include "newframeworklib/texts/NfValueCurves.h"

namespace speakercomp {
namespace {

constexpr int kCascadeStart = 512;      // nearly closed: a new channel fades in
constexpr double kCascadeRate = 48000;  // at which the codes of the low-passes are defined

// At 48 kHz each stage passes Hz / 4096 of the difference, so the highest code, 4078 Hz, leaves the audio band as it
// is. At other rates a stage is made as steep in Hz as there. Scaling its share by the rate would not do: at 192 kHz
// the open low-pass would take all treble away.
int32_t LowPassTarget(int code, int sampleRate) {
    const double share = LowPassCodeToHz(code) / 4096, rateRatio = sampleRate / kCascadeRate;
    const double steepness = 4 * (1 - share) / (share * share) * rateRatio * rateRatio;
    return SaturateToInt32(2 / (1 + std::sqrt(1 + steepness)) * CIntOnePoleCascade::kWideOpen);
}

}  // namespace

CChannelEQ::Design::Design(const FilterBlock& block, int highPassFloor, int sampleRate)
    : lowPassTarget(LowPassTarget(block.lowPass, sampleRate)),
      redirectTarget(LowPassTarget(block.redirectLowPass, sampleRate)) {
    const double highPassHz = HighPassCodeToHz(std::max<int>(block.highPass, highPassFloor));
    if (highPassHz > 0) highPass.fill(DesignButterworth(kEqHighPass, highPassHz, sampleRate));
    for (size_t i = 0; i < bands.size(); ++i) {
        bands[i] = DesignPeaking(block.bands[i], BandLevelDb(block.bands[i]), sampleRate);
    }
}

CChannelEQ::CChannelEQ() {
    for (CIntOnePoleCascade& section : lowPass_) section.Init(kCascadeStart);
    for (CIntOnePoleCascade& section : redirect_) section.Init(kCascadeStart);
}

void CChannelEQ::Configure(const Design& design) {
    design_ = &design;
    for (CIntOnePoleCascade& section : lowPass_) section.SetTarget(design.lowPassTarget);
    for (CIntOnePoleCascade& section : redirect_) section.SetTarget(design.redirectTarget);
}

void CChannelEQ::ProcessLowPass(std::span<int32_t> samples) {
    for (CIntOnePoleCascade& section : lowPass_) {
        section.ProcessLowPass(samples.data(), samples.data(), static_cast<int>(samples.size()));
    }
}

void CChannelEQ::ProcessHighPass(std::span<int32_t> samples, int32_t* bus) {
    std::array<int32_t, 256> bass;
    for (size_t done = 0; bus && done < samples.size(); done += bass.size()) {
        const auto count = static_cast<int>(std::min(bass.size(), samples.size() - done));
        redirect_[0].ProcessLowPass(&samples[done], bass.data(), count);
        redirect_[1].ProcessLowPass(bass.data(), bass.data(), count);
        AddSamples(bus + done, bass.data(), bus + done, count);
    }
    highPass_.Process(design_->highPass, samples);
}

}  // namespace speakercomp
