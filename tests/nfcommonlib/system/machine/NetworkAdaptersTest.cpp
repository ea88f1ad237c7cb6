#include <sstream>

#include <gtest/gtest.h>

#include "nfcommonlib/idle/system/ProcessOutput.h"
#include "nfcommonlib/system/machine/NetworkAdapters.h"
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
        {all, {}, 3, 4},
        {all, {.primaryMac = " 00:00:00:00:00:0c "}, 2, 3},
        {all, {.primaryMac = "00-00-00-00-00-0F"}, 3, 4},
        {all, {.preferWireless = true, .preferUsb = true}, 1, 3},
        {all, {.preferUsb = true}, 4, 3},
        {all, {.sonaplexMac = "00:00:00:00:00:0d"}, 4, 3},
        {all, {.sonaplexMac = "00-00-00-00-00-0F"}, 3, 4},
        {all, {.sonaplexMac = "00-00-00-00-00-0A"}, 3, 0},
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

// Each adapter by its name; "+" has a link, "*" also an address.
TEST(NetworkAdapters, TheAdapterThatIsInUseStandsFirst) {
    struct Adapter {
        const char* name;
        const char* description = "Ethernet Adapter";
        std::vector<std::string> lower = {};
    };
    constexpr char kBridge[] = "Virtual Bridge Adapter", kVlan[] = "Virtual Vlan Adapter";
    struct Case {
        const char* what;
        std::vector<Adapter> adapters;
        std::string primary, audio;
    };
    const Case cases[] = {
        {"cable in the second port", {{"eth0"}, {"eth1*"}}, "eth1*", "eth0"},
        {"no address yet", {{"eth0"}, {"eth1+"}}, "eth1+", "eth0"},
        {"containers", {{"docker0*", kBridge}, {"eth0*"}, {"veth1+", "Virtual Ethernet Adapter"}}, "eth0*", ""},
        {"containers in a container", {{"docker0*", kBridge}, {"eth0*", "Virtual Ethernet Adapter"}}, "eth0*", ""},
        {"virtual machines on the only card", {{"br0*", kBridge, {"eth0", "tap1"}}, {"eth0+"}}, "br0*", ""},
        {"two ports as one",
         {{"bond0+", "Virtual Bond Adapter", {"eth0", "eth1"}}, {"br0*", kBridge, {"bond0"}}, {"eth0+"}, {"eth1+"}},
         "br0*",
         ""},
        {"a VLAN beside the card's own network",
         {{"eth0*"}, {"eth0.7*", kVlan, {"eth0"}}, {"eth1+"}},
         "eth0*",
         "eth1+"},
        {"a VLAN alone", {{"eth0+"}, {"eth0.7*", kVlan, {"eth0"}}}, "eth0.7*", ""},
    };
    for (const Case& each : cases) {
        std::vector<NetworkAdapterInfo> adapters;
        for (const Adapter& from : each.adapters) {
            NetworkAdapterInfo& adapter = adapters.emplace_back();
            const std::string name = from.name;
            adapter.friendlyName = name;
            adapter.adapterName = name.substr(0, name.find_first_of("+*"));
            adapter.macText = name;
            adapter.description = from.description;
            adapter.lower = from.lower;
            adapter.isLinked = adapter.adapterName != name;
            if (name.ends_with('*')) adapter.ipv4 = {"10.0.0.1"};
            ClassifyAdapter(adapter);
        }
        CoverCards(adapters);
        const auto nameOf = [&](int chosen) {
            return chosen < 0 ? "" : adapters[static_cast<size_t>(chosen)].friendlyName;
        };
        const std::string primary = nameOf(ChoosePrimaryAdapter(adapters, {}));
        EXPECT_EQ(primary, each.primary) << each.what;
        EXPECT_EQ(nameOf(ChooseAoipAdapter(adapters, primary, "")), each.audio) << each.what;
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
