#pragma once

#include <string>
#include <vector>

class CLogMgrClient;
class CTimeZoneInfoManager;

// An appliance whose system disk forgets all changes boots in the zone of its image. This puts it back into the
// station's, before the logs begin. A hardware clock in local time has been read by the wrong zone then, and the clock
// face is put back to what it showed.
class CBootTimeZone {
public:
    CBootTimeZone(const CTimeZoneInfoManager& zones, bool isHardwareClockLocal)
        : zones_(zones), isHardwareClockLocal_(isHardwareClockLocal) {}

    bool BiosCompensation(int zoneIndex);  // once for each start of the computer; false at other times
    void SetUtc();                         // for the image, while the disk takes changes; leaves the clock alone
    void FlushPreinitLog(CLogMgrClient& log);

private:
    void ChangeZone(int zoneIndex);
    void AddPreinitLogLine(const std::string& text) { lines_.push_back(text); }

    const CTimeZoneInfoManager& zones_;
    const bool isHardwareClockLocal_;
    std::vector<std::string> lines_;
};
