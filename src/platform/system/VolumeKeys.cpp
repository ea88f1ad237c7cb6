#include "platform/system/VolumeKeys.h"

#include <array>
#include <cstdint>

#include <fcntl.h>
#include <glob.h>
#include <linux/input.h>
#include <sys/ioctl.h>
#include <unistd.h>

namespace platform {
namespace {

using KeyBits = std::array<uint8_t, KEY_CNT / 8>;

bool Has(const KeyBits& bits, unsigned key) {
    return bits[key / 8] >> key % 8 & 1;
}

}  // namespace

void CVolumeKeys::FindKeyboards() {
    Close();
    glob_t found{};
    if (glob("/dev/input/event*", 0, nullptr, &found) == 0) {
        for (size_t i = 0; i < found.gl_pathc; ++i) {
            const int descriptor = open(found.gl_pathv[i], O_RDONLY | O_NONBLOCK | O_CLOEXEC);
            if (descriptor < 0) continue;
            KeyBits keys{};
            if (ioctl(descriptor, EVIOCGBIT(EV_KEY, sizeof keys), keys.data()) >= 0 && Has(keys, KEY_VOLUMEUP)) {
                descriptors_.push_back(descriptor);
            } else {
                close(descriptor);
            }
        }
    }
    globfree(&found);
}

void CVolumeKeys::Close() {
    for (const int descriptor : descriptors_) close(descriptor);
    descriptors_.clear();
}

VolumeKeyState CVolumeKeys::Read() const {
    VolumeKeyState state;
    for (const int descriptor : descriptors_) {
        KeyBits down{};
        if (ioctl(descriptor, EVIOCGKEY(sizeof down), down.data()) < 0) continue;
        state.mute |= Has(down, KEY_MUTE);
        state.down |= Has(down, KEY_VOLUMEDOWN);
        state.up |= Has(down, KEY_VOLUMEUP);
    }
    return state;
}

}  // namespace platform
