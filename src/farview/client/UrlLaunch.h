#pragma once

#include <string>

#include "farview/base/Program.h"

namespace farview {

// Runs the direct client on the engine that a link names, after asking for the password where one is needed. Returns
// the program's exit code.
int LaunchUrl(const Program& program, const std::string& url);

}  // namespace farview
