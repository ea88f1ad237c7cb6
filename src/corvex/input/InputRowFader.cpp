#include "corvex/input/InputRowFader.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "corvex/BlockLimits.h"
#include "glisseo/mixing/ChannelRows.h"

namespace {

constexpr int32_t kZeros[kMaxBlockFrames] = {};
constexpr const int32_t* kSilence[] = {kZeros, kZeros};

const int32_t* const* GetRow(const InputRows& rows, InputRow row) {
    return rows[row] ? rows[row] : kSilence;
}

bool Reaches(const int32_t* samples, int frames, int32_t level) {
    int32_t lowest = std::numeric_limits<int32_t>::max(), highest = std::numeric_limits<int32_t>::min();
    for (int i = 0; i < frames; ++i) {
        lowest = std::min(lowest, samples[i]);
        highest = std::max(highest, samples[i]);
    }
    return int64_t{highest} - lowest >= 2 * int64_t{level};
}

}  // namespace

bool HasSound(const int32_t* const* pair, int frames, int32_t threshold) {
    return Reaches(pair[0], frames, threshold) || Reaches(pair[1], frames, threshold);
}

// A fade that has begun is finished before the next one.
void CInputRowFader::Play(const InputRows& rows, InputRow chosen, int32_t* const* out, int frames) {
    if (std::exchange(isFirstBlock_, false)) base_ = incoming_ = chosen;
    if (incoming_ == base_) incoming_ = chosen;
    CopyRows(GetRow(rows, base_), out, 2, frames);
    if (incoming_ == base_) return;

    fader_.SetStep(kInputFadeStep);
    fader_.SetTarget(CSeamlessMixer::kUnity);
    fader_.Process(out, GetRow(rows, incoming_), frames, 2);
    if (fader_.GetGain() < CSeamlessMixer::kUnity) return;
    base_ = incoming_;
    fader_ = {};
}
