#pragma once

#include "platform/sound/SoundStream.h"

namespace platform {

// Opens, runs and closes another stream on a thread of its own: a sound server that hangs would else hold up whoever
// does that, such as the GUI.
//
// Start and the destructor wait that long at most. A stream that is still opening then counts as started; it begins to
// call back later, or fails. One that hangs while it runs has failed after a few seconds. One that does not close is
// left to itself, and calls back no more.
class CHangProofSoundStream final : public CSoundStream {
public:
    explicit CHangProofSoundStream(std::unique_ptr<CSoundStream> stream, uint32_t patienceMs = 1000);
    ~CHangProofSoundStream() override;

    bool Start(const SoundStreamFormat& format, ISoundStreamCallback& callback) override;
    bool IsMapped() const override;
    void RequestStop() override;
    bool HasFailed() const override;
    bool IsOpening() const override;
    int GetDelayFrames() const override;

private:
    struct Work;  // what the thread keeps when it outlives this object

    const uint32_t patienceMs_;
    const std::shared_ptr<Work> work_;
};

}  // namespace platform
