#pragma once

#include <string>

namespace platform {

// The file that the calling code was linked into: a shared library that another program has loaded, under the name by
// which it was loaded. Empty when the system cannot tell.
std::string ModulePath();

}  // namespace platform
