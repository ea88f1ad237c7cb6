#pragma once

namespace platform {

// For a program whose threads come and go for years; to be called before the first of them starts. Left alone, the C
// library makes eight heaps for each processor, and each keeps the megabytes that a client's thread once needed.
void KeepHeapSmall();

}  // namespace platform
