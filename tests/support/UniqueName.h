#pragma once

#include <string>

#include "platform/system/Process.h"

// For named objects that the whole machine sees: tests run side by side, and in several checkouts.
inline std::string UniqueName(const std::string& name) {
    return name + "-" + std::to_string(platform::CurrentProcessId());
}
