#include "flashferry/firmware/Profile.h"

#include "nfcommonlib/system/settings/ProfileFile.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace flashferry {
namespace {

template <class Value>
struct Key {
    const char *section, *name;
    Value Profile::*field;
};

constexpr Key<bool> kSwitches[] = {{"Comm", "Passthru", &Profile::passThru},
                                   {"Comm", "MultiMaster", &Profile::multiMaster},
                                   {"Controls", "Reset", &Profile::showsReset},
                                   {"Controls", "Wakeup", &Profile::showsWakeup},
                                   {"Controls", "IniSelect", &Profile::showsProfiles},
                                   {"Controls", "ComSelect", &Profile::showsPorts},
                                   {"Controls", "EditIni", &Profile::showsEditButtons},
                                   {"Device", "ForceDeviceType", &Profile::forcesDeviceType},
                                   {"Device", "ForceWakeup", &Profile::forcesWakeup},
                                   {"Device", "ForceReset", &Profile::forcesReset},
                                   {"Device", "RequireCorrectDeviceID", &Profile::requiresId},
                                   {"Other", "LoadLastHexFile", &Profile::loadsLastFile},
                                   {"CommProtocol", "ReverseCheckBootstrap", &Profile::isBootLoaderSilent}};
constexpr Key<int> kNumbers[] = {{"Comm", "ComPort", &Profile::port},
                                 {"Comm", "CheckDeviceRetries", &Profile::checkRetries},
                                 {"Device", "MemorySize", &Profile::chipBytes},
                                 {"Device", "BlockSize", &Profile::pageBytes}};
constexpr Key<std::string> kTexts[] = {{"Controls", "Caption", &Profile::caption},
                                       {"Device", "ChipType", &Profile::chipName},
                                       {"Device", "UnitType", &Profile::unitName},
                                       {"CommProtocol", "CommandPrefix", &Profile::prefix},
                                       {"CommProtocol", "CheckDevice", &Profile::checkDevice},
                                       {"CommProtocol", "BootstrapCheckDevice", &Profile::checkInBootLoader},
                                       {"CommProtocol", "CheckBootstrap", &Profile::askBootLoader},
                                       {"CommProtocol", "ReturnFromBootstrap", &Profile::leaveBootLoader},
                                       {"CommProtocol", "GetDeviceID", &Profile::getId},
                                       {"CommProtocol", "WriteBlock", &Profile::writeBlock},
                                       {"CommProtocol", "EnterBoostrap", &Profile::enterBootLoader}};

// The second byte of an ID tells the size, the first the chip among those of that size.
struct Family {
    uint8_t code;
    int chipBytes, pageBytes;
};
constexpr Family kFamilies[] = {{0x93, 8192, 64}, {0x94, 16384, 128}, {0x95, 32768, 128}, {0x96, 65536, 256}};

struct Chip {
    uint8_t family, member;
    const char* name;
};
constexpr Chip kChips[] = {{0x93, 7, "ATmega8"},   {0x93, 10, "ATmega88"}, {0x94, 1, "ATmega161"},
                           {0x94, 4, "ATmega162"}, {0x95, 2, "ATmega32"},  {0x96, 2, "ATmega64"}};
constexpr uint8_t kAtmel = 30;
constexpr int kUnitTypes = 15;  // they go by number unless a profile names one

}  // namespace

Profile LoadProfile(const std::string& path) {
    Profile profile;
    for (const auto& [section, name, field] : kSwitches) {
        profile.*field = ReadProfileInt(path, section, name, profile.*field) != 0 ||
                         EqualNoCase(ReadProfileString(path, section, name, ""), "true");
    }
    for (const auto& [section, name, field] : kNumbers)
        profile.*field = ReadProfileInt(path, section, name, profile.*field);
    for (const auto& [section, name, field] : kTexts)
        profile.*field = ReadProfileString(path, section, name, profile.*field);
    for (size_t i = 0; i < profile.id.size(); ++i) {
        profile.id[i] = static_cast<uint8_t>(ReadProfileInt(path, "Device", "DeviceID" + std::to_string(i + 1), 0));
    }
    platform::SerialMode& mode = profile.mode;
    mode.baud = ReadProfileInt(path, "Comm", "BaudRate", static_cast<int>(mode.baud));
    mode.parity = (ReadProfileString(path, "Comm", "Parity", "") + mode.parity).front();
    mode.dataBits = ReadProfileInt(path, "Comm", "DataBits", mode.dataBits);
    mode.stopBits = ReadProfileInt(path, "Comm", "StopBits", mode.stopBits);
    profile.bootLoaderBaud = ReadProfileInt(path, "Comm", "BootloaderBaudRate", static_cast<int>(mode.baud));
    return profile;
}

DeviceType IdentifyDevice(const DeviceId& id, const Profile& profile) {
    if (profile.requiresId && id == profile.id && !profile.chipName.empty() && !profile.unitName.empty()) {
        return {profile.chipName, profile.unitName, "", profile.chipBytes, profile.pageBytes};
    }
    const auto [member, family, maker, unit] = id;
    DeviceType type{"Unknown", unit >= 1 && unit <= kUnitTypes ? FormatString("Type %i", unit) : "Unknown",
                    maker == kAtmel ? "Atmel" : "Unknown", 512000, 128};
    for (const Family& known : kFamilies) {
        if (known.code != family) continue;
        type.chipName = FormatString("Unknown %ik", known.chipBytes / 1024);
        type.chipBytes = known.chipBytes;
        type.pageBytes = known.pageBytes;
    }
    for (const Chip& known : kChips) {
        if (known.family == family && known.member == member) type.chipName = known.name;
    }
    return type;
}

}  // namespace flashferry
