#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/net/IpWhitelist.h"
#include "nfprocbase/UpkeepBench.h"
#include "nfprocbase/network/NfPbNetConfig.h"
#include "nfprocbase/network/NfUDP.h"

namespace {

using namespace std::string_literals;
using NetConfig = CUpkeepTest;

TEST_F(NetConfig, OnlyUsableAddressesReachTheSystem) {
    std::string applied;
    platform::SetSystemControl({.applyNetwork = [&](const platform::NetworkSettings& to) {
        applied = to.adapter + (to.isDhcp ? " dhcp " : " ") + to.address + " " + to.netmask + " " + to.gateway;
        return true;
    }});
    platform::AdapterState state{0x0A000005, 0xFFFFFF00, 0x0A000001, false, true, 1000};
    CNfPbNetConfig network(
        "net_main", [] { return "eth0"; }, [&](const std::string&) { return state; });
    network.Init(tree);
    tree.Finalize();
    EXPECT_EQ(TitleOf("net_main_link"), "Link: 1000 Mbit/s");
    const std::string saved = network.GetConfigText();

    const struct {
        const char *address, *netmask, *gateway;
        bool isUsable = false;
    } cases[] = {{"192.168.1.7", "255.255.255.0", "", true}, {"10.0.0.255", "255.0.0.0", "10.0.0.1", true},
                 {"192.168.1.0", "255.255.255.0", ""},       {"192.168.1.255", "255.255.255.0", ""},
                 {"192.168.1.7", "255.0.255.0", ""},         {"192.168.1.7", "", ""},
                 {"192.168.*.7", "255.255.255.0", ""},       {"1.2.3.4; reboot", "255.255.255.0", ""},
                 {"192.168.1.7", "255.255.255.0", "router"}};
    for (const auto& [address, netmask, gateway, isUsable] : cases) {
        applied.clear();
        Get("net_main_address").SetText(address);
        Get("net_main_netmask").SetText(netmask);
        Get("net_main_gateway").SetText(gateway);
        network.Refresh();  // leaves what is being typed alone
        Get("net_main_apply").TriggerCommand(nullptr);
        EXPECT_EQ(applied, isUsable ? std::string("eth0 ") + address + " " + netmask + " " + gateway : "");
    }
    EXPECT_EQ(TitleOf("net_main_link"), "Invalid address");
    Get("net_main_dhcp").SetRaw(1);
    Get("net_main_apply").TriggerCommand(nullptr);
    EXPECT_EQ(applied, "eth0 dhcp   ");
    network.ApplyConfigText(saved + "net_sx static 10.1.0.5 255.0.0.0\n");
    EXPECT_EQ(applied, "eth0 10.0.0.5 255.255.255.0 10.0.0.1");

    uint32_t heard = 0;
    network.onAddressChanged = [&](uint32_t address) { heard = address; };
    state.address = 0x0A000009;
    network.Refresh();
    EXPECT_EQ(heard, state.address);
    EXPECT_EQ(Get("net_main_address").GetValueText(), "10.0.0.9");
    EXPECT_EQ(platform::ReadAdapterState("lo").netmask, 0xFF000000);
    tree.Destroy();
}

class UdpPort : public CUpkeepTest {
protected:
    UdpPort() {
        constexpr NfRow kRows[] = {
            {.key = "gain", .value = 10},
            {.key = "mute", .control = nftoggle},
            {.key = "pilot", .title = "Pilot: %.1f %%", .type = nffloat, .max = 120, .scale = 10, .value = 90},
            {.key = "text", .control = nfedit, .type = nfstring, .maxText = 5},
            {.key = "hidden", .set = NfFlag::WebHidden},
            {.key = "factory"},
            {.key = "alarm", .control = nfalarm, .max = 1},
            {.key = "code", .control = nfedit, .type = nfstring, .text = "1234"},
            {.key = "clock"},
            {.key = "password", .control = nfedit, .type = nfstring, .editStyle = kNfEditPassword}};
        CNfTableDeclarer(tree, nullptr).Declare(kRows);
        tree.FindParameterInCurrentCore("factory")->accessBits = 1;
        tree.FindParameterInCurrentCore("code")->isValidText = [](std::string_view text) { return text.size() == 4; };
        tree.FindParameterInCurrentCore("clock")->userMask = 0;
        tree.FindParameterInCurrentCore("password")->userMask = 1;  // its level may change it
        EXPECT_TRUE(udp.Init(tree, 0));
        tree.Finalize();
    }
    ~UdpPort() override { GetIpWhitelist().SetEntries({}); }

