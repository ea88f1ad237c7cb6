#pragma once

#include <cstdint>
#include <memory>
#include <string>

namespace platform {
class CDynamicLibrary;
}

// An optional system library, loaded by name.
class DllLoader {
public:
    DllLoader();
    ~DllLoader();
    DllLoader(const DllLoader&) = delete;
    DllLoader& operator=(const DllLoader&) = delete;

    // Unloads the one before. False leaves the system's number in GetLastError (126: no such library).
    [[nodiscard]] bool Load(const std::string& name);
    void Unload();
    bool IsLoaded() const;

    // Null when there is none.
    void* GetProc(const char* name) const;

    // For a function pointer of the right type; true only when the function exists.
    template <typename Function>
    [[nodiscard]] bool GetProc(Function*& out, const char* name) const {
        out = reinterpret_cast<Function*>(GetProc(name));
        return out != nullptr;
    }

    uint32_t GetLastError() const { return lastError_; }

private:
    std::unique_ptr<platform::CDynamicLibrary> library_;
    uint32_t lastError_ = 0;
};
