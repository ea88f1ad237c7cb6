#pragma once

#include <optional>

namespace platform {

struct HeldKeys {
    bool control = false, alt = false;
};

// What is held down at this computer, read without a window: at the text console from which the program was started,
// or on the keyboards that this user may read (group "input"). Nothing where there is neither, as over ssh.
std::optional<HeldKeys> ReadHeldKeys();

// For tests, in place of the keyboards. Before any thread reads them.
void SetHeldKeys(HeldKeys keys);

}  // namespace platform
