#pragma once

// What the processor can do, read once before the generator's threads start.
struct StGenCpuFlags {
    int instruction_level = 1;  // 3: AVX2, 2: SSE2, 1: neither
    bool avx = false;           // AVX2 instructions may be used
    bool sse = false;           // SSE2 instructions may be used
    int physical_cores = -1;    // -1: unknown
    int logical_processors = -1;
};

const StGenCpuFlags& stgen_cpu_flags();
