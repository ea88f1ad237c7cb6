#pragma once

#include <string>

#include "nfdraw/BitmapDC.h"

namespace nfdraw {

// Idle in the programs; tests and developers' tools save pictures with it.
class CWritePNG {
public:
    enum class Result { Written = 0, FileFailed = 1, EncodingFailed = 2 };

    CWritePNG() = delete;

    // Without alpha, which in a window's picture means nothing.
    [[nodiscard]] static Result Write(const std::string& path, const CBitmapDC& bitmap);
};

}  // namespace nfdraw
