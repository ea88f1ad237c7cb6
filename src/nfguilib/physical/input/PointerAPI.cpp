#include "nfguilib/physical/input/PointerAPI.h"

#include <atomic>

#include "nfcommonlib/system/settings/RegistryHandler.h"

namespace nfgui {
namespace {

std::atomic<bool> isDisabledByOption{false};

}  // namespace

bool CPointerAPI::IsActive() {
    static const bool isAllowed = ReadAllowedSwitch();
    return isAllowed && !isDisabledByOption;
}

void CPointerAPI::SetDisabled(bool isDisabled) {
    isDisabledByOption = isDisabled;
}

bool CPointerAPI::ReadAllowedSwitch() {
    int32_t allowed = 1;
    for (const char* key : {"SOFTWARE\\Quorvane\\ZiVudidu", "SOFTWARE\\ZiVudidu"}) {  // the later one wins
        CRegistryHandler::ReadDwordAt(platform::RegistryRoot::LocalMachine, key, "allow_pointer_api", allowed);
    }
    return allowed != 0;
}

}  // namespace nfgui
