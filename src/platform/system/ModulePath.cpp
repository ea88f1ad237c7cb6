#include "platform/system/ModulePath.h"

#include <dlfcn.h>

#include "platform/text/TextCodec.h"

namespace platform {

std::string ModulePath() {
    static const char anchor = 0;  // the platform layer is linked statically, so this lies in the caller's file
    Dl_info info;
    return dladdr(&anchor, &info) != 0 && info.dli_fname ? TextFromName(info.dli_fname) : "";
}

}  // namespace platform
