#pragma once

// Compiles a function for several instruction levels; the fastest that the processor knows is picked while the program
// is loaded. The thread sanitizer's code cannot run that early.
#if defined(__x86_64__) && !defined(__SANITIZE_THREAD__)
#define PLATFORM_FUNCTION_CLONES __attribute__((target_clones("avx2", "default")))
#else
#define PLATFORM_FUNCTION_CLONES
#endif
