#pragma once

#include <cstdint>
#include <string>

#include "platform/system/DynamicLibrary.h"

// Idle; CDllAccess (system/programs/DllAccess.h) is what runs. An optional system library, loaded by name.
class DllLoader {
public:
    // Unloads the one before. False leaves the system's number in GetLastError (126: no such library).
    [[nodiscard]] bool Load(const std::string& name);
    void Unload() { library_.Close(); }

    // Null when there is none.
    void* GetProc(const char* name) const { return library_.Find(name); }

    // For a function pointer of the right type; true only when the function exists.
    template <typename Function>
    [[nodiscard]] bool GetProc(Function*& out, const char* name) const {
        void* const address = GetProc(name);
        if (address) out = reinterpret_cast<Function*>(address);
        return address != nullptr;
    }

    uint32_t GetLastError() const { return lastError_; }

private:
    platform::CDynamicLibrary library_;
    uint32_t lastError_ = 0;
};
