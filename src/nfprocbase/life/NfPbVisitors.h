#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <utility>

#include "nfprocbase/life/NfProcBaseIpc.h"

class CServiceMgr;
struct CNfPbProcess;

// Carries out what other programs of this computer (installers, updaters) ask of the engine through its shared block.
class CNfPbVisitors {
public:
    struct Callbacks {  // from UpdateIPC
        std::function<void()> blockConfigSaving;
        std::function<void()> stopWork;  // the process stays
        std::function<void()> onHalt;    // the service is about to halt until the visitor has ended
    };

    CNfPbVisitors(const CNfPbProcess& process, CServiceMgr& service, Callbacks callbacks)
        : process_(process), service_(service), callbacks_(std::move(callbacks)) {}

    void Open();
    void UpdateIPC();  // from a timer
    void Close();      // after a last look, when that timer has stopped

private:
    const CNfPbProcess& process_;
    CServiceMgr& service_;
    const Callbacks callbacks_;
    std::unique_ptr<CNfProcBaseIpcView> ipc_;
    uint32_t seenHaltProcessId_ = 0;
};

// The visitor's side of "primekill_running_instance".
void PrimeKillRunningInstance(const CNfPbProcess& process);
