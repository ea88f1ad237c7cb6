#include "corvex/input/InputConditioner.h"

#include <algorithm>
#include <utility>

#include "glisseo/equaliser/EqKind.h"

namespace {

enum ChannelMode : int { kStereo, kLeft, kRight, kMono, kSwap };
constexpr NfChoiceRow kChannelModes[] = {
    {"Stereo", kStereo}, {"Left", kLeft}, {"Right", kRight}, {"Mono", kMono}, {"Swap", kSwap}};
constexpr ChannelMix kMixes[] = {{1, 0, 0, 1}, {1, 0, 1, 0}, {0, 1, 0, 1}, {0.5F, 0.5F, 0.5F, 0.5F}, {0, 1, 1, 0}};
constexpr float kMixStep = 1.0F / 1024;  // a sample

enum Phase : int { kNormal, kInvertRight, kInvertBoth };
constexpr NfChoiceRow kPhases[] = {
    {"Normal", kNormal}, {"Invert Right|Inv Right", kInvertRight}, {"Invert Both|Inv Both", kInvertBoth}};

// Processed programme is limited already, and a high-pass filter would raise its peaks again.
constexpr int kAutomaticSubsonicHz = 20, kHighestSubsonicHz = 30;
constexpr int32_t kFilterFadeStep = 4096;

constexpr int kGainRampShift = 12;

}  // namespace

CInputConditioner::CInputConditioner() {
    gain_.SetDither(CDitheredVolumeControl::Dither::Random);
    gain_.SetRampShift(kGainRampShift);
    filterFader_.SetStep(kFilterFadeStep);
}

void CInputConditioner::Declare(CNfBuilder& tree, int sampleRate) {
    static constexpr NfChoiceRow kSubsonicEdges[] = {{"Off", 0},    {"Auto (20 Hz)|Auto", kSubsonicAutomatic},
                                                     {"15 Hz", 15}, {"20 Hz", 20},
                                                     {"25 Hz", 25}, {"30 Hz", 30}};
    static constexpr NfRow kRows[] = {
        {.key = "input_gain_db",
         .title = "Input Gain: %.01f dB|Gain: %.01f",
         .min = -240,
         .max = 240,
         .scale = 10,
         .field = NfField<&Values::gainDb>,
         .set = NfFlag::BreakBefore},
        {.key = "input_channel_mode",
         .title = "Channel Mode|Ch Mode",
         .control = nfmultistring,
         .field = NfField<&Values::channelMode>,
         .choices = kChannelModes},
        {.key = "input_phase",
         .title = "Phase",
         .control = nfmultistring,
         .max = kInvertBoth,
         .field = NfField<&Values::phase>,
         .choices = kPhases},
        {.key = "input_subsonic",
         .title = "Subsonic Filter|Subsonic",
         .control = nfmultistring,
         .max = kHighestSubsonicHz,
         .field = NfField<&Values::subsonicHz>,
         .choices = kSubsonicEdges},
    };
    sampleRate_ = sampleRate;
    values_.Declarer(tree).Declare(kRows);
}

void CInputConditioner::Apply(const Values& values) {
    const bool isKnown = values.channelMode < std::ssize(kMixes);  // clients send anything
    Plan plan{kMixes[isKnown ? values.channelMode : kStereo], values.subsonicHz};
    // The leads are inverted, not what is made of them: behind "Mono" the voices would have cancelled already.
    const float left = values.phase == kInvertBoth ? -1.0F : 1.0F;
    const float right = values.phase == kInvertRight ? -1.0F : left;
    for (size_t k = 0; k < plan.mix.size(); ++k) plan.mix[k] *= k % 2 == 0 ? left : right;
    plan_.Publish(plan);
    gain_.SetGainDb(values.gainDb);
}

void CInputConditioner::Process(int32_t* const* programme, int frames, bool willBeProcessed) {
    const Plan& plan = plan_.Take();
    MixChannels(plan.mix, programme[0], programme[1], frames);
    gain_.Process(programme, 2, frames);
    const int automaticHz = willBeProcessed ? kAutomaticSubsonicHz : 0;
    FilterSubsonic(plan.subsonicHz == kSubsonicAutomatic ? automaticHz : plan.subsonicHz, programme, frames);
    for (int i = 0; i < 2; ++i) noise_.AddNoiseInPlace(programme[i], 1, frames);
}

void CInputConditioner::MixChannels(const ChannelMix& wanted, int32_t* left, int32_t* right, int frames) {
    if (mix_ == wanted && mix_ == kStraightMix) return;
    for (int i = 0; i < frames; ++i) {
        for (size_t k = 0; k < mix_.size(); ++k) mix_[k] += std::clamp(wanted[k] - mix_[k], -kMixStep, kMixStep);
        const auto l = static_cast<float>(left[i]), r = static_cast<float>(right[i]);
        left[i] = static_cast<int32_t>(mix_[0] * l + mix_[1] * r);
        right[i] = static_cast<int32_t>(mix_[2] * l + mix_[3] * r);
    }
}

void CInputConditioner::FilterSubsonic(int hz, int32_t* const* programme, int frames) {
    const bool isOn = hz != 0, wasHeard = filterFader_.GetGain() != 0;
    if (!isOn && !wasHeard) return;
    const bool isNewEdge = isOn && std::exchange(designedHz_, hz) != hz;
    const std::span work(work_.data(), static_cast<size_t>(frames));
    for (int c = 0; c < 2; ++c) {
        if (isNewEdge) highPass_[c].Design(kEqHighPass, 0, hz, sampleRate_, kButterworthOctaves);
        if (!wasHeard) highPass_[c].Reset();
        std::copy_n(programme[c], frames, work.begin());
        highPass_[c].ProcessForward(work);
        std::ranges::transform(work, filtered_[c], [](double sample) { return static_cast<int32_t>(sample); });
    }
    filterFader_.SetTarget(isOn ? CSeamlessMixer::kUnity : 0);
    filterFader_.Process(programme, filtered_.Get(), frames, 2);
}
