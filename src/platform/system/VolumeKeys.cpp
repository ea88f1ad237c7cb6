#include "platform/system/VolumeKeys.h"

#include <linux/input.h>
#include <unistd.h>

#include "platform/system/InputDevices.h"

namespace platform {

void CVolumeKeys::FindKeyboards() {
    Close();
    descriptors_ = OpenInputDevicesWith(KEY_VOLUMEUP);
}

void CVolumeKeys::Close() {
    for (const int descriptor : descriptors_) close(descriptor);
    descriptors_.clear();
}

VolumeKeyState CVolumeKeys::Read() const {
    return {.mute = IsKeyDownOnAny(descriptors_, KEY_MUTE),
            .down = IsKeyDownOnAny(descriptors_, KEY_VOLUMEDOWN),
            .up = IsKeyDownOnAny(descriptors_, KEY_VOLUMEUP)};
}

}  // namespace platform
