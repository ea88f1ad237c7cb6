#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// What a crash handler may call: nothing here allocates, locks or waits for other threads.
namespace platform {

// Paths are native ones (see NativePath), made while all was well.
class CSafeFile {
public:
    CSafeFile() = default;
    ~CSafeFile() { Close(); }
    CSafeFile(const CSafeFile&) = delete;
    CSafeFile& operator=(const CSafeFile&) = delete;

    // Replaces an old file. Only the program's user may read it, since it holds memory and command lines.
    [[nodiscard]] bool Create(const char* nativePath);
    bool Write(const void* data, size_t bytes);  // false also for memory that cannot be read
    bool Seek(uint64_t position);                // zeros fill the gap
    void Close();                                // after a flush to the medium

private:
    int fd_ = -1;
};

void WriteErrorOutput(std::string_view text);

// A piece of the process's memory and the file that it shows, if any.
struct MemoryRange {
    uint64_t start = 0, end = 0;
    char path[256] = "";
};
bool FindMemoryRange(uint64_t address, MemoryRange& out);

// A file whose code runs in this process: the program itself or one of its libraries.
struct LoadedModule {
    MemoryRange range;
    char buildId[41] = "";  // hexadecimal; finds the symbols of exactly this build. Empty when it has none
};
// All of them, by address. A plain function, since others may allocate.
using ModuleVisitor = void (*)(const LoadedModule& module, void* context);
void VisitLoadedModules(ModuleVisitor visit, void* context);

struct MemoryUse {
    uint64_t physical = 0, physicalFree = 0;
    uint64_t swap = 0, swapFree = 0;
    uint64_t addressSpace = 0, addressSpaceFree = 0;
};
MemoryUse ReadMemoryUse();  // zeros for what cannot be read

void GetCurrentThreadName(char* name, size_t size);

// A program that is ready to be started, as this one was started: whatever the calling thread has set for itself does
// not count, and no files or sockets are passed on.
class CPreparedProgram {
public:
    CPreparedProgram() = default;
    explicit CPreparedProgram(const std::vector<std::string>& arguments);  // the first is the program's path
    CPreparedProgram(const CPreparedProgram&) = delete;
    CPreparedProgram& operator=(const CPreparedProgram&) = delete;

    bool IsSet() const { return !texts_.empty(); }
    bool Start(const char* nativeArgument = nullptr);  // one more argument

private:
    std::vector<std::string> texts_;  // native
    std::vector<char*> arguments_;
};

}  // namespace platform
