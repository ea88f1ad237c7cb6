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

template <class GetSample>
bool Reaches(const GetSample& get, int frames, int32_t level) {
    int32_t lowest = std::numeric_limits<int32_t>::max(), highest = std::numeric_limits<int32_t>::min();
    for (int i = 0; i < frames; ++i) {
        const int32_t sample = get(i);
        lowest = std::min(lowest, sample);
        highest = std::max(highest, sample);
    }
    return int64_t{highest} - lowest >= 2 * int64_t{level};
}

}  // namespace

bool HasSound(const int32_t* const* pair, const ChannelMix& mix, int frames, int32_t threshold) {
    const int32_t *const left = pair[0], *const right = pair[1];
    const auto reaches = [&](float ofLeft, float ofRight) {
        if (ofRight == 0) return Reaches([=](int i) { return left[i]; }, frames, threshold);
        if (ofLeft == 0) return Reaches([=](int i) { return right[i]; }, frames, threshold);
        const auto mixed = [=](int i) {
            return static_cast<int32_t>(ofLeft * static_cast<float>(left[i]) + ofRight * static_cast<float>(right[i]));
        };
        return Reaches(mixed, frames, threshold);
    };
    return reaches(mix[0], mix[1]) ||
           (std::pair(mix[0], mix[1]) != std::pair(mix[2], mix[3]) && reaches(mix[2], mix[3]));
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
