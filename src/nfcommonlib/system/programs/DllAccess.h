#pragma once

#include <concepts>
#include <cstdint>
#include <string>

#include "platform/system/DynamicLibrary.h"

// Calls functions of an optional library by name. They take up to seven 32-bit integers and return one; without the
// library or the function a call gives 0. There is one calling convention here, so none has to be chosen.
class CDllAccess {
public:
    CDllAccess() = default;
    explicit CDllAccess(const std::string& name) { Load(name); }

    bool Load(const std::string& name) { return library_.Open(name); }  // in place of the last
    void Free() { library_.Close(); }
    void Reset() { library_.Forget(); }  // without freeing it, so pointers to its functions stay good
    bool IsLoaded() const { return library_.IsOpen(); }

    void* GetProc(const char* name) const;  // logs a name that a loaded library lacks
    bool TryGetProc(void*& function, const char* name) const;

    int32_t Call(const char* name, std::same_as<int32_t> auto... arguments) const {
        return CallPointer(GetProc(name), arguments...);
    }

    template <std::same_as<int32_t>... Arguments>
    static int32_t CallPointer(void* function, Arguments... arguments) {
        static_assert(sizeof...(Arguments) <= 7);
        return function ? reinterpret_cast<int32_t (*)(Arguments...)>(function)(arguments...) : 0;
    }

    // --- Idle: no program switches these on ---
    void* GetModule() const { return library_.GetHandle(); }
    int32_t CallC(const char* name, std::same_as<int32_t> auto... arguments) const { return Call(name, arguments...); }

private:
    platform::CDynamicLibrary library_;
};

// --- Idle: no program switches these on ---

// For functions that take texts of 16-bit units. Cuts the text to the room, which holds the closing 0 too, and returns
// the number of characters copied.
int WidenText(const std::string& text, char16_t* destination, int capacity);
