#include <chrono>
#include <ctime>
#include <functional>
#include <memory>
#include <thread>
#include <utility>

#include <gtest/gtest.h>

#include "nfcommonlib/system/machine/CpuLoad.h"
#include "nfcommonlib/system/machine/SystemFacilities.h"
#include "nfcommonlib/system/programs/UacElevation.h"
#include "nfcommonlib/system/programs/WindowStuff.h"
#include "platform/files/File.h"
#include "platform/system/Installation.h"
#include "platform/system/MessageWindow.h"
#include "platform/system/SystemControl.h"
#include "platform/text/Format.h"

using namespace std::chrono_literals;

namespace {

// The clocks of the C++ library, read beside what is tested.
struct Clocks {
    double workS = static_cast<double>(std::clock()) / CLOCKS_PER_SEC;
    double timeS = std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
};

}  // namespace

TEST(SystemFacilities, LoadOfProcessAndCores) {
    CCpuCoreLoads loads;
    // A busy machine may hold this thread up between any two of these lines.
    const Clocks beforeFirst;
    EXPECT_FALSE(loads.Update());
    const Clocks afterFirst;
    while (Clocks().workS - afterFirst.workS < 0.2) {
    }
    const Clocks beforeSecond;
    ASSERT_TRUE(loads.Update());
    const Clocks afterSecond;
    const double least = (beforeSecond.workS - afterFirst.workS) / (afterSecond.timeS - beforeFirst.timeS);
    const double most = (afterSecond.workS - beforeFirst.workS) / (beforeSecond.timeS - afterFirst.timeS);
    const auto cores = static_cast<double>(loads.GetCores().size());
    EXPECT_EQ(loads.GetCores().size(), std::thread::hardware_concurrency());
    EXPECT_GE(loads.GetProcess() * cores, 100 * least - 1);
    EXPECT_LE(loads.GetProcess() * cores, 100 * most + 1);
    EXPECT_GE(loads.GetHighest(), loads.GetLowest());
    double sum = 0;
    for (const float core : loads.GetCores()) sum += core;
    EXPECT_GT(sum, 60 * least);  // the kernel counts in steps of 10 ms
}

TEST(SystemFacilities, NothingSwitchesTheComputerOffUnasked) {
    EXPECT_EQ(ShutdownWindows({.restart = true, .force = true}), 0);
    std::string error;
    EXPECT_FALSE(CUacElevation().RelaunchElevated(error, "-elevated"));
    EXPECT_EQ(error, "Access is denied.\r");

    std::string done;
    platform::SetSystemControl({.shutDown =
                                    [&](const platform::ShutdownRequest& request) {
                                        done = std::string(request.restart ? "restart" : "off") +
                                               (request.force ? " forced" : "");
                                        return true;
                                    },
                                .startElevated =
                                    [&](const std::vector<std::string>& arguments) {
                                        done = arguments.at(2);
                                        return true;
                                    }});
    EXPECT_NE(ShutdownWindows({.force = true}), 0);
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
        if (onMessage) std::exchange(onMessage, nullptr)();
        return message == 6428;
    }
    WindowHandle askBack = 0;
    std::function<void()> onMessage;
    int count = 0;
};

}  // namespace

TEST(SystemFacilities, WindowsOfTwoProgramsTalkToEachOther) {
    const std::string title = "[ Test Client " + std::to_string(platform::TickCount()) + " ]";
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

    // A window that goes as it answers.
    Peer lastPeer;
    auto last = std::make_unique<CWindowStuff>(&lastPeer);
    ASSERT_TRUE(last->Create(title + " last"));
    lastPeer.onMessage = [&] { last.reset(); };
    EXPECT_EQ(platform::SendWindowMessage(last->GetWindow(), {6428, 1, 3}, 5000), 2);

    // A window whose program hangs.
    Peer hanging;
    CWindowStuff window(&hanging);
    std::jthread([&] { ASSERT_TRUE(window.Create(title)); }).join();
    EXPECT_EQ(platform::SendWindowMessage(window.GetWindow(), {6428, 1, 1}, 50), std::nullopt);
}

TEST(SystemFacilities, WindowTakesThePlaceOfOneWhoseProgramHasCrashed) {
    const std::string title = "[ Test Crash " + std::to_string(platform::TickCount()) + " ]";
    const auto handler = [](const platform::WindowMessage&) { return 0; };
    platform::CMessageWindow window;
    ASSERT_TRUE(window.Create(title, handler));
    const platform::WindowHandle handle = window.GetHandle();
    window.Destroy();
    const std::string name = platform::RuntimeFolder() + platform::FormatText("/window-%08x", handle);
    ASSERT_TRUE(platform::WriteWholeFile(name, "") && platform::WriteWholeFile(name + "-of-1", ""));
    EXPECT_EQ(platform::FindWindowByTitle(title), 0U);
    ASSERT_TRUE(window.Create(title, handler));
    EXPECT_EQ(platform::FindWindowByTitle(title), handle);
    EXPECT_FALSE(platform::FileExists(name + "-of-1"));
}
