#include <sstream>

#include <gtest/gtest.h>

#include "nfcommonlib/system/machine/NetworkAdapters.h"
#include "nfcommonlib/system/programs/ProcessLaunch.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

std::string RunIp(const std::string& parameters) {
    CreateProcess_CaptureOutput ip;
    ip.path = "ip";
    ip.parameters = parameters;
    (void)ip.Run();
    return ip.output;
}

// By description; the address of number i is 00-00-00-00-00-0i.
std::vector<NetworkAdapterInfo> MakeAdapters(std::initializer_list<const char*> descriptions) {
    std::vector<NetworkAdapterInfo> out;
    for (const char* description : descriptions) {
        NetworkAdapterInfo adapter;
        adapter.description = description;
        adapter.macText = FormatString("00-00-00-00-00-0%c", static_cast<char>('A' + out.size()));
        ClassifyAdapter(adapter);
        out.push_back(adapter);
    }
    return out;
}

}  // namespace

TEST(NetworkAdapters, ChoiceOfBothAdapters) {
    struct Case {
        std::initializer_list<const char*> adapters;
        AdapterPreferences preferences;
        int primary, audio;
    };
    const std::initializer_list<const char*> all = {"Virtual Bridge Adapter", "Wi-Fi 6 card", "TAP-VPN",
                                                    "Ethernet Adapter (e1000e)", "USB Ethernet Adapter"};
    const Case cases[] = {
        {all, {}, 3, 0},
        {all, {.primaryMac = " 00:00:00:00:00:0c "}, 2, 0},
        {all, {.primaryMac = "00-00-00-00-00-0F"}, 3, 0},
        {all, {.preferWireless = true, .preferUsb = true}, 1, 0},
        {all, {.preferUsb = true}, 4, 0},
        {all, {.sonaplexMac = "00:00:00:00:00:0d"}, 4, 3},
        {all, {.sonaplexMac = "00-00-00-00-00-0F"}, 3, 0},
        {{"Wireless Adapter", "Tunnel"}, {}, 0, -1},
        {{"Ethernet Adapter", "802.11 card"}, {.sonaplexMac = "00-00-00-00-00-0A"}, 1, 0},
        {{"ISATAP", "Virtual Wi-Fi"}, {}, 1, -1},
        {{"Bluetooth Device"}, {}, -1, -1},
        {{}, {}, -1, -1},
    };
    for (const Case& each : cases) {
        const std::vector<NetworkAdapterInfo> adapters = MakeAdapters(each.adapters);
        const size_t number = static_cast<size_t>(&each - cases);
        const int primary = ChoosePrimaryAdapter(adapters, each.preferences);
        EXPECT_EQ(primary, each.primary) << number;
        const std::string mac = primary < 0 ? "" : adapters[static_cast<size_t>(primary)].macText;
        EXPECT_EQ(ChooseAoipAdapter(adapters, mac, each.preferences.sonaplexMac), each.audio) << number;
    }
}

TEST(NetworkAdapters, ListAgreesWithTheSystemsOwnTool) {
    std::vector<NetworkAdapterInfo> adapters;
    ASSERT_TRUE(EnumerateNetworkAdapters(adapters));
    size_t count = 0;
    std::istringstream links(RunIp("-br link"));
    for (std::string line; std::getline(links, line);) {
        std::istringstream fields(line);
        std::string name, state, mac;
        fields >> name >> state >> mac;
        name = name.substr(0, name.find('@'));
        if (line.find("LOOPBACK") != line.npos || mac.size() != 17) continue;
        ASSERT_LT(count, adapters.size());
        const NetworkAdapterInfo& adapter = adapters[count];
        EXPECT_EQ(adapter.index, static_cast<int>(count++));
        EXPECT_EQ(adapter.friendlyName, name);
        SearchReplace(mac, ":", "-");
        EXPECT_EQ(adapter.macText, ToUpperString(mac));
        EXPECT_TRUE(state == "UNKNOWN" || adapter.isLinked == (state == "UP")) << name;
        const std::string addresses = RunIp("-4 -o addr show dev " + name);
        for (const std::string& ip : adapter.ipv4) EXPECT_NE(addresses.find("inet " + ip + "/"), addresses.npos);
        EXPECT_EQ(adapter.ipv4.empty(), addresses.empty()) << name;
    }
    EXPECT_EQ(count, adapters.size());
}
