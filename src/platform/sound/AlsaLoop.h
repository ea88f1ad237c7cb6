#pragma once

#include <cstdint>

#include <alsa/asoundlib.h>

#include "platform/sound/SoundThread.h"

namespace platform {

inline constexpr int kAlsaWaitMs = 100;  // at most, for a block or a new state

// What the loop needs of its device. Operations run on the loop's thread and answer ALSA's negative error number when
// they fail.
class IAlsaLoopDevice {
public:
    virtual int WaitForBlock(int timeoutMs) = 0;  // 1 when a block can be moved, 0 when not yet
    virtual int MoveBlock() = 0;
    virtual int Restart() = 0;  // after lost blocks or a suspend of the machine

protected:
    ~IAlsaLoopDevice() = default;
};

struct AlsaLoopSetup {
    snd_pcm_t* pcm = nullptr;  // the one that sets the pace
    int blockFrames = 0;
    double rateHz = 0;
    int heldBlocks = 0;   // that the device has room for
    int64_t stallNs = 0;  // without a block the device is taken for dead
};

// Moves one block after another until the thread shall stop. Lost blocks do not end it: it answers false when the
// device is gone, dead, or loses blocks again and again.
[[nodiscard]] bool RunAlsaLoop(CSoundThread& thread, const AlsaLoopSetup& setup, IAlsaLoopDevice& device);

}  // namespace platform
