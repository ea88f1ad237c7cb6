#include "nfprocbase/status/NfPbSystemInfo.h"

#include <algorithm>
#include <climits>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/data/numbers/ItemSplit.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfprocbase/NfProcBaseHooks.h"
#include "nfprocbase/NfProcBaseInitStruct.h"
#include "nfprocbase/audio/NfPbAudio.h"
#include "nfprocbase/life/Commands.h"
#include "nfprocbase/status/NfProcBaseStatus.h"
#include "platform/files/File.h"

namespace {

constexpr uint32_t kErrorColour = 0xFF4040;
constexpr uint32_t kHiddenFromWeb = 4;  // access bit

struct CommandRow {
    const char* key;
    int callbackId;
    const char* title;
};
// They exist to try out what watches over the process.
constexpr CommandRow kDiagnostics[] = {
    {"force_crash", NfPbCommand::ForceCrash, "Force Crash (Be careful what you ask for)|Force Crash"},
    {"force_timer_stall", NfPbCommand::ForceTimerStall,
     "Force Timer Stall (Be careful what you ask for)|Force Timer Stall"},
    {"force_thread_stall", NfPbCommand::ForceThreadStall,
     "Force Thread Stall (Be careful what you ask for)|Force Thread Stall"},
    {"force_http_thread_stall", NfPbCommand::ForceHttpThreadStall,
     "Force HTTP Thread Stall (Be careful what you ask for)|Force HTTP Thread Stall"},
    {"force_mutex_deadlock", NfPbCommand::ForceMutexDeadlock,
     "Force Mutex Deadlock (Be careful what you ask for)|Force Mutex Deadlock"},
    {"force_critsec_deadlock", NfPbCommand::ForceCritSecDeadlock,
     "Force Critical Section Deadlock (Be careful what you ask for)|Force CritSec Deadlock"},
    {"force_crash_gui", NfPbCommand::ForceCrashGui, "Force GUI Crash (Be careful what you ask for)|Force GUI Crash"},
};

constexpr NfChoiceRow kDisplayTimeouts[] = {
    {"30 seconds|30 secs|30s", 30}, {"10 minutes|10 mins|10m", 600}, {"1 hour|1 hr|1h", 3600},
    {"10 hours|10 hrs|10h", 36000}, {"24 hours|24 hrs|24h", 86400},  {"Never", 0},
};

// Shows a value of the remote GUI's own at this place.
std::unique_ptr<CNfParameter> MakePlaceholder(CNfParameterCallback* owner, const char* key) {
    NfRow row = NfLabel(key, "", NfFlag::ReadOnly);
    row.type = nfint;
    return NfMakeParameter(row, owner);
}

}  // namespace

CNfParameter* CNfPbSystemInfo::AddLink(CNfBuilder& tree, const char* statusKey, bool splitsColumns) {
    CNfParameter* const master = status_.FindStatusParameter(statusKey);
    if (!master) return nullptr;
    auto link = CNfParameter::ConstructLinked(&owner_, master);
    if (splitsColumns) tree.splitter.Add(link.get());
    return tree.AddParameter(std::move(link));
}

