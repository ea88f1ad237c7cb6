#include <gtest/gtest.h>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/net/packages/Client.h"
#include "nftcp/server/NfTcpServer.h"
#include "nftcp/server/outbound/NfRevCon.h"
#include "support/WaitUntil.h"

namespace {

class Outbound : public testing::Test {
protected:
    Outbound() {
        tree_.usesVisualisation = false;
        outbound_.Init(tree_, 0);
        tree_.Finalize();
        EXPECT_TRUE(Switch().IsGrayed()) << "no server: the remote port may be closed";
        CNfTcpServerInitStruct settings;
        settings.objectMgr = &tree_;
        settings.basePort = 0;
        settings.blankPasswordAllowed = false;
        EXPECT_TRUE(server.Init(settings));
        outbound_.AttachTcpServer(server);
    }
    ~Outbound() override {
        outbound_.Quit();
        server.Shutdown();
        platform::SetTickOffsetForTest(0);
    }

    CNfParameter& Switch() { return *tree_.FindParameterByName("revcon_enable_0"); }
    void CallTo(const std::string& host) {
        tree_.FindParameterByName("revcon_host_0")->SetText(host);
        Switch().SetRaw(1, NF_FORCE);
    }
    bool Shows(const std::string& start) {
        return WaitUntil([&] { return (Switch().GetTitle().first.Get(0) + "|").starts_with(start); });
    }

private:
    CNfRevCon outbound_;
    CNfBuilder tree_;

protected:
    CNfTcpServer server;
};

TEST_F(Outbound, IsGreyUntilThereIsAPassword) {
    EXPECT_TRUE(Switch().IsGrayed());
    server.SetPassword(0, "abc");
    EXPECT_TRUE(WaitUntil([&] { return !Switch().IsGrayed(); }));
}

TEST_F(Outbound, CallsOnceAndAgainAfterALoss) {
    platform::CSocket gui = SimpleComm::CClient::CreateListener("127.0.0.1", 0, nullptr);
    CallTo("localhost:" + std::to_string(gui.GetLocalAddress().port) + "x");
    ASSERT_TRUE(gui.WaitReadable(20000));
    platform::CSocket call = gui.Accept();
    ASSERT_TRUE(Shows("Connected [00:"));
    EXPECT_FALSE(gui.WaitReadable(0));

    call.Close();
    platform::SetTickOffsetForTest(5000);
    ASSERT_TRUE(gui.WaitReadable(20000));
    gui.Close();
    EXPECT_TRUE(Shows("Waiting ("));

    CallTo("localhost:" + std::to_string(server.GetPort()));  // itself
    EXPECT_TRUE(Shows("Connect|"));
}

TEST(OutboundDelay, GrowsWithTheAttempts) {
    const int kCases[][2] = {{1, 5000}, {10, 5000}, {11, 10000}, {60, 120000}, {61, 240000}, {100000, 240000}};
    for (const auto& [attempts, delayMs] : kCases) EXPECT_EQ(SCReverseConn::GetRetryDelayMs(attempts), delayMs);
}

}  // namespace
