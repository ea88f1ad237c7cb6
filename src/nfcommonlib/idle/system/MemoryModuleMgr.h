#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <span>
#include <string>

#include "nfcommonlib/data/encodings/Compression.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "platform/idle/MappedImage.h"

// Idle; CDllAccess (system/programs/DllAccess.h), for libraries in files, is what runs.
//
// Shared libraries that a program carries, packed, in its own data:
//
//     CMmLoader codec;
//     int (*decode)(const char*) = nullptr;
//     if (codec.Load("codec.so", packed) && codec.GetProc(decode, "decode")) ...

struct CMemoryModule {
    void* FindProc(const char* exportName) const { return image->FindExport(exportName); }

    std::string name;                              // in lower case
    std::unique_ptr<platform::MappedImage> image;  // its address is the module's handle
    int references = 0;
};

// All libraries of the process that were loaded from memory, by their names in any case. Any thread, also the
// initialisers of a library that is being loaded.
class CMemoryModuleMgr {
public:
    static CMemoryModuleMgr& Get();

    CMemoryModule* Load(const std::string& name, std::span<const uint8_t> image);  // a known name needs no image
    void Release(CMemoryModule& module);

    // These turn to the system's loader for what is not ours. A module that they find stays until the process ends.
    void* LoadByName(const std::string& name);
    void* FindModuleHandle(const std::string& name);
    void* FindProc(void* handle, const char* exportName);
    void FreeHandle(void* handle);

private:
    CMemoryModule* AddReference(const std::string& name);
    const CMemoryModule* FindByHandle(const void* handle) const;

    CSimpleMutex mutex_{"CMemoryModuleMgr::mutex"};
    std::map<std::string, CMemoryModule> modules_;
};

// A loader for a carried library that finds its add-ons by name: hand it RedirGetProcAddress, from which it gets all
// four as "LoadLibraryA", "GetModuleHandleA", "GetProcAddress" and "FreeLibrary".
void* RedirLoadLibrary(const char* name);
void* RedirGetModuleHandle(const char* name);
void* RedirGetProcAddress(void* handle, const char* exportName);
int RedirFreeLibrary(void* handle);

// One carried library. Its owner keeps threads apart.
class CMmLoader {
public:
    ~CMmLoader() { Unload(); }

    [[nodiscard]] bool Load(const std::string& name, std::span<const uint8_t> zlibStream);
    void Unload();

    // The pointer stays as it is on failure.
    template <class Function>
    [[nodiscard]] bool GetProc(Function*& function, const char* exportName) const {
        void* const address = FindProc(exportName);
        if (address) function = reinterpret_cast<Function*>(address);
        return address != nullptr;
    }

private:
    void* FindProc(const char* exportName) const;

    CMemoryModule* module_ = nullptr;
    std::unique_ptr<ZlibUtility> unpacker_;  // holds the image, for another try
};
