#include "nfaudioout/monitor/PlaybackDownmix.h"

#include <algorithm>

#include "newframeworklib/audio/NfAudioSet.h"
#include "nfcommonlib/audio/samples/SampleBuffers.h"

namespace {

enum Row : int { kLeft, kRight, kCentre, kLfe, kLeftSurround, kRightSurround, kLeftBack, kRightBack, kRows };

// The back pair goes into the surround pair in opposite phase, so that a matrix decoder can find it again.
void FoldBackPair(int32_t* const* rows, int frames) {
    const auto fold = [](int64_t near, int64_t far) { return (near + (far >> 1)) * 2730 >> 12; };
    for (int i = 0; i < frames; ++i) {
        const int32_t left = rows[kLeftBack][i], right = rows[kRightBack][i];
        rows[kLeftSurround][i] = static_cast<int32_t>(rows[kLeftSurround][i] + fold(left, right));
        rows[kRightSurround][i] = static_cast<int32_t>(rows[kRightSurround][i] - fold(right, left));
    }
}

}  // namespace

bool CPlaybackDownmix::IsNeeded(const CNfAudioSet* set, int playback) {
    if (!set) return false;
    return (set->type == eNfAudioSet_5_1 && playback > kPlay51) || (set->type == eNfAudioSet_7_1 && playback > kPlay71);
}

void CPlaybackDownmix::Process(const CNfAudioSet& set, int playback, int32_t* const* rows, int frames) {
    const bool hasBackPair = set.type == eNfAudioSet_7_1;
    if (playback == kPlay51) {
        FoldBackPair(rows, frames);
    } else {
        if (hasBackPair) AddInt32Buffer(rows[kLeftSurround], rows[kLeftBack], frames);
        if (hasBackPair) AddInt32Buffer(rows[kRightSurround], rows[kRightBack], frames);
        MixToStereo(set, playback, rows, frames);
    }
    const int end = hasBackPair ? kRows : kLeftBack;
    for (int row = playback == kPlay51 ? kLeftBack : kCentre; row < end; ++row) std::fill_n(rows[row], frames, 0);
}

void CPlaybackDownmix::MixToStereo(const CNfAudioSet& set, int playback, int32_t* const* rows, int frames) {
    int phase = 0;
    const bool isShiftedAlready = set.LookupStreamMapping(kNfAudioSurroundPhase, &phase) && phase != 0;
    const CDownMixSurround2::Channels channels{rows[kLeft], rows[kRight], rows[kCentre], rows[kLeftSurround],
                                               rows[kRightSurround]};
    mixer_.SetSampleWidth(set.Is24Bit() ? 24 : 16);
    switch (playback) {
        case kPlayLtRt:
            return isShiftedAlready ? mixer_.LtRtAlt(channels, frames) : mixer_.LtRt(channels, frames);
        case kPlayLtRt2:
            return isShiftedAlready ? mixer_.LtRt2Alt(channels, frames) : mixer_.LtRt2(channels, frames);
        case kPlayLoRo90:
            return mixer_.LoRo90(channels, frames);
        default:
            return mixer_.LoRo(channels, frames);
    }
}
