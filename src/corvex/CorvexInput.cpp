#include "corvex/CorvexInput.h"

#include <algorithm>

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"

namespace {

enum ChannelMode : int { kStereo, kLeft, kRight, kMono, kSwap };
constexpr NfChoiceRow kChannelModes[] = {
    {"Stereo", kStereo}, {"Left", kLeft}, {"Right", kRight}, {"Mono", kMono}, {"Swap", kSwap}};

constexpr int kRampShift = 12;

void ApplyChannelMode(int mode, int32_t* left, int32_t* right, int frames) {
    switch (mode) {
        case kLeft:
            std::copy_n(left, frames, right);
            return;
        case kRight:
            std::copy_n(right, frames, left);
            return;
        case kMono:
            for (int i = 0; i < frames; ++i) left[i] = right[i] = (left[i] + right[i]) / 2;
            return;
        case kSwap:
            std::swap_ranges(left, left + frames, right);
            return;
        default:
            return;
    }
}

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
    CNfTableDeclarer(tree, this, values_).Declare(kRows);
}

void CCorvexInput::NfParameterCallback(CNfParameterCallback*, CNfParameter*, int kind, void*) {
    if (kind != NfKind::Changed && kind != NfKind::ClientChanged && kind != NfKind::Loaded) return;
    const Values values = NfCopyBound(values_);
    channelMode_ = values.channelMode;
    gain_.SetGainDb(values.gainDb);
}

void CCorvexInput::InputStage(int32_t* const* programme, int frames) {
    ApplyChannelMode(channelMode_, programme[0], programme[1], frames);
    gain_.Process(programme, 2, frames);
    for (int i = 0; i < 2; ++i) noise_.AddNoiseInPlace(programme[i], 1, frames);
}