    void Send(uint32_t from, uint32_t to, const std::string& text) {
        platform::CSocket socket;
        ASSERT_TRUE(socket.Open(platform::CSocket::Kind::Udp) && socket.Bind({from, 0}));
        socket.SendTo({reinterpret_cast<const uint8_t*>(text.data()), text.size()},
                      {to, static_cast<uint16_t>(udp.GetPort())});
    }

    CNfUDP udp;
};

TEST_F(UdpPort, LinesSetAndStep) {
    const char* const cases[][3] = {{"/i0/c0/gain=20", "gain", "20"},
                                    {"gain+=5", "gain", "25"},
                                    {"gain-=30", "gain", "0"},
                                    {"gain<=40", "gain", "40"},
                                    {"gain<=30", "gain", "40"},
                                    {"gain>=35", "gain", "35"},
                                    {"gain+=99999999999", "gain", "100"},
                                    {"mute+=1", "mute", "1"},
                                    {"mute+=1", "mute", "0"},
                                    {"mute-=1", "mute", "0"},
                                    {"pilot>=85", "pilot", "8.5"},
                                    {"pilot<=8.9 %", "pilot", "8.5"},
                                    {"pilot<=90", "pilot", "9.0"},
                                    {"pilot>=nine", "pilot", "9.0"},
                                    {"pilot-=1 %", "pilot", "9.0"},
                                    {"pilot-=1", "pilot", "8.9"},
                                    {"text=a=b-cdef", "text", "a=b-c"},
                                    {"text+=1", "text", "a=b-c"},
                                    {"text=7\" EP", "text", "7\" EP"},
                                    {"text=K\u00F6ln", "text", "K\xF6ln"},
                                    {"text=\" a \"", "text", " a "},
                                    {"\"/i0/c0/gain=60\"", "gain", "60"},
                                    {"\"text=\" b \"\"", "text", " b "},
                                    {"gain=loud", "gain", "60"},
                                    {"alarm=1", "alarm", "0"},
                                    {"code=XYZ", "code", "1234"},
                                    {"clock=1", "clock", "1"},
                                    {"password=new", "password", "new"},
                                    {"hidden=1", "hidden", "0"},
                                    {"factory=1", "factory", "0"}};
    for (const auto& [line, key, value] : cases) {
        udp.ApplyLine(line, NfCaller::Proven);
        EXPECT_EQ(Get(key).GetValueText(), value) << line;
    }
}

TEST_F(UdpPort, HearsOtherMachinesOnlyFromTheWhitelist) {
    constexpr uint32_t kHere = 0x7F000001, kListed = 0x7F000002, kStranger = 0x7F000003;
    udp.Start();
    Send(kListed, kHere, "mute=1");
    Send(kHere, kHere, "gain=1\r\ntext=7\"\r\ngain+=2\ngain+=4\0\ngain=9"s);
    ASSERT_TRUE(WaitUntil([&] { return Get("gain").GetValue() == 7; }));
    EXPECT_EQ(Get("text").GetValueText(), "7\"");

    GetIpWhitelist().SetEntries({{kListed, ~0U}});
    EXPECT_TRUE(WaitUntil([&] {
        Send(kStranger, kListed, "mute=1");
        Send(kListed, kListed, "clock=1\npassword=new\npassword+=1\ngain=50");
        return Get("gain").GetValue() == 50;
    }));
    EXPECT_EQ(Get("mute").GetValue(), 0);
    // Anybody can write a listed address on a datagram.
    EXPECT_EQ(Get("clock").GetValue(), 0);
    EXPECT_EQ(Get("password").GetValueText(), "");
}

}  // namespace
