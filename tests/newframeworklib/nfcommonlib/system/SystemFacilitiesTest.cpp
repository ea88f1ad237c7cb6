#include <chrono>
#include <ctime>
#include <thread>
#include <utility>

#include <gtest/gtest.h>

#include "nfcommonlib/system/CpuLoad.h"
#include "nfcommonlib/system/SystemFacilities.h"
#include "nfcommonlib/system/UacElevation.h"
#include "nfcommonlib/system/WindowStuff.h"
#include "platform/SystemControl.h"

using namespace std::chrono_literals;

// Measured beside it with the clocks of the C++ library.
TEST(SystemFacilities, LoadOfProcessAndCores) {
    CCpuCoreLoads loads;
    EXPECT_FALSE(loads.Update());
    const auto start = std::chrono::steady_clock::now();
    const std::clock_t startWork = std::clock();
    while (std::clock() - startWork < CLOCKS_PER_SEC / 5) {
    }
    ASSERT_TRUE(loads.Update());
    const double workS = static_cast<double>(std::clock() - startWork) / CLOCKS_PER_SEC;
    const double elapsedS = std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
    const auto cores = static_cast<double>(loads.GetCores().size());
    EXPECT_EQ(loads.GetCores().size(), std::thread::hardware_concurrency());
    EXPECT_NEAR(loads.GetProcess() * cores, 100 * workS / elapsedS, 5);
    EXPECT_GE(loads.GetHighest(), loads.GetLowest());
    double sum = 0;
    for (const float core : loads.GetCores()) sum += core;
    EXPECT_GT(sum, 60 * workS / elapsedS);  // the kernel counts in steps of 10 ms
}

TEST(SystemFacilities, NothingSwitchesTheComputerOffUnasked) {
    EXPECT_EQ(ShutdownWindows(true, true), 0);
    std::string error;
    EXPECT_FALSE(CUacElevation().RelaunchElevated(error, "-elevated"));
    EXPECT_EQ(error, "Access is denied.\r");

    std::string done;
    platform::SetSystemControl({.shutDown =
                                    [&](bool restart, bool force) {
                                        done = std::string(restart ? "restart" : "off") + (force ? " forced" : "");
                                        return true;
                                    },
                                .startElevated =
                                    [&](const std::vector<std::string>& arguments) {
                                        done = arguments.at(2);
                                        return true;
                                    }});
    EXPECT_NE(ShutdownWindows(false, true), 0);
    EXPECT_EQ(done, "off forced");
    EXPECT_TRUE(CUacElevation().RelaunchElevated(error, "-elevated \"-pause x\""));
    EXPECT_EQ(done, "-pause x");
    platform::SetSystemControl({});
}

namespace {

// Answers as the watchdog's clients do, and can ask back before it answers.
struct Peer : CWindowStuff_Parent {
    bool HandleWindowMessage(WindowHandle, uint32_t message, int32_t wParam, int32_t lParam, int32_t& result) override {
        if (message == CWindowStuff::kCreatedMessage) return false;
        if (askBack != 0) platform::SendWindowMessage(std::exchange(askBack, 0), {1, 1, 1}, 5000);
        result = wParam ^ lParam;
        ++count;
        return message == 6428;
    }
    WindowHandle askBack = 0;
    int count = 0;
};

}  // namespace

TEST(SystemFacilities, WindowsOfTwoProgramsTalkToEachOther) {
    const std::string title = "[ Test Client " + std::to_string(GetMillisecondTicks()) + " ]";
    std::jthread client([&](const std::stop_token& stop) {
        Peer peer;
        CWindowStuff window(&peer);
        EXPECT_TRUE(window.Create(title));
        EXPECT_FALSE(window.Create(title));
        while (!stop.stop_requested()) {
            peer.askBack = platform::FindWindowByTitle(title + " server");
            platform::ServeWindowMessages(20);
        }
    });
    Peer serverPeer;
    CWindowStuff server(&serverPeer);
    ASSERT_TRUE(server.Create(title + " server"));
    WindowHandle found = 0;
    for (int i = 0; i < 500 && found == 0; ++i, std::this_thread::sleep_for(10ms)) {
        found = platform::FindWindowByTitle(title);
    }
    for (const int32_t number : {5, -5}) {
        EXPECT_EQ(platform::SendWindowMessage(found, {6428, number, 77}, 5000), number ^ 77);
    }
    EXPECT_GT(serverPeer.count, 0);
    EXPECT_EQ(platform::SendWindowMessage(found, {6429, 73, -73}, 5000), 0);
    client.request_stop();
    client.join();
    EXPECT_FALSE(platform::IsWindow(found));
    EXPECT_EQ(platform::SendWindowMessage(found, {6428, 1, 1}, 5000), std::nullopt);

    // A window whose program hangs.
    Peer hanging;
    CWindowStuff window(&hanging);
    std::jthread([&] { ASSERT_TRUE(window.Create(title)); }).join();
    EXPECT_EQ(platform::SendWindowMessage(window.GetWindow(), {6428, 1, 1}, 50), std::nullopt);
}
