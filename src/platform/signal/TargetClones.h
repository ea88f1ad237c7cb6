#pragma once

// Put before a function with a hot loop: it is compiled for several instruction levels, and the one that suits the
// machine is chosen when the program is loaded. Worth it only where a benchmark shows a gain; what such a function
// calls must be inlined into it. The thread sanitizer can't run before the program is loaded, so it gets the plain
// form; so does clang, whose rules for clones differ.
#if defined(__x86_64__) && !defined(__SANITIZE_THREAD__) && !defined(__clang__)
#define CORVEX_TARGET_CLONES __attribute__((target_clones("arch=x86-64-v4", "arch=x86-64-v3", "default")))
#else
#define CORVEX_TARGET_CLONES
#endif
