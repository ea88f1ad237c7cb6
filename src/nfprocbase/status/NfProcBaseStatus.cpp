#include "nfprocbase/status/NfProcBaseStatus.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/params/NfParameterKinds.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/net/TcpThrottle.h"
#include "nfcommonlib/system/machine/NetworkAdapters.h"
#include "nfcommonlib/system/machine/SystemFacilities.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nftcpweb/pages/DevTweak.h"
#include "platform/files/File.h"
#include "platform/system/Installation.h"
#include "platform/system/ServiceLink.h"
#include "platform/system/SystemControl.h"
#include "platform/text/TextCodec.h"
#include "platform/threads/Clock.h"

namespace {

constexpr size_t kMeanSeconds = 10;
constexpr int kSilentSeconds = 10;
constexpr int64_t kDiskFullMB = 50;
constexpr uint32_t kWarningColour = 0xFFFFA0, kAlarmColour = 0xFFA0A0;

enum class Kind { Number, Text, Alarm, Hidden };
struct StatusRow {
    const char* key;
    const char* title;
    Kind kind;
};
constexpr StatusRow kRows[] = {
    {"status_cpu", "CPU: %.0f %%", Kind::Number},
    {"status_ram", "Free RAM: %.0f MB|RAM: %.0f MB", Kind::Number},
    {"status_uptime", "Up-time: %s|%s", Kind::Text},
    {"status_version", "Version: %s", Kind::Text},
    {"status_compile_time", "Built: %s", Kind::Text},
    {"status_hostname", "Host: %s", Kind::Text},
    {"status_ip", "IP: %s", Kind::Text},
    {"status_mac", "MAC: %s", Kind::Text},
    {"status_sonaplex_mac", "SX MAC: %s", Kind::Text},
    {"status_num_remotes", "Remotes: %.0f", Kind::Number},
    {"status_remote_port", "Remote Port: %.0f|Port: %.0f", Kind::Number},
    {"status_config_port", "Configuration Port: %.0f|Config Port: %.0f|Cfg Port: %.0f", Kind::Number},
    {"status_tcp_throttling", "TCP Pacing: %s", Kind::Text},
    {"status_brenn_logo", "", Kind::Hidden},
    {"status_state", "State: %s", Kind::Text},
    {"status_system_control", "Computer Control: %s", Kind::Text},
    {"status_cpu_trap", "CPU Load", Kind::Alarm},
    {"status_ram_trap", "Low Memory", Kind::Alarm},
    {"status_disk_trap", "Disk Full or Faulty|Disk Fault", Kind::Alarm},
    {"status_system_error", "", Kind::Hidden},
};

std::unique_ptr<CNfParameter> MakeParameter(const StatusRow& row, CNfParameterCallback* owner) {
    auto parameter = CNfParameter::Create(owner);
    if (row.kind == Kind::Alarm) {
        parameter->InitAsAlarm(row.key);
    } else {
        parameter->InitAsLabel(row.key);
        parameter->dataType = row.kind == Kind::Text ? nfstring : nfint;
        parameter->Set(NfFlag::Visible, false);
    }
    parameter->Set(NfFlag::ReadOnly);  // what it shows is measured, never set
    parameter->title = MakeTitle(row.title);
    return parameter;
}

std::string UptimeText(int64_t seconds) {
    return FormatString("%i days %02i:%02i:%02i", static_cast<int>(seconds / 86400),
                        static_cast<int>(seconds / 3600 % 24), static_cast<int>(seconds / 60 % 60),
                        static_cast<int>(seconds % 60));
}

}  // namespace

CNfProcBaseStatus::CNfProcBaseStatus() = default;
CNfProcBaseStatus::~CNfProcBaseStatus() {
    Stop();
}

