#pragma once

#include <string>

namespace platform {

// A library that is found by name at run time. Failures leave their number in LastError (126: no such library).
class CDynamicLibrary {
public:
    CDynamicLibrary() = default;
    ~CDynamicLibrary() { Close(); }
    CDynamicLibrary(const CDynamicLibrary&) = delete;
    CDynamicLibrary& operator=(const CDynamicLibrary&) = delete;

    [[nodiscard]] bool Open(const std::string& name);
    void Close();
    void Forget() { handle_ = nullptr; }  // the library stays loaded
    void* GetHandle() const { return handle_; }
    bool IsOpen() const { return handle_ != nullptr; }
    void* Find(const char* function) const;  // or null

private:
    void* handle_ = nullptr;
};

}  // namespace platform
