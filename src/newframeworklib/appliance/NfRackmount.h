#pragma once

#include <atomic>
#include <string>

#include "newframeworklib/params/NfParameterCallback.h"
#include "nfcommonlib/system/programs/WatchdogMessages.h"
#include "nfcommonlib/system/programs/WindowStuff.h"

class CNfRackmount_Callback {
public:
    // The watchdog has been asked for an updater, and waits for this program to end. On the thread that asked.
    virtual void OnWatchdogClose() = 0;

protected:
    ~CNfRackmount_Callback() = default;
};

// A program's end of its link to the appliance's watchdog. Without a watchdog it makes nothing and sends nothing.
//
// The thread that calls Connect must go on calling platform::ServeWindowMessages: a program that leaves a heartbeat
// unanswered for ten seconds is killed. Commands may come from any thread; only the first of a connection is sent.
class CNfRackmount final : private CWindowStuff_Parent, private CNfParameterCallback {
public:
    enum class Command {
        None = 0,  // sends nothing, and keeps every later command from being sent
        EndNotice = 1,
        RunUpdater = 2,
        RunRemoteUpdater = 3,
        RunRecovery = 4,
        StopSupervising = 5,
        ResumeSupervising = 6,
    };

    ~CNfRackmount() override;

    // The owner may be null.
    void Connect(CNfRackmount_Callback* owner, const std::string& shellTitle = WatchdogMessage::kShellTitle);
    bool SendWatchdogCommand(Command command, int recoveryNumber = 0);  // false: it was not the first

    // Only the first of each counts. They must outlive this object.
    void AttachUpdaterParameter(CNfParameter& parameter);  // 1: the remote updater; more: that recovery entry
    void AttachStopParameter(CNfParameter& parameter);     // 1: the computer is about to be switched off; 0: it refuses

    bool IsWatchdogFound() const { return isFound_; }
    WindowHandle GetWatchdogWindow() const { return watchdog_; }
    bool IsSupervised() const { return isSupervised_; }  // the watchdog has spoken: this is its main program

private:
    bool HandleWindowMessage(WindowHandle window, uint32_t message, int32_t wParam, int32_t lParam,
                             int32_t& result) override;
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfRackmount - nfguilib\\nfrackmount"; }
    void Attach(std::atomic<CNfParameter*>& role, CNfParameter& parameter);

    CNfRackmount_Callback* owner_ = nullptr;
    CWindowStuff window_{this};
    std::atomic<WindowHandle> watchdog_{0};
    std::atomic<bool> isFound_{false}, isSupervised_{false}, hasSentCommand_{false}, hasSentStop_{false};
    std::atomic<CNfParameter*> updaterParameter_{nullptr}, stopParameter_{nullptr};
};
