#pragma once

#include <cstdint>

#include "platform/sound/SoundThread.h"

namespace platform {

inline constexpr int kSoundWaitMs = 100;  // at most, for a block or a new state

// What the loop needs of its device. Operations run on the loop's thread and answer a negative error number when they
// fail: -EPIPE after lost blocks, -ESTRPIPE after a suspend of the machine. Any other means that the device is gone.
class ISoundLoopDevice {
public:
    virtual int WaitForBlock(int timeoutMs) = 0;  // 1 when a block can be moved, 0 when not yet
    virtual int MoveBlock() = 0;
    virtual int GetHeldBlocks() const = 0;  // that it has room for
    virtual int Resume() { return 0; }      // after a suspend: -EAGAIN while the device is still waking
    virtual int Restart() = 0;              // after lost blocks or a suspend

protected:
    ~ISoundLoopDevice() = default;
};

struct SoundLoopSetup {
    int blockFrames = 0;
    double rateHz = 0;    // 0: the device times its blocks itself, whatever WaitForBlock says
    int64_t stallNs = 0;  // without a block the device is taken for dead
};

// Moves one block after another until the thread shall stop. Lost blocks do not end it: it answers false when the
// device is gone, dead, or loses blocks again and again.
[[nodiscard]] bool RunSoundLoop(CSoundThread& thread, const SoundLoopSetup& setup, ISoundLoopDevice& device);

}  // namespace platform
