#pragma once

#include <string>
#include <vector>

#include "serialcommdev/link/CardPort.h"

namespace serialcommdev {

// Tries for ten seconds to reach a card, sends each command until it is answered, at most three times, and closes the
// port. False when there was no card; at once, when the table of ports does not have that name.
[[nodiscard]] bool WakeCard(const std::string& portName, const std::string& mode,
                            const std::vector<std::string>& commands);

}  // namespace serialcommdev
