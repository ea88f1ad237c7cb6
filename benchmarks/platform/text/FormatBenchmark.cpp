#include <benchmark/benchmark.h>

#include "platform/text/Format.h"

namespace {

void FormatLogLine(benchmark::State& state) {
    for (auto _ : state) {
        benchmark::DoNotOptimize(
            platform::FormatText("%s init succeeded on the %s try after %i ms", "Driver", "3rd", 42));
    }
}
BENCHMARK(FormatLogLine);

void FormatMicrosoftCodes(benchmark::State& state) {
    const char* volatile format = "%I64u samples, mask %016I64x";  // beyond the compiler's check
    const auto run = [](const char* text, ...) {
        va_list arguments;
        va_start(arguments, text);
        std::string out = platform::FormatTextV(text, arguments);
        va_end(arguments);
        return out;
    };
    for (auto _ : state) benchmark::DoNotOptimize(run(format, uint64_t{48000}, uint64_t{255}));
}
BENCHMARK(FormatMicrosoftCodes);

void FormatIntoBuffer(benchmark::State& state) {
    char buffer[64];
    for (auto _ : state) {
        benchmark::DoNotOptimize(platform::FormatBuffer(buffer, sizeof buffer, "%04i-%02i-%02i", 2024, 3, 5));
        benchmark::ClobberMemory();
    }
}
BENCHMARK(FormatIntoBuffer);

// As a display does for every parameter that it shows.
void FormatOneValue(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(platform::FormatValue("Gain: %.01f dB", -3.2));
}
BENCHMARK(FormatOneValue);

}  // namespace
