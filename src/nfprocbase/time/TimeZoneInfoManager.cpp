#include "nfprocbase/time/TimeZoneInfoManager.h"

#include <algorithm>
#include <cstdlib>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/system/SystemControl.h"
#include "platform/system/TimeZones.h"
#include "platform/text/ErrorNumbers.h"

namespace {

std::string MakeDisplayName(const platform::TimeZone& zone) {
    if (zone.name == "UTC") return CTimeZoneInfoManager::kUtcName;
    std::string place = zone.name;
    SearchReplace(place, "_", " ");
    const int minutes = std::abs(zone.standardOffsetMinutes);
    return FormatString("(UTC%c%02i:%02i) %s", zone.standardOffsetMinutes < 0 ? '-' : '+', minutes / 60, minutes % 60,
                        place.c_str());
}

template <class Test>
int FindIndex(const std::vector<CTimeZoneInfoManager::Zone>& zones, Test test) {
    const auto found = std::ranges::find_if(zones, test);
    return found == zones.end() ? -1 : static_cast<int>(found - zones.begin());
}

}  // namespace

std::string CTimeZoneInfoManager::Zone::GetStoredName() const {
    return MakeSafeFileName(displayName);
}

CTimeZoneInfoManager::CTimeZoneInfoManager(std::string root) : root_(std::move(root)) {
    for (const platform::TimeZone& zone : platform::ListTimeZones(root_)) {
        zones_.push_back({zone.name, MakeDisplayName(zone), zone.standardOffsetMinutes});
    }
    std::ranges::sort(zones_, {}, [](const Zone& zone) { return std::tie(zone.offsetMinutes, zone.standardName); });
}

const CTimeZoneInfoManager::Zone* CTimeZoneInfoManager::GetZone(int index) const {
    return index >= 0 && index < std::ssize(zones_) ? &zones_[static_cast<size_t>(index)] : nullptr;
}

int CTimeZoneInfoManager::GetCurrentZoneIndex() const {
    return FindIndex(zones_,
                     [name = platform::GetTimeZoneName(root_)](const Zone& zone) { return zone.standardName == name; });
}

int CTimeZoneInfoManager::FindByStoredName(const std::string& name) const {
    return FindIndex(zones_, [&name](const Zone& zone) { return EqualNoCase(zone.GetStoredName(), name); });
}

bool CTimeZoneInfoManager::SetTimeZone(int index, std::string& resultText) const {
    const Zone* const zone = GetZone(index);
    if (!zone) return false;
    const bool isSet = index == GetCurrentZoneIndex() || platform::SetTimeZone(zone->standardName);
    resultText = isSet ? "Success" : "SetTimeZoneInformation failed: " + platform::ErrorText(platform::LastError());
    return isSet;
}
