#include "nfprocbase/time/BootTimeZone.h"

#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/system/settings/RegistryHandler.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/text/TimeTexts.h"
#include "nfprocbase/time/TimeZoneInfoManager.h"
#include "platform/system/SystemControl.h"

namespace {

std::string Now() {
    return FormatSystemTimeMs(platform::LocalTimeNow());
}

std::string SetFlag(CRegistryHandler& key, const std::string& name) {
    return key.WriteDword(name, 1) ? name + " volatile registry key successfully set."
                                   : "FAILED to set " + name + " volatile registry key.";
}

}  // namespace

bool CBootTimeZone::BiosCompensation(int zoneIndex) {
    CRegistryHandler key;
    key.SetRootKey(platform::RegistryRoot::LocalMachine);
    key.SetVolatile(true);
    if (!key.OpenKey(nullptr, "SOFTWARE\\NfVolatile\\NfProcBaseTimeDate")) {
        AddPreinitLogLine("PBTD: NfProcBaseTimeDate unable to open volatile registry key");
        return false;
    }
    if (key.ReadDword("BiosCompensationDone", 0) != 0) {
        AddPreinitLogLine("PBTD: BIOS time compensation wasn't necessary as we haven't rebooted.");
        return false;
    }
    const std::string rule(62, '-');
    AddPreinitLogLine(rule);
    AddPreinitLogLine("BIOS time compensation was performed before logging started. Here is the log:");
    AddPreinitLogLine("BIOS reported time: " + Now());
    const int currentIndex = zones_.GetCurrentZoneIndex();
    if (const auto* const current = zones_.GetZone(currentIndex)) {
        AddPreinitLogLine("Boot-up time zone is: " + current->displayName);
        if (current->displayName == CTimeZoneInfoManager::kUtcName)
            AddPreinitLogLine(SetFlag(key, "BootupTimeZoneIsUTC"));
    }
    if (const auto* const required = zones_.GetZone(zoneIndex)) {
        AddPreinitLogLine("Required time zone is: " + required->displayName);
    }
    if (zoneIndex == currentIndex) {
        AddPreinitLogLine("No change required.");
    } else {
        ChangeZone(zoneIndex);
    }
    AddPreinitLogLine(SetFlag(key, "BiosCompensationDone"));
    AddPreinitLogLine("BIOS time compensation log ends.");
    AddPreinitLogLine(rule);
    return true;
}

void CBootTimeZone::ChangeZone(int zoneIndex) {
    constexpr int64_t kMillisecond = 10'000;
    const int64_t face = platform::SystemTimeToFileTime(platform::LocalTimeNow());
    const platform::TickMs start = platform::TickCount();
    AddPreinitLogLine("Performing OS time zone change...");
    if (std::string result; !zones_.SetTimeZone(zoneIndex, result)) return AddPreinitLogLine(result);
    AddPreinitLogLine("OS now reports time " + Now());
    if (!isHardwareClockLocal_) return;

    const auto passedMs = static_cast<int32_t>(platform::TickCount() - start);
    const platform::SystemTime time = platform::FileTimeToSystemTime(face + passedMs * kMillisecond);
    (void)platform::SetLocalTime(time);  // the last line shows whether it worked
    AddPreinitLogLine((passedMs == 0
                           ? "Restoring local time "
                           : FormatString("%i milliseconds passed -- compensating, and setting time to ", passedMs)) +
                      FormatSystemTimeMs(time));
    AddPreinitLogLine("OS now reports time " + Now());
}

void CBootTimeZone::SetUtc() {
    AddPreinitLogLine("NfProcBaseTimeDate PreInit SetUTC called");
    AddPreinitLogLine("OS reports time " + Now());
    const int utc = zones_.FindByStoredName(MakeSafeFileName(CTimeZoneInfoManager::kUtcName));
    if (utc == zones_.GetCurrentZoneIndex()) return AddPreinitLogLine("OS time zone already set to UTC");
    AddPreinitLogLine("Setting OS time zone to UTC...");
    if (std::string result; !zones_.SetTimeZone(utc, result)) AddPreinitLogLine(result);
    AddPreinitLogLine("OS now reports time " + Now());
}

void CBootTimeZone::FlushPreinitLog(CLogMgrClient& log) {
    for (size_t i = 0; i < lines_.size(); ++i) log.Log(i == 0 ? kLogInfo : kLogContinuation, "%s", lines_[i].c_str());
    lines_.clear();
}
