#pragma once

#include "platform/sound/SoundStream.h"

namespace platform {

// One direction of "Simulated Audio", at any rate. Of its troubles it has the wrong clock, jitter, and the reset
// request, at which it fails like a device that was unplugged.
std::unique_ptr<CSoundStream> CreateSimulatedSoundStream();

}  // namespace platform
