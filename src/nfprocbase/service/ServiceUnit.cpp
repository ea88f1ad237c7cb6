#include "nfprocbase/service/ServiceUnit.h"

#include <vector>

#include "nfcommonlib/text/StringHelpers.h"
#include "nfprocbase/service/ServiceMgr.h"
#include "platform/files/File.h"
#include "platform/system/Process.h"

namespace {

constexpr uint32_t kSystemctlLimitMs = 30000;

// KillMode: an updater that the engine starts replaces it, and a helper that restarts the computer stops it first.
// RuntimeDirectoryPreserve: other programs keep what they share with the engine while it restarts.
// StartLimit: a station without an engine is off the air, so there is always another try.
constexpr char kUnitText[] = R"([Unit]
Description=%s
After=network-online.target sound.target
Wants=network-online.target
StartLimitIntervalSec=0

[Service]
Type=notify
ExecStart="%s" servicerun
Restart=on-failure
RestartForceExitStatus=%i
RestartSec=2
TimeoutStartSec=300
TimeoutStopSec=30
KillMode=process
StateDirectory=%s
RuntimeDirectory=%s
RuntimeDirectoryPreserve=yes
LimitRTPRIO=95
LimitMEMLOCK=infinity

[Install]
WantedBy=multi-user.target
)";

std::string GetUnitPath(const ServiceDescription& description) {
    return "/etc/systemd/system/" + GetUnitName(description) + ".service";
}

bool RunSystemctl(std::vector<std::string> arguments) {
    const std::string program = platform::FindProgram("systemctl");
    if (program.empty()) return false;
    arguments.insert(arguments.begin(), program);
    platform::CProcess process;
    return process.Start({.arguments = std::move(arguments)}) && process.Wait(kSystemctlLimitMs) == 0;
}

}  // namespace

std::string GetUnitName(const ServiceDescription& description) {
    return MakeSafeFileNameLower(description.name);
}

std::string MakeServiceUnit(const ServiceDescription& description, const std::string& programPath) {
    const std::string name = GetUnitName(description);
    return FormatString(kUnitText, description.displayName.c_str(), programPath.c_str(), ServiceStatus::kRestart,
                        name.c_str(), name.c_str());
}

bool RegisterServiceUnit(const ServiceDescription& description, const std::string& programPath) {
    return platform::WriteWholeFile(GetUnitPath(description), MakeServiceUnit(description, programPath)) &&
           RunSystemctl({"daemon-reload"}) && RunSystemctl({"enable", GetUnitName(description)});
}

bool RemoveServiceUnit(const ServiceDescription& description) {
    const bool isStopped = RunSystemctl({"disable", "--now", GetUnitName(description)});
    return isStopped && platform::DeleteFile(GetUnitPath(description)) && RunSystemctl({"daemon-reload"});
}

bool StartServiceUnit(const ServiceDescription& description) {
    return RunSystemctl({"start", GetUnitName(description)});
}

bool StopServiceUnit(const ServiceDescription& description) {
    return RunSystemctl({"stop", GetUnitName(description)});
}