void CNfProcBaseStatus::Start(CNfProcBaseStatus_Interface& process, const std::string& version,
                              const std::string& homeFolder) {
    Stop();
    process_ = &process;
    startTimeUs_ = platform::MonotonicUs();
    if (!machine_.cpuLoad) machine_.cpuLoad = [this] { return cpu_.GetCpuUsage(); };
    if (!machine_.freeMemoryMB) machine_.freeMemoryMB = [] { return GetFreeMemoryMB(); };
    if (!machine_.freeDiskMB) {
        machine_.freeDiskMB = [homeFolder]() -> int64_t {
            const std::optional<platform::DiskSpace> space = platform::GetDiskSpace(homeFolder);
            return space ? static_cast<int64_t>(space->freeBytes >> 20) : 2 * kDiskFullMB;
        };
    }
    const bool hasAudioAdapter = SelectAoipAdapter().has_value();
    for (const StatusRow& row : kRows) {
        if (row.key == std::string_view("status_sonaplex_mac") && !hasAudioAdapter) continue;
        owned_.push_back(MakeParameter(row, this));
        parameters_.push_back(owned_.back().get());
    }
    FindStatusParameter("status_remote_port")->AddValueTitle(0, MakeTitle("Remote Port: Off"));
    FindStatusParameter("status_config_port")->AddValueTitle(0, MakeTitle("Configuration Port: Off|Config Port: Off"));
    SetText("status_version", version);
    SetText("status_compile_time", GetBuildTimeText().GetLongestText());
    SetState("On");
    machine_.cpuLoad();  // the first load is the one since now
    UpdateHost();
    UpdateRemotes();
    SetNumber("status_ram", machine_.freeMemoryMB());
    SetText("status_uptime", UptimeText(0));
}

void CNfProcBaseStatus::AddToTree(CNfBuilder& tree) {
    for (CNfParameter* const parameter : parameters_) {
        if (parameter != GetSystemError()) AddToTree(tree, parameter->key.c_str());
    }
}

void CNfProcBaseStatus::AddToTree(CNfBuilder& tree, const char* key) {
    const auto found =
        std::find_if(owned_.begin(), owned_.end(), [key](const auto& p) { return EqualNoCase(p->key, key); });
    if (found == owned_.end() || !tree.stillBuilding) return;
    tree.AddParameter(std::move(*found));
    owned_.erase(found);
}

void CNfProcBaseStatus::Stop() {
    parameters_.clear();
    owned_.clear();
    recentLoads_.clear();
    silentSeconds_ = 0;
}

CNfParameter* CNfProcBaseStatus::FindStatusParameter(const char* key) const {
    const auto found = std::find_if(parameters_.begin(), parameters_.end(),
                                    [key](const CNfParameter* p) { return EqualNoCase(p->key, key); });
    return found != parameters_.end() ? *found : nullptr;
}

void CNfProcBaseStatus::SetText(const char* key, const std::string& text) {
    if (CNfParameter* const parameter = FindStatusParameter(key)) parameter->SetValueText(this, text);
}

void CNfProcBaseStatus::SetNumber(const char* key, int value) {
    if (CNfParameter* const parameter = FindStatusParameter(key)) parameter->SetValue(this, value);
}

void CNfProcBaseStatus::SetState(const std::string& text) {
    const int tweaks = CDevTweak::GetInstance().GetCount();  // marks a build that a developer is still tuning
    SetText("status_state", tweaks > 0 ? text + FormatString(" Dev=%i", tweaks) : text);
}

void CNfProcBaseStatus::AddFault(const std::string& text) {
    const std::lock_guard guard(faultsLock_);
    faults_ += (faults_.empty() ? "" : "; ") + text;
}

void CNfProcBaseStatus::SetOffAir(const std::string& text) {
    const std::lock_guard guard(faultsLock_);
    offAir_ = text;
}

void CNfProcBaseStatus::Update(int intervalMs) {
    if (parameters_.empty()) return;
    if (intervalMs == 500) {
        const bool isRunning = process_->IsAudioRunning();
        SetNumber("status_brenn_logo", GetSystemError()->GetValue() != 0 ? 2 : isRunning ? 1 : 0);
    } else if (intervalMs == 1000) {
        UpdateLoad();
        UpdateRemotes();
        UpdateSystemError();
        SetText("status_uptime", UptimeText((platform::MonotonicUs() - startTimeUs_) / 1000000));
    } else if (intervalMs == 5000) {
        UpdateHost();
        if (CDevTweak::GetInstance().GetCount() > 0) {
            SetState(CutAtChar(FindStatusParameter("status_state")->GetValueText(), ' '));
        }
    }
}

void CNfProcBaseStatus::UpdateHost() {
    const std::string refusal = platform::GetLastRefusal();
    SetText("status_system_control", !refusal.empty()          ? refusal
                                     : platform::IsInstalled() ? "On"
                                                               : "Off (not installed)");
    std::string hostName, address, mac;
    GetHostIpMac(&hostName, &address, &mac);
    SetText("status_hostname", hostName);
    SetText("status_ip", address);
    SetText("status_mac", mac);
    if (FindStatusParameter("status_sonaplex_mac")) {
        const auto adapter = SelectAoipAdapter();
        SetText("status_sonaplex_mac", adapter ? adapter->macText : "");
    }
}

