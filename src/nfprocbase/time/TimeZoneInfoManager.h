#pragma once

#include <string>
#include <vector>

// The system's time zones from west to east, as an operator chooses among them. Read once; any thread.
class CTimeZoneInfoManager {
public:
    static constexpr char kUtcName[] = "(UTC) Coordinated Universal Time";

    struct Zone {
        std::string standardName;  // the system's: "America/New_York"
        std::string displayName;   // "(UTC-05:00) America/New York"
        int offsetMinutes = 0;

        std::string GetStoredName() const;  // in settings files
    };

    explicit CTimeZoneInfoManager(std::string root);  // of the system's files; empty for the real one

    const std::vector<Zone>& GetZones() const { return zones_; }
    const Zone* GetZone(int index) const;  // null out of range
    // -1 when there is none.
    int GetCurrentZoneIndex() const;
    int FindByStoredName(const std::string& name) const;

    [[nodiscard]] bool SetTimeZone(int index, std::string& resultText) const;

private:
    const std::string root_;
    std::vector<Zone> zones_;
};
