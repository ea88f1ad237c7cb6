#pragma once

#include <string>
#include <vector>

#include "fonts/Font.h"

namespace platform {

struct FontFile {
    std::string path;
    bool needsEmboldening = false;  // a bold face whose bitmaps and widths are bold, but not its outlines
};

// The files that may serve a request, the best first. Layouts depend on the widths of texts, so the files are named
// here rather than left to the desktop's font matching.
std::vector<FontFile> FontFilesFor(const FontRequest& request);

}  // namespace platform
