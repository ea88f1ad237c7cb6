#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "newframeworklib/params/NfParameterCallback.h"
#include "nfprocbase/NfPbProcess.h"
#include "nfprocbase/status/CpuCoresAltNf.h"

class CNfBuilder;
class CNfParameter;
class CNfPbAudio;
class CNfProcBaseStatus;

// Which status items of a monitor output stand where.
struct CNfPbMonitorStatusOptions {
    bool breakBefore = true;
    bool startsGroup = false;
};

struct CNfPbMonitorOutput {
    bool isEnabled = true;
    std::function<void(CNfBuilder& tree, const CNfPbMonitorStatusOptions& options)> createStatusItems;
};

// The system's own status pages in the engine's tree. The product calls what it wants to show, in its own order, while
// it declares its tree. Commands are carried out by the process host, which owns them.
class CNfPbSystemInfo : private CNfParameterCallback {
public:
    CNfPbSystemInfo(const CNfPbProcess& process, CNfProcBaseStatus& status, CNfParameterCallback& owner)
        : process_(process), status_(status), owner_(owner) {}

    void DeclareSystemInfo(CNfBuilder& tree, const CNfPbGroupPlacement& placement = {});
    // The devices that are in use, the master first.
    void DeclareIoStatus(CNfBuilder& tree, std::vector<CNfPbAudio*> devices, const CNfPbGroupPlacement& placement = {});
    void AddMonitorOutput(const CNfPbMonitorOutput& output) { monitorOutputs_.push_back(output); }
    void DeclareMonitorOutStatus(CNfBuilder& tree, const CNfPbGroupPlacement& placement = {});
    // Adds the wake command; the caller adds the display's time-out, which it returns, where it wants it.
    std::unique_ptr<CNfParameter> CreatePanelMonitorPower(CNfBuilder& tree, bool offersNever);

    std::function<void(CNfBuilder& tree)> declareLogDownload;  // at its place in the system information; may be empty
    std::string updateMediumPath;  // where a USB drive with an update is mounted; empty: not known

    CNfParameter* GetShutdownSignal() const { return shutdownSignal_; }  // set to 1 before the computer goes off

    void Wake();  // the process is about to end
    void Stop();

private:
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfPbSystemInfo"; }

    void DeclareCommands(CNfBuilder& tree);
    void DeclareCpuCores(CNfBuilder& tree, const CNfPbGroupPlacement& placement);
    void DeclareNetworkInfo(CNfBuilder& tree, const CNfPbGroupPlacement& placement);
    CNfParameter* AddLink(CNfBuilder& tree, const char* statusKey, bool splitsColumns);

    const CNfPbProcess& process_;
    CNfProcBaseStatus& status_;
    CNfParameterCallback& owner_;
    CNfParameter* shutdownSignal_ = nullptr;
    std::unique_ptr<CCpuCoresAltNf> cpuCores_;
    std::vector<CNfPbMonitorOutput> monitorOutputs_;
};
