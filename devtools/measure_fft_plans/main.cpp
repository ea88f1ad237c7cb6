// Measures the fastest FFT plans of this machine once and keeps them in a file for later starts of the engine:
//     measure-fft-plans FILE [LENGTH...]
// Run it while the machine is idle; without lengths it takes those that the engine uses.
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "platform/signal/RealFft.h"

namespace {

std::vector<int> EngineLengths() {
    std::vector<int> lengths;
    for (int length = 2; length <= 65536; length *= 2) lengths.push_back(length);
    // Blocks of the rate conversions between 38.4 kHz and the sound cards' rates.
    lengths.insert(lengths.end(), {4704, 5120, 9408, 10240, 18816, 20480});
    return lengths;
}

}  // namespace

int main(int argc, char** argv) {
    if (argc < 2) {
        std::fputs("Usage: measure-fft-plans FILE [LENGTH...]\n", stderr);
        return 2;
    }
    std::vector<int> lengths;
    for (int i = 2; i < argc; ++i) lengths.push_back(std::atoi(argv[i]));
    if (lengths.empty()) lengths = EngineLengths();
    for (const int length : lengths) {
        if (length >= 2 && length % 2 == 0) continue;
        std::fprintf(stderr, "%d is no FFT length; it must be even.\n", length);
        return 2;
    }
    if (!platform::CRealFft::MeasureAndSavePlans(argv[1], lengths)) {
        std::fprintf(stderr, "Cannot write %s\n", argv[1]);
        return 1;
    }
    return 0;
}
