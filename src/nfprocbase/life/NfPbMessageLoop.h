#pragma once

#include "nfcommonlib/system/programs/WindowStuff.h"

class CServiceMgr;
struct CNfPbProcess;

// Idle; a service waits in CServiceMgr instead. The loop in which a program that is none lives: of messages from other
// programs or itself.
class CNfPbMessageLoop final : private CWindowStuff_Parent {
public:
    enum class End { None, Quit, RestartInProcess, Relaunch };

    CNfPbMessageLoop(const CNfPbProcess& process, CServiceMgr& service) : process_(process), service_(service) {}

    End Run();  // until a message or a stop request ends it

private:
    bool HandleWindowMessage(platform::WindowHandle window, uint32_t message, int32_t wParam, int32_t lParam,
                             int32_t& result) override;

    const CNfPbProcess& process_;
    CServiceMgr& service_;
    End end_ = End::None;
};
