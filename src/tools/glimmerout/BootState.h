#pragma once

#include <cstdint>

#include "glimmerout/LcdLink.h"

namespace glimmerout {

// Stores what the module shows from power-on until Glimmerout runs: this picture, half backlight and dark LEDs. With a
// version other than 0, a module that holds that one already is left alone. False when any step has failed.
[[nodiscard]] bool SaveDefaults(CLcdLink& link, const Bytes& picture, uint32_t version);

}  // namespace glimmerout
