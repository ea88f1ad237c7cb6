#pragma once

#include <array>
#include <cstdint>

// Processors that the generator's threads may use, as bit masks; 0 leaves a thread where it is.
struct StGenAffinity {
    uint64_t all = 0;  // feeding thread, collecting thread, and workers without a mask of their own
    std::array<uint64_t, 7> workers = {};
};
