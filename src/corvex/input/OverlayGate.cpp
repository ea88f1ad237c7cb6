#include "corvex/input/OverlayGate.h"

#include <algorithm>

#include "corvex/input/InputRowFader.h"

bool COverlayGate::Play(CInputOverlay& overlay, const Limits& limits, int32_t* const* programme, int frames) {
    const bool wasOpen = isOpen_;
    if (wasOpen || fader_.GetGain() > 0) {
        CopyRows(programme, rows_.Get(), 2, frames);
    } else {  // while it fades itself in, only its own sound must count
        for (int c = 0; c < 2; ++c) std::fill_n(rows_[c], frames, 0);
    }
    const bool isPlaying = overlay.ProcessBlock(rows_.Get(), frames);
    Watch(isPlaying, limits, frames);
    fader_.SetStep(kInputFadeStep);
    fader_.SetTarget(wasOpen && !isHeldBack_ ? CSeamlessMixer::kUnity : 0);
    fader_.Process(programme, rows_.Get(), frames, 2);
    isFit_ = isPlaying && wasOpen;
    return isFit_ && !isHeldBack_;
}

void COverlayGate::Watch(bool isPlaying, const Limits& limits, int frames) {
    const bool isHeard = isPlaying && HasSound(rows_.Get(), frames, limits.threshold);
    const auto countOn = [frames](int32_t before) { return std::min(before + frames, CInputRowFader::kSilentForEver); };
    const int32_t silentFrames = isHeard ? 0 : countOn(silentFrames_);
    silentFrames_ = silentFrames;
    returningFrames_ = silentFrames < limits.pauseFrames ? countOn(returningFrames_) : 0;
    absentFrames_ = isPlaying ? 0 : countOn(absentFrames_);
    if (!isPlaying) {  // a sender that stutters is not a new one each time
        if (absentFrames_ >= limits.pauseFrames) isOpen_ = hasFallenSilent_ = false;
    } else if (isOpen_) {
        hasFallenSilent_ = limits.silenceFrames > 0 && silentFrames >= limits.silenceFrames;
        isOpen_ = !hasFallenSilent_;
    } else {
        isOpen_ = isHeard && (!hasFallenSilent_ || returningFrames_ >= limits.returnFrames);
    }
}

int32_t COverlayGate::GetSilentFrames() const {
    return isFit_ ? silentFrames_.load() : CInputRowFader::kSilentForEver;
}
