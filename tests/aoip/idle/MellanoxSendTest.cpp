#include "aoip/StreamBench.h"
#include "aoip/idle/MellanoxSend.h"
#include "aoip/wire/Sdp.h"

namespace aoip {

TEST_F(Streams, TheRivermaxSenderWaitsForItsAdapterAndForPtpAndSendsWholeChunks) {
    CSoftwareRivermax adapter;
    CMellanoxSend fast(adapter, [&] { return WriteSdp({.name = "x", .media = {{Group(3), kLoopback, 96}}}, 1); });
    std::string error;
    fast.Setup({});
    fast.SetPacketSize(48);
    fast.SetDestination({Group(3), {}});
    ASSERT_TRUE(fast.OpenSockets(kLoopback, error));
    CSxMulticastSocket listener;
    ASSERT_FALSE(listener.Open({Group(3), kLoopback}));
    auto count = [&, time = 0U](int ms) mutable {
        fast.Maintenance();
        for (int i = 0; i < ms; ++i) fast.OnClockTick({time += 48});
        int packets = 0;
        while (listener.Receive()) ++packets;
        return packets;
    };
    adapter.isPtpLocked = true;
    EXPECT_EQ(count(25), 0);
    Pass(30000);
    EXPECT_EQ(count(25), 20);
    adapter.isPtpLocked = false;
    EXPECT_EQ(count(25), 0);
    EXPECT_TRUE(fast.GetStatus().isAwaitingSync);
}

}  // namespace aoip
