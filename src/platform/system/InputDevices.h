#pragma once

#include <vector>

// The kernel's input devices, for this layer only. Keys are the kernel's KEY_ codes.
namespace platform {

// Descriptors of those that have this key and that this user may read. The caller closes them.
std::vector<int> OpenInputDevicesWith(unsigned key);

bool IsKeyDownOnAny(const std::vector<int>& descriptors, unsigned key);

}  // namespace platform
