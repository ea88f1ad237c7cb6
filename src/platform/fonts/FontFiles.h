#pragma once

#include <string>
#include <vector>

#include "fonts/Font.h"

namespace platform {

// The files that may serve a request, the best first. Layouts depend on the widths of texts, so the files are named
// here rather than left to the desktop's font matching.
std::vector<std::string> FontFilesFor(const FontRequest& request);

}  // namespace platform
