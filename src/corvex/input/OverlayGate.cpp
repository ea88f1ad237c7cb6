#include "corvex/input/OverlayGate.h"

#include <algorithm>

bool COverlayGate::Play(CInputOverlay& overlay, const ChannelMix& mix, int32_t threshold, int32_t* const* programme,
                        int frames) {
    const bool isOpen = (opensByItself_ || meter_.Get().isVisiting) && !isKeptOff_;
    if (isOpen || fader_.GetGain() > 0) {
        CopyRows(programme, rows_.Get(), 2, frames);
    } else {  // while it fades itself in, only its own sound must count
        for (int c = 0; c < 2; ++c) std::fill_n(rows_[c], frames, 0);
    }
    const bool isPlaying = overlay.ProcessBlock(rows_.Get(), frames);
    meter_.Process(isPlaying, isPlaying ? HasSound(rows_.Get(), mix, frames, threshold) : overlay.IsReady(), frames);
    fader_.SetStep(kInputFadeStep);
    fader_.SetTarget(isOpen ? CSeamlessMixer::kUnity : 0);
    fader_.Process(programme, rows_.Get(), frames, 2);
    return isPlaying && isOpen;
}
