#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

// Idle; CDynamicLibrary (system/DynamicLibrary.h) is what runs. A shared library that was loaded from memory; no file
// is written or searched for. What it imports is found as usual, and among the images mapped before it by the names
// that they were linked under.
class MappedImage {
public:
    static constexpr int kErrorInvalidData = 13, kErrorProcNotFound = 127, kErrorBadFormat = 193;

    // Runs its initialisers. Null, with the number in LastError, when it is cut, no library, or lacks an import.
    static std::unique_ptr<MappedImage> Map(std::span<const uint8_t> image);
    ~MappedImage();
    MappedImage(const MappedImage&) = delete;
    MappedImage& operator=(const MappedImage&) = delete;

    void* FindExport(std::string_view name) const;  // its own, without regard to case; or null

private:
    MappedImage() = default;
    std::string GetPath() const;

    int fd_ = -1;
    void* handle_ = nullptr;
    std::vector<std::string> exports_;
};

// The system's own loader, for libraries in files. Null when there is none.
void* LoadSystemLibrary(const std::string& name);
void* FindLoadedSystemLibrary(const std::string& name);
void* FindSystemExport(void* library, const char* name);
void FreeSystemLibrary(void* library);

}  // namespace platform
