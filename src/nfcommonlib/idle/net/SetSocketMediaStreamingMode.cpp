#include "nfcommonlib/idle/net/SetSocketMediaStreamingMode.h"

#include "nfcommonlib/threads/DebugPrintf.h"

namespace {

CSetSocketMediaStreamingMode processMode;

}  // namespace

bool CSetSocketMediaStreamingMode::Set(bool on) {
    if (!entryPoint_) return false;
    const int status = entryPoint_(on);
    DebugPrintf("SetSocketMediaStreamingMode(%i)==%08X\n", on, static_cast<unsigned>(status));
    return status == 0;
}

bool CSetSocketMediaStreamingMode::SetCounted(bool on) {
    if (!entryPoint_ || (on ? ++requests_ != 1 : --requests_ != 0)) return false;
    const int status = entryPoint_(on);
    DebugPrintf("SetSocketMediaStreamingMode(%s)==%08X\n", on ? "true" : "false", static_cast<unsigned>(status));
    return status == 0;
}

void SetSocketMediaStreamingModeGlobal(bool on) {
    processMode.Set(on);
}

void SetSocketMediaStreamingModeCounted(bool on) {
    processMode.SetCounted(on);
}
