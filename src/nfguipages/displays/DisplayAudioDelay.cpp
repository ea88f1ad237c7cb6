#include "nfguipages/displays/DisplayAudioDelay.h"

#include "newframeworklib/audio/NfAudioSet.h"

namespace nfgui {

// The audio thread only reads what is compared here, and should not lose a block to a call that changes nothing.
void CDisplayAudioDelay::Configure(int channels, int delayFrames) {
    const bool areChannelsSame = buffers_.size() == static_cast<size_t>(channels);
    if (areChannelsSame && delayFrames == delayFrames_) return;
    std::unique_ptr<CNfAudioDelay> line;
    const bool isLongEnough = areChannelsSame && delayFrames <= (line_ ? line_->GetMaxDelay() : 0);
    if (!isLongEnough && delayFrames > 0) {
        // With room to spare, or every step of the slider would empty it.
        line = std::make_unique<CNfAudioDelay>(channels, delayFrames + delayFrames / 2, CNfAudioSet::kMaxBlockFrames);
    }
    const std::lock_guard guard(lock_);
    if (!isLongEnough) line_.swap(line);
    buffers_.resize(static_cast<size_t>(channels));
    delayFrames_ = delayFrames;
}

}  // namespace nfgui
