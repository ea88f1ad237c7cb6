#include "platform/system/InputDevices.h"

#include <algorithm>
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

std::vector<int> OpenInputDevicesWith(unsigned key) {
    std::vector<int> descriptors;
    glob_t found{};
    if (glob("/dev/input/event*", 0, nullptr, &found) == 0) {
        for (size_t i = 0; i < found.gl_pathc; ++i) {
            const int descriptor = open(found.gl_pathv[i], O_RDONLY | O_NONBLOCK | O_CLOEXEC);
            if (descriptor < 0) continue;
            KeyBits keys{};
            if (ioctl(descriptor, EVIOCGBIT(EV_KEY, sizeof keys), keys.data()) >= 0 && Has(keys, key)) {
                descriptors.push_back(descriptor);
            } else {
                close(descriptor);
            }
        }
    }
    globfree(&found);
    return descriptors;
}

bool IsKeyDownOnAny(const std::vector<int>& descriptors, unsigned key) {
    return std::ranges::any_of(descriptors, [key](int descriptor) {
        KeyBits down{};
        return ioctl(descriptor, EVIOCGKEY(sizeof down), down.data()) >= 0 && Has(down, key);
    });
}

}  // namespace platform
