#include <gmock/gmock.h>

#include "platform/net/OwnNames.h"

namespace {

TEST(OwnNames, ComeFromTheHostsFileAndTheSearchDomains) {
    const std::string hosts =
        "127.0.0.1 localhost\n127.0.1.1\tTX1.radio.example tx1 # tx1.no\n10.0.0.2 tx2 tx1.other\n";
    const std::string resolver = "nameserver 10.0.0.1\nsearch lan studio.example.\n;domain old\n";
    EXPECT_THAT(
        platform::ListOwnNames("Tx1", hosts, resolver),
        testing::Each(testing::AnyOf("tx1", "tx1.local", "tx1.radio.example", "tx1.lan", "tx1.studio.example")));
    EXPECT_THAT(platform::ListOwnNames("Tx1", hosts, resolver),
                testing::IsSupersetOf({"tx1", "tx1.radio.example", "tx1.lan", "tx1.studio.example"}));
}

}  // namespace