void CNfPbSystemInfo::DeclareSystemInfo(CNfBuilder& tree, const CNfPbGroupPlacement& placement) {
    CNfProcBaseHooks& hooks = *process_.hooks;
    const CNfProcBaseInitStruct& setup = *process_.setup;
    PlaceGroup(tree, placement,
               MakeTitle("System Information|System\nInformation|System Info|System\nInfo|Sys Info|Sys\nInfo|Sys "
                         "Inf|Sys"),
               "nfpb_sys_info");
    tree.splitter.Init(placement.itemsPerColumn);
    const auto addSplit = [&tree](std::unique_ptr<CNfParameter> parameter) {
        tree.splitter.Add(parameter.get());
        tree.AddParameter(std::move(parameter));
    };

    hooks.OnSystemInfoBegin(placement.itemsPerColumn);
    AddLink(tree, "status_cpu", true);
    hooks.OnSystemInfoAfterCpu();
    AddLink(tree, "status_ram", true);
    status_.AddToTree(tree, "status_system_error");
    hooks.OnSystemInfoAfterRam();
    AddLink(tree, "status_uptime", true);
    hooks.OnSystemInfoAfterUptime();
    AddLink(tree, "status_version", true);
    addSplit(MakePlaceholder(&owner_, "placeholder_gui_version"));
    AddLink(tree, "status_compile_time", true);
    hooks.OnSystemInfoAfterBuildTime();
    if (declareLogDownload) declareLogDownload(tree);
    if (ToLowerString(process_.hostInfo.hostName).find("changeme") != std::string::npos) {
        auto label = NfMakeParameter(NfLabel("status_change_hostname", "Host name not set"), &owner_);
        label->colour = kErrorColour;
        addSplit(std::move(label));
    }
    if (setup.remotePort == 0) {
        if (CNfParameter* const mac = AddLink(tree, "status_mac", false)) mac->Set(NfFlag::BreakAfter);
    }
    hooks.OnSystemInfoAfterHost();
    if (setup.showLogoStatus) {
        if (CNfParameter* const logo = AddLink(tree, "status_brenn_logo", false)) logo->Set(NfFlag::Visible, false);
    }
    if (setup.showSoftwareUpdatePlaceholder) {
        auto update = MakePlaceholder(&owner_, "placeholder_software_update");
        update->Set(NfFlag::FrontPanelOnly);
        update->optionText = updateMediumPath;
        update->userMask = 0;
        tree.AddParameter(std::move(update));
    }
    DeclareCommands(tree);
    hooks.OnSystemInfoAfterCommands();
    hooks.OnSystemInfoEnd();
    if (setup.cpuCoreMonitor) DeclareCpuCores(tree, placement);
    if (setup.remotePort != 0) DeclareNetworkInfo(tree, placement);
}

// Of no use to operators: hidden, for administrators only, and out of reach of web links.
void CNfPbSystemInfo::DeclareCommands(CNfBuilder& tree) {
    auto signal = NfMakeParameter({.key = "placeholder_signal_shutdown",
                                   .title = "Shutdown Signal",
                                   .control = nftoggle,
                                   .set = NfFlag::NoLoad | NfFlag::NoSave,
                                   .clear = NfFlag::Visible},
                                  &owner_);
    signal->accessBits = kHiddenFromWeb;
    signal->userMask = 0;
    shutdownSignal_ = tree.AddParameter(std::move(signal));

    const auto add = [&](const CommandRow& row, bool isVisible) {
        auto command =
            NfMakeParameter({.key = row.key, .title = row.title, .control = nfcommand, .id = row.callbackId}, &owner_);
        command->confirmMode = kNfConfirmAlways;
        command->userMask = 0;
        command->accessBits = kHiddenFromWeb;
        command->Set(NfFlag::Visible, isVisible);
        tree.AddParameter(std::move(command));
    };
    if (platform::FileExists(process_.homeFolder + "dev_update.bat"))
        add({"dev_update", NfPbCommand::DevUpdate, "Dev Update"}, true);
    if (process_.setup->recoveryAllowed) {
        add({"force_recovery_mode", NfPbCommand::ForceRecovery, "Force Recovery Mode"}, false);
    }
    for (const CommandRow& row : kDiagnostics) add(row, false);
}

void CNfPbSystemInfo::DeclareCpuCores(CNfBuilder& tree, const CNfPbGroupPlacement& placement) {
    PlaceGroup(tree, placement, MakeTitle("CPU Cores|CPU"), "nfpb_cpu_cores");
    cpuCores_ = std::make_unique<CCpuCoresAltNf>();
    if (!cpuCores_->Init({&tree, process_.setup->cpuCoreThresholdA, process_.setup->cpuCoreThresholdB})) {
        cpuCores_.reset();
    }
    process_.hooks->OnCpuCoresDeclared();
}

void CNfPbSystemInfo::DeclareNetworkInfo(CNfBuilder& tree, const CNfPbGroupPlacement& placement) {
    const CNfProcBaseInitStruct& setup = *process_.setup;
    PlaceGroup(tree, placement,
               MakeTitle("Network Information|Network\nInformation|Network Info|Net Info|Net\nInfo|Net"),
               "nfpb_net_info");
    CNfParameter* last = nullptr;
    const auto add = [&](const char* key, bool startsColumn = false) {
        CNfParameter* const link = AddLink(tree, key, false);
        if (link && startsColumn) link->Set(NfFlag::BreakBefore);
        if (link) last = link;
    };
    if (setup.showHostName) add("status_hostname", true);
    add("status_ip", !setup.showHostName);
    add("status_mac");
    if (!process_.hostInfo.audioAdapter.empty()) add("status_sonaplex_mac");
    if (last) last->Set(NfFlag::BreakAfter);
    add("status_num_remotes");
    if (tree.GetProductInfo().flags & NfProduct::ShowTcpThrottling) add("status_tcp_throttling");
    add("status_remote_port");
    if (setup.configRemotePort != 0) add("status_config_port");
    if (setup.showCurrentUser) tree.AddParameter(MakePlaceholder(&owner_, "placeholder_current_user"));
    process_.hooks->OnNetworkInfoEnd();
}

