#pragma once

// What the machine can do, read once when the first generator is made.
struct StGenCpuFlags {
    int instruction_level = 1;  // 3: AVX2, 2: SSE2, 1: neither
    int physical_cores = 0;
    int logical_processors = 0;
};

const StGenCpuFlags& StGenDetectCpu();
