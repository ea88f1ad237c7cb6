#include "admin/AdminActs.h"

#include <algorithm>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"
#include "platform/files/FileRights.h"
#include "platform/serial/UsbBridge.h"
#include "platform/system/SystemControl.h"
#include "platform/system/TimeService.h"
#include "snmp/settings/Directives.h"
#include "update/Package.h"
#include "update/ProgramFile.h"
#include "update/Signature.h"

namespace admin {
namespace {

constexpr char kProduct[] = "Corvex";
constexpr char kPendingName[] = "pending.pak";  // there from its check until its installation has ended
constexpr int kFirstSignalStatus = 128;

}  // namespace

std::vector<std::string> ParseRequest(const std::string& text) {
    std::vector<std::string> arguments;
    for (size_t start = 0; start < text.size();) {
        const size_t end = std::min(text.find('\n', start), text.size());
        if (end > start) arguments.push_back(text.substr(start, end - start));
        start = end + 1;
    }
    return arguments;
}

bool CAdminActs::Do(const std::string& act, const std::vector<std::string>& arguments) {
    if (act == "ntp" && !arguments.empty()) {
        if (arguments.front() == "on") return UseTimeServers({arguments.begin() + 1, arguments.end()});
        if (arguments.front() == "off") return StopTimeService();
    }
    if (act == "snmp") return ConfigureSnmp(arguments);
    if (act == "usb" && arguments.size() == 1) {
        return platform::ReplugUsbBridge(arguments.front(), machine_.root) || Fail("No such bridge");
    }
    if (!platform::MakeFolderPrivate(GetStatePath(""))) return Fail("No folder of its own");
    const platform::CFileLock oneAtATime(GetStatePath("software"));
    if (act == "finish") return !platform::FileExists(GetStatePath(kPendingName)) || InstallPending();
    if (act == "update" && arguments.size() == 1) return Update(arguments.front());
    if (act == "program" && arguments.size() == 1) return ReplaceProgram(arguments.front());
    return Fail("Unknown request");
}

// From here on only the copy counts, which the engine cannot exchange any more.
bool CAdminActs::TakeSigned(const std::string& path, const std::string& ownPath) {
    return update::CopyIfSigned(path, machine_.programFolder + "update_key.pub", ownPath, error_);
}

bool CAdminActs::Update(const std::string& path) {
    const std::string copy = GetStatePath("offered");
    if (TakeSigned(path, copy) && update::CheckDescription(copy, update::GetExpectedDescription(kProduct), error_)) {
        return platform::RenameFile(copy, GetStatePath(kPendingName), true) ? InstallPending()
                                                                            : Fail("Error writing file");
    }
    (void)platform::DeleteFile(copy);
    return false;
}

// A package that was killed is tried again; one that has failed would only fail again.
bool CAdminActs::InstallPending() {
    const std::string package = GetStatePath(kPendingName);
    const int status = machine_.run({package, "/S"});
    if (status < kFirstSignalStatus) (void)platform::DeleteFile(package);
    return status == 0 || Fail(FormatString("The package ended with status %i", status));
}

bool CAdminActs::ReplaceProgram(const std::string& path) {
    const std::string copy = GetStatePath("offered"), program = machine_.programFolder + kProduct;
    if (!TakeSigned(path, copy)) return false;
    const auto refusal = update::CompareProgramFiles(copy, program);
    const auto content = platform::ReadWholeFile(copy);
    (void)platform::DeleteFile(copy);
    if (refusal) return Fail(refusal->text);
    return (content && update::ReplaceProgramFile(program, *content)) || Fail("Error writing file");
}

// The engine asks at each of its starts, and a service that has these servers already must keep its lock.
bool CAdminActs::UseTimeServers(const std::vector<std::string>& servers) {
    if (!std::ranges::all_of(servers, platform::IsTimeServerName)) return Fail("Invalid server name");
    const platform::TimeService* const service = platform::FindTimeService(machine_.root);
    if (!service) return Fail("No time service is installed");

    std::string text = service->header;
    for (const std::string& server : servers) text += service->beforeServer + server + service->afterServer;
    const std::string folder = machine_.root + service->dropInFolder, path = folder + service->dropInName;
    if (platform::ReadWholeFile(path) != text) {
        if (!platform::MakeFolders(folder) || !platform::WriteWholeFile(path, text)) return Fail("Error writing file");
        if (!Run({"systemctl", "try-restart", service->unit})) return false;
    }
    return Run({"systemctl", "enable", "--now", service->unit});
}

bool CAdminActs::StopTimeService() {
    const platform::TimeService* const service = platform::FindTimeService(machine_.root);
    if (!service) return true;
    (void)platform::DeleteFile(machine_.root + service->dropInFolder + service->dropInName);
    return Run({"systemctl", "disable", "--now", service->unit});
}

// Other directives would run programs as root. Others may rely on snmpd too, so it is never stopped.
bool CAdminActs::ConfigureSnmp(const std::vector<std::string>& directives) {
    const std::vector<std::string> reload = {"systemctl", "try-reload-or-restart", "snmpd.service"};
    if (!platform::FileExists(machine_.root + "/etc/snmp/snmpd.conf")) return Fail("snmpd is not installed");
    if (directives.empty()) return Run(reload);
    if (!std::ranges::all_of(directives, snmp::IsOwnDirective)) return Fail("Invalid directive");

    const bool isEnabled = directives.front() != snmp::kDisabledDirective;
    std::string text = snmp::JoinDirectives(directives);
    if (isEnabled) text += "dlmod mibwright " + machine_.programFolder + "Mibwright.so\n";
    const std::string path = machine_.root + platform::kSnmpSettingsPath;
    if (platform::ReadWholeFile(path) != text && !(WriteSnmpSettings(path, text) && Run(reload))) return false;
    return !isEnabled || Run({"systemctl", "start", "snmpd.service"});
}

// It holds the community words. When snmpd reads it again, it has given up root for this group.
bool CAdminActs::WriteSnmpSettings(const std::string& path, const std::string& text) {
    if (!platform::MakePrivateFile(path) || !platform::WriteWholeFile(path, text)) return Fail("Error writing file");
    return Run({"chgrp", "Debian-snmp", path}) && Run({"chmod", "640", path});
}

bool CAdminActs::Run(const std::vector<std::string>& arguments) {
    return machine_.run(arguments) == 0 || Fail(arguments.front() + " has failed");
}

bool CAdminActs::Fail(const std::string& text) {
    error_ = text;
    return false;
}

}  // namespace admin