void CNfPbSystemInfo::DeclareIoStatus(CNfBuilder& tree, std::vector<CNfPbAudio*> devices,
                                      const CNfPbGroupPlacement& placement) {
    constexpr int kOneColumn = 4, kGroup = 3;
    PlaceGroup(tree, placement, MakeTitle("Audio I/O Status|Audio I/O\nStatus|Audio I/O Stat|I/O\nStat|I/O"),
               "nfpb_io_status");
    std::erase_if(devices, [](const CNfPbAudio* device) { return !device->IsEnabled(); });
    std::stable_partition(devices.begin(), devices.end(), [](const CNfPbAudio* device) { return device->IsMaster(); });

    CItemSplit split;
    split.itemCount = static_cast<int>(devices.size());
    split.splitThreshold = kOneColumn;
    split.maxGroupSize = kGroup;
    split.Recalculate();
    for (CNfPbAudio* const device : devices) {
        device->DeclareRuntimeStatus(tree, split.Next());
        process_.hooks->OnDeviceStatusDeclared(*device);
    }
    process_.hooks->OnIoStatusDeclared();
    if (process_.setup->ioStatusWithMonitorOut) DeclareMonitorOutStatus(tree, placement);
    tree.groupTitle.first.Identifier.clear();
}

void CNfPbSystemInfo::DeclareMonitorOutStatus(CNfBuilder& tree, const CNfPbGroupPlacement& placement) {
    if (monitorOutputs_.empty()) return;
    CNfPbGroupPlacement place = placement;
    place.keepTitle = false;
    if (!place.useSubGroup) tree.ClearSectionTitle();
    PlaceGroup(tree, place,
               MakeTitle("Monitor Out Status|Monitor Out\nStatus|Mon Out Status|Mon Out\nStatus|Mon Out Stat|Mon "
                         "Stat|Mon\nStat"),
               "nfpb_mon_out_status");
    for (size_t i = 0; i < monitorOutputs_.size(); ++i) {
        const CNfPbMonitorOutput& output = monitorOutputs_[i];
        if (output.isEnabled && output.createStatusItems) output.createStatusItems(tree, {true, i % 3 == 2});
    }
    tree.groupTitle.first.Identifier.clear();
}

std::unique_ptr<CNfParameter> CNfPbSystemInfo::CreatePanelMonitorPower(CNfBuilder& tree, bool offersNever) {
    tree.AddParameter(NfMakeParameter({.key = "panel_monitor_power_wake",
                                       .title = "Wake Display",
                                       .control = nfcommand,
                                       .type = nfnodata,
                                       .set = NfFlag::NotOnFrontPanel},
                                      &owner_));
    auto timeout = NfMakeParameter({.key = "panel_monitor_power",
                                    .title = "Display Timeout|Disp Timeout|Disp T/o",
                                    .control = nfmultistring,
                                    .max = INT_MAX,
                                    .id = NfPbCommand::PanelMonitorPower},
                                   this);
    for (const NfChoiceRow& choice : kDisplayTimeouts) {
        if (choice.value == 0 && !offersNever) continue;
        timeout->AddMultistringItem(MakeTitle(choice.titles), choice.value);
        timeout->SetQuiet(choice.value);  // the last one is the default
    }
    return timeout;
}

// A stored time that is not offered any more becomes the default.
void CNfPbSystemInfo::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (kind == NfKind::Loaded && parameter && !parameter->GetCurrentMultistringItem()) {
        parameter->SetValue(this, parameter->defaultValue);
    }
}

void CNfPbSystemInfo::Wake() {
    if (cpuCores_) cpuCores_->Wake();
}

void CNfPbSystemInfo::Stop() {
    cpuCores_.reset();
}
