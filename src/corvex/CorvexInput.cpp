#include "corvex/CorvexInput.h"

#include <algorithm>

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"

namespace {

enum ChannelMode : int { kStereo, kLeft, kRight, kMono, kSwap };
constexpr NfChoiceRow kChannelModes[] = {
    {"Stereo", kStereo}, {"Left", kLeft}, {"Right", kRight}, {"Mono", kMono}, {"Swap", kSwap}};

constexpr int kRampShift = 12;

// How much of the input's left and right goes into the left, then into the right.
constexpr std::array<float, 4> kMixes[] = {
    {1, 0, 0, 1}, {1, 0, 1, 0}, {0, 1, 0, 1}, {0.5F, 0.5F, 0.5F, 0.5F}, {0, 1, 1, 0}};
constexpr float kMixStep = 1.0F / 1024;  // a sample, so that a change is not heard as a click

}  // namespace

CCorvexInput::CCorvexInput() {
    gain_.SetDither(CDitheredVolumeControl::Dither::Random);
    gain_.SetRampShift(kRampShift);
}

void CCorvexInput::Declare(CNfBuilder& tree) {
    static constexpr NfRow kRows[] = {
        NfGroup("input", "Input"),
        {.key = "input_gain_db",
         .title = "Input Gain: %.01f dB|Gain: %.01f",
         .min = -240,
         .max = 240,
         .scale = 10,
         .field = NfField<&Values::gainDb>},
        {.key = "input_channel_mode",
         .title = "Channel Mode|Ch Mode",
         .control = nfmultistring,
         .field = NfField<&Values::channelMode>,
         .choices = kChannelModes},
    };
    values_.Declarer(tree).Declare(kRows);
}

void CCorvexInput::Apply(const Values& values) {
    const bool isKnown = values.channelMode >= 0 && values.channelMode < std::ssize(kMixes);  // clients send anything
    channelMode_ = isKnown ? values.channelMode : kStereo;
    gain_.SetGainDb(values.gainDb);
}

void CCorvexInput::InputStage(int32_t* const* programme, int frames) {
    MixChannels(programme[0], programme[1], frames);
    gain_.Process(programme, 2, frames);
    for (int i = 0; i < 2; ++i) noise_.AddNoiseInPlace(programme[i], 1, frames);
}

void CCorvexInput::MixChannels(int32_t* left, int32_t* right, int frames) {
    const std::array<float, 4>& wanted = kMixes[channelMode_];
    if (mix_ == wanted && mix_ == kMixes[kStereo]) return;
    for (int i = 0; i < frames; ++i) {
        for (size_t k = 0; k < mix_.size(); ++k) mix_[k] += std::clamp(wanted[k] - mix_[k], -kMixStep, kMixStep);
        const auto l = static_cast<float>(left[i]), r = static_cast<float>(right[i]);
        left[i] = static_cast<int32_t>(mix_[0] * l + mix_[1] * r);
        right[i] = static_cast<int32_t>(mix_[2] * l + mix_[3] * r);
    }
}
