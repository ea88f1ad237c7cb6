#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "nfcommonlib/text/StringAbbr.h"

// Bits of CNfProductInfo::flags.
namespace NfProduct {
enum : uint32_t {
    FlagA = 1U << 0,  // tabbed navigation is the default
    FlagB = 1U << 1,  // navigation may be chosen
    FlagC = 1U << 2,  // this and the next are the product's own; sent to clients as they are
    FlagD = 1U << 3,
    NoLossyMonitoring = 1U << 4,
    Has51Set = 1U << 5,
    Has71Set = 1U << 6,
    HasMpxSet = 1U << 7,
    Service = 1U << 8,
    NoSettings = 1U << 9,
    DoNotSave = 1U << 10,
    GuiSettingsNotInFile = 1U << 11,
    HelpOffered = 1U << 12,
    ShowTcpThrottling = 1U << 13,
};
}

// What the engine tells about itself, and how a remote GUI shows it.
struct CNfProductInfo {
    CStringAbbr productName;
    std::string hostName = "Host Name";
    std::string version;
    std::string mainAdapterText, audioAdapterText, identityName, platformText = "x64";
    CStringAbbr modelTitle;
    std::vector<CStringAbbr> userNames;  // titles of the custom access levels
    uint32_t flags = 0;
    int32_t parameterCount = 0, coreCount = 0, instanceCount = 0, visCount = 0;  // coreCount: largest of an instance
    int32_t monitorBufferLimit = 10;
    int32_t productCode = 1;  // GUI variant: 2 GlRemote, 3 KvRemote
    int32_t skin = 0;
    uint32_t audioOutBits = ~0U, microphoneBits = ~0U;
    uint8_t mpxMonitor = 0;
    int32_t fileRecorderCount = 3;
    int32_t maxRemoteDisplays = 8, minRemoteDisplays = 1, maxLocalDisplays = 8, minLocalDisplays = 1;
    int32_t meterDelayLimit = 30;
    uint32_t frontPanelProcessorMask = 0;

    // --- Idle: no program sets these, so their defaults hold ---
    // Sent as they are; our GUI asks for none of them.
    uint8_t displayOption1 = 0, displayOption2 = 0, headerOption = 0;
    int32_t productInfoValue = 3;
};
