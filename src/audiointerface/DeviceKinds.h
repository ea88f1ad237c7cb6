#pragma once

#include "audiointerface/InternalDriver.h"

namespace audiointerface {

// A CAI_Wave, CAI_DirectSound or CAI_KernelStreaming; null for a number that is no DeviceKind.
std::unique_ptr<CAI_InternalDriver> CreateInternalDriver(int kind, bool isInput, CAI_InternalCallback& callback);

}  // namespace audiointerface
