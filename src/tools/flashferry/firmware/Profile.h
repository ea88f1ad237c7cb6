#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "platform/serial/SerialPort.h"

namespace flashferry {

using DeviceId = std::array<uint8_t, 4>;

// How one family of devices is spoken to. data/flashferry/Flashferry.ini explains the keys.
struct Profile {
    platform::SerialMode mode{.baud = 115200};
    uint32_t bootLoaderBaud = 115200;
    int port = 0, checkRetries = 3;
    bool passThru = false, multiMaster = false;

    bool showsReset = true, showsWakeup = true, showsProfiles = true, showsPorts = false, showsEditButtons = false;
    std::string caption;

    bool forcesDeviceType = false, forcesWakeup = false, forcesReset = false, requiresId = false;
    DeviceId id{};
    std::string chipName, unitName;
    int chipBytes = 512000, pageBytes = 128;
    bool loadsLastFile = true;

    std::string prefix = ">", checkDevice = "C", checkInBootLoader = "C", askBootLoader = "T", leaveBootLoader = "R",
                getId = "I", writeBlock = "W", enterBootLoader = "B";
    bool isBootLoaderSilent = true;  // when it is asked whether it is there
};

Profile LoadProfile(const std::string& path);  // without the file, all defaults

struct DeviceType {
    std::string chipName, unitName, makerName;
    int chipBytes = 0, pageBytes = 0;
};

DeviceType IdentifyDevice(const DeviceId& id, const Profile& profile);

}  // namespace flashferry
