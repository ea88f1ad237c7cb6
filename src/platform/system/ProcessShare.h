#pragma once

#include <cstdint>

// How much of the machine this process takes. Both hold for all its threads, those to come too; what the system refuses
// is ignored.
namespace platform {

void SetProcessIdle();                   // for good: it runs only when nothing else wants to
void SetProcessAffinity(uint64_t mask);  // 0 changes nothing

}  // namespace platform
