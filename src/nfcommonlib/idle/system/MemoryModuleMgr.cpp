#include "nfcommonlib/idle/system/MemoryModuleMgr.h"

#include <utility>

#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfcommonlib/threads/NeverDestroyed.h"

CMemoryModuleMgr& CMemoryModuleMgr::Get() {
    static CNeverDestroyed<CMemoryModuleMgr> manager;
    return manager.Get();
}

CMemoryModule* CMemoryModuleMgr::Load(const std::string& name, std::span<const uint8_t> image) {
    const CGrabSimpleMutex guard(&mutex_);
    if (CMemoryModule* const known = AddReference(name)) return known;
    auto mapped = platform::MappedImage::Map(image);
    if (!mapped) {
        DebugPrintf("Unable to m-load %s\n", name.c_str());
        return nullptr;
    }
    const std::string key = ToLowerString(name);
    return &(modules_[key] = {key, std::move(mapped), 1});
}

void CMemoryModuleMgr::Release(CMemoryModule& module) {
    const CGrabSimpleMutex guard(&mutex_);
    if (--module.references == 0) modules_.extract(module.name);  // first out of the map: its finalisers may ask us
}

void* CMemoryModuleMgr::LoadByName(const std::string& name) {
    const CMemoryModule* const module = AddReference(name);
    return module ? module->image.get() : platform::LoadSystemLibrary(name);
}

void* CMemoryModuleMgr::FindModuleHandle(const std::string& name) {
    const CMemoryModule* const module = AddReference(name);
    return module ? module->image.get() : platform::FindLoadedSystemLibrary(name);
}

void* CMemoryModuleMgr::FindProc(void* handle, const char* exportName) {
    const CGrabSimpleMutex guard(&mutex_);
    const CMemoryModule* const module = FindByHandle(handle);
    return module ? module->FindProc(exportName) : platform::FindSystemExport(handle, exportName);
}

void CMemoryModuleMgr::FreeHandle(void* handle) {
    const CGrabSimpleMutex guard(&mutex_);
    if (!FindByHandle(handle)) platform::FreeSystemLibrary(handle);
}

CMemoryModule* CMemoryModuleMgr::AddReference(const std::string& name) {
    const CGrabSimpleMutex guard(&mutex_);
    const auto found = modules_.find(ToLowerString(name));
    if (found == modules_.end()) return nullptr;
    ++found->second.references;
    return &found->second;
}

const CMemoryModule* CMemoryModuleMgr::FindByHandle(const void* handle) const {
    for (const auto& [name, module] : modules_) {
        if (module.image.get() == handle) return &module;
    }
    return nullptr;
}

// --- For carried libraries ---

void* RedirLoadLibrary(const char* name) {
    return CMemoryModuleMgr::Get().LoadByName(name);
}

void* RedirGetModuleHandle(const char* name) {
    return CMemoryModuleMgr::Get().FindModuleHandle(name);
}

int RedirFreeLibrary(void* handle) {
    CMemoryModuleMgr::Get().FreeHandle(handle);
    return 1;
}

void* RedirGetProcAddress(void* handle, const char* exportName) {
    const std::pair<const char*, void*> replacements[] = {
        {"LoadLibraryA", reinterpret_cast<void*>(RedirLoadLibrary)},
        {"FreeLibrary", reinterpret_cast<void*>(RedirFreeLibrary)},
        {"GetProcAddress", reinterpret_cast<void*>(RedirGetProcAddress)},
        {"GetModuleHandleA", reinterpret_cast<void*>(RedirGetModuleHandle)}};
    for (const auto& [name, function] : replacements) {
        if (EqualNoCase(name, exportName)) return function;
    }
    return CMemoryModuleMgr::Get().FindProc(handle, exportName);
}

// --- Loader ---

bool CMmLoader::Load(const std::string& name, std::span<const uint8_t> zlibStream) {
    if (module_) return true;
    if (!unpacker_) {
        auto unpacker = std::make_unique<ZlibUtility>();
        if (!unpacker->Decompress(zlibStream.data(), static_cast<int>(zlibStream.size()))) return false;
        unpacker_ = std::move(unpacker);
    }
    module_ =
        CMemoryModuleMgr::Get().Load(name, {unpacker_->GetOutput(), static_cast<size_t>(unpacker_->GetOutputLength())});
    return module_ != nullptr;
}

void CMmLoader::Unload() {
    if (module_) CMemoryModuleMgr::Get().Release(*std::exchange(module_, nullptr));
    unpacker_.reset();
}

void* CMmLoader::FindProc(const char* exportName) const {
    if (!module_) return nullptr;
    void* const address = module_->FindProc(exportName);
    if (!address) DebugPrintf("!!!MDLL FUNCTION NOT FOUND!!! '%s'\n", exportName);
    return address;
}