void CNfProcBaseStatus::UpdateLoad() {
    const int load = machine_.cpuLoad(), freeMB = machine_.freeMemoryMB();
    SetNumber("status_cpu", load);
    SetNumber("status_ram", freeMB);

    recentLoads_.push_back(load);
    if (recentLoads_.size() > kMeanSeconds) recentLoads_.erase(recentLoads_.begin());
    const auto count = static_cast<int>(recentLoads_.size());
    const int mean = std::accumulate(recentLoads_.begin(), recentLoads_.end(), 0) / count;
    const int warning = process_->GetLoadWarningPercent(), alarm = process_->GetLoadAlarmPercent();
    const bool isWhole = recentLoads_.size() == kMeanSeconds;  // a start is busy and no reason for an alarm
    FindStatusParameter("status_cpu")
        ->SetColour(this, isWhole && mean >= alarm     ? kAlarmColour
                          : isWhole && mean >= warning ? kWarningColour
                                                       : kNfNoColour);
    if (isWhole && mean >= alarm) SetNumber("status_cpu_trap", 1);
    if (mean < warning) SetNumber("status_cpu_trap", 0);

    const int leastMB = process_->GetLeastFreeMemoryMB();
    if (freeMB < leastMB) SetNumber("status_ram_trap", 1);
    if (2 * freeMB >= 3 * leastMB) SetNumber("status_ram_trap", 0);
}

void CNfProcBaseStatus::UpdateRemotes() {
    SetNumber("status_num_remotes", process_->GetRemoteCount());
    SetNumber("status_remote_port", process_->GetRemotePort());
    SetNumber("status_config_port", process_->GetConfigPort());
    SetText("status_tcp_throttling", IsTcpThrottleEnabled() && HasTcpThrottleEvent() ? "On" : "Off");
}

void CNfProcBaseStatus::UpdateSystemError() {
    silentSeconds_ = process_->IsAudioExpected() && !process_->IsAudioRunning() ? silentSeconds_ + 1 : 0;
    const int64_t freeMB = machine_.freeDiskMB();
    const bool isSavingRefused = process_->IsSavingRefused();
    UpdateDiskAlarm(freeMB, isSavingRefused);
    std::string error = FindOffAirReason();
    const bool isOffAir = !error.empty();
    if (!isOffAir) error = FindFault(freeMB, isSavingRefused);
    TellServiceManager(error);
    SearchReplace(error, "%", "%%");  // titles are formats, and faults name files
    CNfParameter& parameter = *GetSystemError();
    if (parameter.GetTitle().first.GetLongestText() != error) parameter.SetTitle(this, MakeTitle(error.c_str()));
    parameter.SetColour(this, error.empty() ? kNfNoColour : kAlarmColour);
    parameter.SetValue(this, isOffAir         ? NfSystemError::OffAir
                             : !error.empty() ? NfSystemError::Fault
                                              : NfSystemError::None);
}

std::string CNfProcBaseStatus::FindOffAirReason() {
    if (silentSeconds_ >= kSilentSeconds) return "No audio device";
    const std::lock_guard guard(faultsLock_);
    return offAir_;
}

std::string CNfProcBaseStatus::FindFault(int64_t freeMB, bool isSavingRefused) {
    if (freeMB < kDiskFullMB) return "Disk full";
    if (isSavingRefused) return "Settings cannot be saved";
    const std::lock_guard guard(faultsLock_);
    return faults_;
}

void CNfProcBaseStatus::UpdateDiskAlarm(int64_t freeMB, bool isSavingRefused) {
    if (isSavingRefused || freeMB < kDiskFullMB) {
        SetNumber("status_disk_trap", 1);
    } else if (2 * freeMB >= 3 * kDiskFullMB) {
        SetNumber("status_disk_trap", 0);
    }
}

void CNfProcBaseStatus::TellServiceManager(const std::string& error) {
    const std::string audio = process_->DescribeAudio();
    const bool isTold = error.empty() || audio.find(error) != audio.npos;
    const std::string state = (isTold ? "" : error + ". ") + audio;
    if (std::exchange(toldState_, state) != state)
        platform::NotifyServiceManager("STATUS=" + platform::Utf8FromText(state));
}
