#pragma once

#include <cstdint>
#include <string>

namespace platform {

struct SystemVersion {
    std::string name;     // "Debian GNU/Linux 12 (bookworm)"
    std::string version;  // of its kernel, "6.1.0"
};
SystemVersion ReadSystemVersion();

std::string ReadProcessorName();  // empty when the processor has none

struct MemoryInfo {
    uint64_t totalBytes = 0;
    uint64_t freeBytes = 0;  // what programs can still have
};
MemoryInfo ReadMemoryInfo();

// A system disk that forgets all changes at the next start.
enum class WriteFilterState { Absent, Enabled, Disabled };
WriteFilterState ReadWriteFilterState();

}  // namespace platform
