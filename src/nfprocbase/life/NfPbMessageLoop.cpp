#include "nfprocbase/life/NfPbMessageLoop.h"

#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfprocbase/NfPbProcess.h"
#include "nfprocbase/NfProcBaseHooks.h"
#include "nfprocbase/service/ServiceMgr.h"

namespace {

// Messages of the program's window, as the system and maintenance tools number them.
enum : uint32_t {
    kEndSession = 22,
    kPowerBroadcast = 536,
    kNothing = 3024,
    kQuit = 3957,
    kRestartInProcess = 5466,
    kRelaunch = 5469,
};

constexpr uint32_t kLoopMs = 250;

}  // namespace

CNfPbMessageLoop::End CNfPbMessageLoop::Run() {
    process_.log->Log(kLogDebug, "EPI: Enter Message Loop");
    CWindowStuff window(this);
    if (!window.Create(process_.hooks->GetUtilityWindowNames())) {
        process_.log->Log(kLogWarning, "Other programs cannot reach this one: no message window");
    }
    while (end_ == End::None && !service_.IsStopRequested()) platform::ServeWindowMessages(kLoopMs);
    return end_ == End::None ? End::Quit : end_;
}

bool CNfPbMessageLoop::HandleWindowMessage(platform::WindowHandle /*window*/, uint32_t message, int32_t wParam,
                                           int32_t lParam, int32_t& result) {
    result = 0;
    const bool isMeant = wParam == static_cast<int32_t>(message) && lParam == wParam;
    switch (message) {
        case kEndSession:
            process_.log->Log(kLogDebug, "EPI: WM_ENDSESSION");
            [[fallthrough]];
        case kQuit:
            end_ = End::Quit;
            return true;
        case kRestartInProcess:
            if (isMeant) end_ = End::RestartInProcess;
            return true;
        case kRelaunch:
            if (isMeant) end_ = End::Relaunch;
            return true;
        case kNothing:
            return true;
        case kPowerBroadcast:
            service_.OnServicePowerEvent(wParam);
            return false;
        default:
            return false;
    }
}
