#include <gtest/gtest.h>

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/net/IpWhitelist.h"
#include "nfcommonlib/net/MaskLogins.h"

namespace {

TEST(AddressTexts, ReadsAddressesAndMasks) {
    struct Case {
        const char* text;
        uint32_t address;
        uint32_t mask;
    };
    constexpr Case kCases[] = {
        {"192.168.1.77", 0xC0A8014D, 0xFFFFFFFF},
        {" 255.255.255.255 ", 0xFFFFFFFF, 0xFFFFFFFF},
        {"192.168.1.*", 0xC0A80100, 0xFFFFFF00},
        {"10.*.*.*", 0x0A000000, 0xFF000000},
        {"192.168.1.0/255.255.255.0", 0xC0A80100, 0xFFFFFF00},
        {"300.1.1.1", 0, 0},
        {"1.2.3", 0, 0},
        {"1.2.3.-4", 0, 0},
        {"1.2.3.4.5", 0, 0},
        {"1.2.3.4x", 0, 0},
        {"", 0, 0},
    };
    for (const Case& c : kCases) {
        EXPECT_EQ(ParseIpMaskText(c.text), (IpAddressAndMask{c.address, c.mask})) << c.text;
    }
    int port = 0;
    EXPECT_EQ(ParseIpAddressPort("192.168.100.100:8080", port), 0xC0A86464);
    EXPECT_EQ(port, 8080);
    EXPECT_EQ(FormatIpAddress(0xC0A8014D), "192.168.1.77");
}

TEST(AddressTexts, MasksUserNamesAndPasswords) {
    const std::pair<const char*, const char*> cases[] = {
        {"https://me:s@c/r@t@host/a", "https://***@host/a"},
        {"http://host:8000/mp3", "http://host:8000/mp3"},
        {"me:secret@host/a", "***@host/a"},
        {"http://me:sec ret@a/ b:1 https://you:s@c/x http://d/", "http://***@a/ b:1 https://***@c/x http://d/"},
        {"", ""}};
    for (const auto& [text, masked] : cases) EXPECT_EQ(MaskLogins(text), masked);
}

TEST(AddressTexts, ReadsMacAddresses) {
    constexpr MacAddress kAddress = {0x00, 0x1A, 0x2B, 0x3C, 0x4D, 0x5E};
    MacAddress address;
    EXPECT_TRUE(ParseMacAddress("00-1A:2b-3C-4d-5E", address));
    EXPECT_EQ(address, kAddress);
    for (const char* const text :
         {"00-1A-2B-3C-4D-5", "00-1A-2B-3C-4D-5E0", "00-1A-2B-3C-4D-5G", "001A-2B-3C-4D-5E0"}) {
        EXPECT_FALSE(ParseMacAddress(text, address)) << text;
        EXPECT_EQ(address, MacAddress{});
    }
}

TEST(IpWhitelist, AllowsWhatIsListed) {
    constexpr uint32_t kLocalhost = 0x7F000001;
    const uint32_t guest = ParseIpAddressMask("192.168.1.77");
    CIpWhitelist list;
    EXPECT_TRUE(list.IsAllowed(kLocalhost));
    EXPECT_FALSE(list.IsAllowed(kLocalhost + 1));
    list.SetAllowWhenEmpty(true);
    list.SetEntries({IpWhitelistEntryFromText("300.1.1.1"), IpWhitelistEntryFromText("")});
    EXPECT_TRUE(list.IsAllowed(guest));
    list.SetEntries({IpWhitelistEntryFromText("192.168.1.*"), IpWhitelistEntryFromText("")});
    EXPECT_TRUE(list.IsAllowed(guest));
    EXPECT_FALSE(list.IsAllowed(ParseIpAddressMask("192.168.2.5")));
    EXPECT_FALSE(list.IsAllowed(ParseIpAddressMask("fe80::1")));
    EXPECT_TRUE(list.IsAllowed(kLocalhost));
    CIpWhitelist copy;
    copy.Assign(list);
    EXPECT_TRUE(copy.IsAllowed(guest));
}

}  // namespace
