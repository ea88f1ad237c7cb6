#include <future>

#include <gtest/gtest.h>

#include "nfcommonlib/net/async/AsyncDns.h"
#include "support/WaitUntil.h"

namespace {

using Addresses = std::vector<uint32_t>;

constexpr uint32_t kOldAddress = 0x0A000001, kNewAddress = 0x0A000002;

// Where a new connection would go, which has a resolver of its own; 0 is nowhere.
uint32_t FindServer(const std::string& name, CAsyncDns::LookUp nameServer) {
    CAsyncDns resolver(1, std::move(nameServer));
    uint32_t address = 0;
    EXPECT_TRUE(WaitUntil([&] { return resolver.Resolve(name, address) != CAsyncDns::Result::Pending; }));
    return address;
}

TEST(AsyncDns, ANameLeadsWhereItLastLedWhileItsNameServerIsAway) {
    const auto refuses = [](const std::string&) { return Addresses(); };
    ASSERT_EQ(FindServer("never.heard.of", refuses), 0);
    ASSERT_EQ(FindServer("stream.example", [](const std::string&) { return Addresses{kOldAddress}; }), kOldAddress);
    ASSERT_EQ(FindServer("stream.example", refuses), kOldAddress);

    std::promise<Addresses> answer;
    const auto isSlow = [later = answer.get_future().share()](const std::string&) { return later.get(); };
    ASSERT_EQ(FindServer("stream.example", isSlow), kOldAddress);
    answer.set_value({kNewAddress});
    EXPECT_TRUE(WaitUntil([&] { return FindServer("stream.example", refuses) == kNewAddress; }))
        << "an answer that comes late counts for the next connection";
}

}  // namespace
