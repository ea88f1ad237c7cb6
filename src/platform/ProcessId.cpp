#include <unistd.h>

#include "platform/Process.h"

namespace platform {

// Weak, so that it gives way to the process module where that is linked.
__attribute__((weak)) uint32_t CurrentProcessId() { return static_cast<uint32_t>(getpid()); }

}  // namespace platform
