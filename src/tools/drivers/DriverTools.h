#pragma once

#include <optional>
#include <string>

#include "platform/system/DriverStore.h"

// What the tools for an installer share.
namespace drivers {

// The system that they work on: the folder in the environment variable DRIVER_ROOT. There is no default, so that
// nobody cleans up his own computer by mistake.
std::optional<platform::CDriverStore> OpenStore();

// One line of progress on the standard error output, where an installer's log collects it.
void Trace(const std::string& line);

std::string TextOf(const char* utf8);  // null is empty

}  // namespace drivers
