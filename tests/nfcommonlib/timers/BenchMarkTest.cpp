#include <gtest/gtest.h>

#include "nfcommonlib/net/RawPeer.h"
#include "nfcommonlib/net/TcpConsole.h"
#include "nfcommonlib/timers/BenchMark.h"

TEST(BenchMark, CountsPassesThatTakeFarLongerThanUsual) {
    CBenchMark bench;
    bench.SetUpStages(2, 50);
    int64_t now = 0;
    const auto pass = [&](int lengthUs) {
        bench.Start(now);
        bench.Checkpoint("Filter", now + 100'000);
        bench.Checkpoint("Clip", now + lengthUs * 1000);
        bench.Stop(now + lengthUs * 1000);
        now += 1'000'000'000;
    };
    pass(5000);
    pass(5000);
    EXPECT_EQ(bench.GetSpikeCount(), 0) << "the first passes only warm up";
    for (int i = 0; i < 50; ++i) pass(200);
    EXPECT_EQ(bench.GetSpikeCount(), 0);
    EXPECT_EQ(bench.MakeSpikeReport(), "");
    pass(800);
    EXPECT_EQ(bench.GetSpikeCount(), 1);
    EXPECT_DOUBLE_EQ(bench.GetLoad(), 8.0);
    const std::string report = "Total spike: 200000/212000/800000...*Clip: 112000/700000 ";
    EXPECT_EQ(bench.MakeSpikeReport(), report + "\n");

    bench.OpenReport("Benchmark", 10);
    ASSERT_EQ(GetTcpConsoleList().size(), 1u);
    CRawPeer peer(GetTcpConsoleList()[0].port);
    EXPECT_TRUE(peer.ReceiveUntil("\n" + report + "\r\n").ends_with(report + "\r\n"));
    bench.CloseReport();
    EXPECT_TRUE(GetTcpConsoleList().empty());
}
