#include "nftcp/server/NfTcpBenchmark.h"

#include <algorithm>
#include <cstdint>
#include <limits>

#include "platform/text/Format.h"

namespace {

constexpr int kShortestMs = 5;

// After the snapshot: the first row that fits gives the size of the filler.
constexpr struct {
    int belowMs, bytes;
    const char* reason;
} kFirstFillers[] = {
    {3000, 512 << 10, "Took less than three seconds, and size was less than 512kb."},
    {4000, 256 << 10, "Took less than four seconds, and size was less than 256kb."},
};

// After that filler: the first row that fits gives how much larger the second one is.
constexpr struct {
    int belowMs;
    double factor;
    const char* reason;
} kSecondFillers[] = {
    {1000, 4, "Took less than one second, so quadruple the size to %ik"},
    {1500, 3, "Took less than 1.5 seconds, so triple the size to %ik"},
    {2000, 2, "Took less than two seconds, so double the size to %ik"},
    {3000, 1.5, "Took less than three seconds, so 1.5x the size to %ik"},
};

int WholeBlocks(int bytes) {
    constexpr int kBlock = CNfTcpBenchmark::kBlockBytes;
    return (bytes + kBlock - 1) / kBlock * kBlock;
}

}  // namespace

CNfTcpBenchmark::Step CNfTcpBenchmark::Measure(int bytes, int elapsedMs) {
    const int64_t exactRate = int64_t{bytes} * 1000 / std::max(elapsedMs, kShortestMs);
    const auto rate = static_cast<int>(std::min<int64_t>(exactRate, std::numeric_limits<int>::max()));
    const int pass = pass_++;
    for (const auto& filler : kFirstFillers) {
        if (pass == 0 && elapsedMs < filler.belowMs && bytes < filler.bytes) return {rate, filler.bytes, filler.reason};
    }
    for (const auto& filler : kSecondFillers) {
        if (pass != 1 || elapsedMs >= filler.belowMs) continue;
        const auto nextBytes = static_cast<int>(bytes * filler.factor);
        return {rate, WholeBlocks(nextBytes), platform::FormatValue(filler.reason, nextBytes / 1024)};
    }
    return {.rate = rate};
}
