#include "platform/sound/SoundLoop.h"

#include <algorithm>
#include <cerrno>

#include "platform/threads/Clock.h"

namespace platform {
namespace {

constexpr int kMaxRecoveries = 10;  // without a good block between them

// Times the blocks of a device that has no clock, such as "null" or "file": it is ready for the next one at any time,
// and would get a whole core at real-time priority. A device that has to be waited for times its blocks itself.
class CPace {
public:
    explicit CPace(const SoundLoopSetup& setup)
        : blockNs_(setup.rateHz > 0 ? static_cast<int64_t>(setup.blockFrames * 1e9 / setup.rateHz) : 0) {}

    void OnWaited() { dueNs_ = 0; }
    void SleepUntilDue(int heldBlocks) {
        if (blockNs_ == 0) return;
        // Mixers take and give several blocks at once, and a late thread makes up for it.
        dueNs_ = std::max(dueNs_ + blockNs_, MonotonicNs() - 2 * heldBlocks * blockNs_);
        SleepUntilNs(dueNs_);
    }

private:
    const int64_t blockNs_;
    int64_t dueNs_ = 0;
};

// After lost blocks or a pause of the whole machine the device goes on; all other errors mean that it's gone.
int Recover(int error, CSoundThread& thread, ISoundLoopDevice& device) {
    if (error == -ESTRPIPE) {
        while (!thread.IsStopping() && device.Resume() == -EAGAIN) thread.WaitForStop(kSoundWaitMs);
    } else if (error != -EPIPE) {
        return error;
    }
    return device.Restart();
}

}  // namespace

bool RunSoundLoop(CSoundThread& thread, const SoundLoopSetup& setup, ISoundLoopDevice& device) {
    CPace pace(setup);
    int64_t lastBlockNs = MonotonicNs();
    for (int recoveries = 0; !thread.IsStopping();) {
        int result = device.WaitForBlock(0);
        if (result == 0) {
            pace.OnWaited();
            result = device.WaitForBlock(kSoundWaitMs);
        }
        if (result > 0) {
            pace.SleepUntilDue(device.GetHeldBlocks());
            result = device.MoveBlock();
            lastBlockNs = MonotonicNs();
            if (result >= 0) recoveries = 0;
        } else if (result == 0 && MonotonicNs() - lastBlockNs > setup.stallNs) {
            return false;
        }
        if (result >= 0) continue;
        if (++recoveries > kMaxRecoveries || Recover(result, thread, device) < 0) return false;
        lastBlockNs = MonotonicNs();  // the restarted device has all its time again
    }
    return true;
}

}  // namespace platform
