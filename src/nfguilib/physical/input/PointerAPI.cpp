#include "nfguilib/physical/input/PointerAPI.h"

#include "nfcommonlib/system/settings/RegistryHandler.h"

namespace nfgui {

bool CPointerAPI::IsActive() {
    static const bool isActive = ReadAllowedSwitch();
    return isActive;
}

bool CPointerAPI::ReadAllowedSwitch() {
    int32_t allowed = 1;
    for (const char* key : {"SOFTWARE\\Quorvane\\ZiVudidu", "SOFTWARE\\ZiVudidu"}) {  // the later one wins
        CRegistryHandler::ReadDwordAt(platform::RegistryRoot::LocalMachine, key, "allow_pointer_api", allowed);
    }
    return allowed != 0;
}

}  // namespace nfgui
