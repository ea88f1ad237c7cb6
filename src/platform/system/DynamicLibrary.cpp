#include "platform/system/DynamicLibrary.h"

#include <dlfcn.h>

#include "platform/text/ErrorNumbers.h"
#include "platform/text/TextCodec.h"

namespace platform {

bool CDynamicLibrary::Open(const std::string& name) {
    Close();
    handle_ = dlopen(Utf8FromText(name).c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!IsOpen()) SetLastError(kErrorModuleNotFound);
    return IsOpen();
}

void CDynamicLibrary::Close() {
    if (handle_) dlclose(handle_);
    handle_ = nullptr;
}

void* CDynamicLibrary::Find(const char* function) const {
    return handle_ ? dlsym(handle_, function) : nullptr;
}

}  // namespace platform
