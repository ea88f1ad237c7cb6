#include "platform/system/HeldKeys.h"

#include <vector>

#include <linux/input.h>
#include <linux/keyboard.h>
#include <linux/tiocl.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include "platform/system/InputDevices.h"

namespace platform {
namespace {

std::optional<HeldKeys> replacementKeys;

std::optional<HeldKeys> ReadTextConsole() {
    char state = TIOCL_GETSHIFTSTATE;  // the question goes in, the answer comes out
    if (!isatty(STDIN_FILENO) || ioctl(STDIN_FILENO, TIOCLINUX, &state) < 0) return std::nullopt;
    return HeldKeys{.control = (state & 1 << KG_CTRL) != 0, .alt = (state & (1 << KG_ALT | 1 << KG_ALTGR)) != 0};
}

std::optional<HeldKeys> ReadKeyboards() {
    const std::vector<int> keyboards = OpenInputDevicesWith(KEY_LEFTCTRL);
    if (keyboards.empty()) return std::nullopt;
    const auto isDown = [&keyboards](unsigned key) { return IsKeyDownOnAny(keyboards, key); };
    const HeldKeys keys{.control = isDown(KEY_LEFTCTRL) || isDown(KEY_RIGHTCTRL),
                        .alt = isDown(KEY_LEFTALT) || isDown(KEY_RIGHTALT)};
    for (const int descriptor : keyboards) close(descriptor);
    return keys;
}

}  // namespace

std::optional<HeldKeys> ReadHeldKeys() {
    if (replacementKeys) return replacementKeys;
    const std::optional<HeldKeys> keys = ReadTextConsole();
    return keys ? keys : ReadKeyboards();
}

void SetHeldKeys(HeldKeys keys) {
    replacementKeys = keys;
}

}  // namespace platform
