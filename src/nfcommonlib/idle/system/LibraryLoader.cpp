#include "nfcommonlib/idle/system/LibraryLoader.h"

#include "platform/text/ErrorNumbers.h"

bool DllLoader::Load(const std::string& name) {
    const bool loaded = library_.Open(name);
    if (!loaded) lastError_ = static_cast<uint32_t>(platform::LastError());
    return loaded;
}
