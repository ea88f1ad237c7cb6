#pragma once

#include <array>
#include <cstdint>

// Processors that the generator's threads may use, as bit masks; 0 leaves a thread where it is.
struct StGenAffinity {
    uint64_t all = 0;  // feeding, collecting, assist and RDS threads, and workers without a mask of their own
    std::array<uint64_t, 7> workers = {};
};

// The generator's threads run in real time, or other programs on the machine make the composite late. They come after
// the threads that play it, and after those of audio over IP.
enum class StGenThreadOrder { Worker = 10, Collector = 11 };
void RunInRealtime(StGenThreadOrder order);  // the calling thread, as far as the system allows it

// Moves the calling thread to the mask. The system is asked only when that differs from the one applied last.
void KeepAffinity(uint64_t& applied, uint64_t mask);
