#pragma once

#include <string>

// Measures what a link carries, from the time that large packages take: first the snapshot, then, where that was too
// small to tell, up to two packages of filler.
class CNfTcpBenchmark {
public:
    static constexpr int kBlockBytes = 16384;

    struct Step {
        int rate = 0;        // bytes per second
        int nextBytes = 0;   // of the next filler, whole blocks; 0 when the rate is final
        std::string reason;  // for the log, when there is a next one
    };

    // A package of this size took so long, not counting the round trip.
    Step Measure(int bytes, int elapsedMs);

private:
    int pass_ = 0;
};
