#include <atomic>
#include <cstdlib>
#include <thread>
#include <utility>
#include <vector>

#include <fcntl.h>
#include <gmock/gmock.h>
#include <poll.h>
#include <systemd/sd-bus.h>
#include <unistd.h>

#include "platform/system/Process.h"
#include "platform/system/SleepWatch.h"
#include "platform/threads/Clock.h"
#include "platform/threads/Event.h"
#include "support/TempFolder.h"
#include "support/WaitUntil.h"

using namespace platform;

namespace {

constexpr uint32_t kPatienceMs = 20000;
constexpr char kPath[] = "/org/freedesktop/login1", kInterface[] = "org.freedesktop.login1.Manager";

// A program on the bus that may announce what it likes.
class CAnnouncer {
public:
    explicit CAnnouncer(const char* name) {
        EXPECT_GE(sd_bus_open_system(&bus_), 0);
        EXPECT_GE(sd_bus_request_name(bus_, name, 0), 0);
    }
    ~CAnnouncer() { sd_bus_flush_close_unref(bus_); }
    void Announce(bool isGoingToSleep, const char* receiver = nullptr) {
        sd_bus_message* signal = nullptr;
        EXPECT_GE(sd_bus_message_new_signal(bus_, &signal, kPath, kInterface, "PrepareForSleep"), 0);
        EXPECT_GE(sd_bus_message_append(signal, "b", isGoingToSleep), 0);
        EXPECT_GE(sd_bus_send_to(bus_, signal, receiver, nullptr), 0);
        sd_bus_message_unref(signal);
        EXPECT_GE(sd_bus_flush(bus_), 0);
    }

protected:
    sd_bus* bus_ = nullptr;
};

// Plays systemd-logind. Whoever holds sleep up gets one end of a pipe, and has let go when the other end says so.
class CLoginManager : private CAnnouncer {
public:
    CLoginManager() : CAnnouncer("org.freedesktop.login1") {
        static const sd_bus_vtable operations[] = {
            SD_BUS_VTABLE_START(0), SD_BUS_METHOD("Inhibit", "ssss", "h", OnInhibit, SD_BUS_VTABLE_UNPRIVILEGED),
            SD_BUS_VTABLE_END};
        EXPECT_GE(sd_bus_add_object_vtable(bus_, nullptr, kPath, kInterface, operations, this), 0);
        thread_ = std::jthread([this](const std::stop_token& stop) {
            while (!stop.stop_requested()) {
                if (const int news = news_.exchange(kNone); news != kNone) Announce(news == kSleep);
                if (sd_bus_process(bus_, nullptr) == 0) SleepMs(1);
            }
        });
    }
    ~CLoginManager() {
        thread_ = {};
        close(pipe_);
    }
    void Tell(bool isGoingToSleep) { news_ = isGoingToSleep ? kSleep : kWake; }
    bool IsHeldUp() const {
        pollfd end = {pipe_, POLLIN, 0};
        return pipe_ >= 0 && poll(&end, 1, 0) == 0;
    }

private:
    enum : int { kNone, kSleep, kWake };

    static int OnInhibit(sd_bus_message* message, void* self, sd_bus_error*) {
        int ends[2];
        EXPECT_EQ(pipe2(ends, O_CLOEXEC), 0);
        close(static_cast<CLoginManager*>(self)->pipe_.exchange(ends[0]));
        const int result = sd_bus_reply_method_return(message, "h", ends[1]);
        close(ends[1]);
        return result;
    }

    std::atomic<int> pipe_{-1}, news_{kNone};
    std::jthread thread_;
};

using SleepWatch = CTempFolderTest;

}  // namespace

TEST_F(SleepWatch, HoldsSleepUpUntilItIsReadyAndHearsNobodyElse) {
    const std::string address = "unix:path=" + folder_ + "/bus";
    CProcess daemon;
    ASSERT_TRUE(daemon.Start({.arguments = {"dbus-daemon", "--session", "--nofork", "--address=" + address}}));
    setenv("DBUS_SYSTEM_BUS_ADDRESS", address.c_str(), 1);
    ASSERT_TRUE(WaitUntil([] {
        sd_bus* bus = nullptr;
        const bool listens = sd_bus_open_system(&bus) >= 0;
        sd_bus_close_unref(bus);
        return listens;
    }));
    {
        CLoginManager logind;
        std::vector<std::pair<bool, bool>> heard;  // whether it goes to sleep, and is held up meanwhile
        CEvent wake;
        CSleepWatch watch([&](bool isGoingToSleep) { heard.emplace_back(isGoingToSleep, logind.IsHeldUp()); });
        const auto await = [&](size_t count) {
            while (watch.Serve() && heard.size() < count) ASSERT_TRUE(wake.Wait(kPatienceMs));
        };
        ASSERT_TRUE(watch.Connect(wake));
        CAnnouncer stranger("org.example.Stranger");
        for (int client = 0; client < 10; ++client) stranger.Announce(false, (":1." + std::to_string(client)).c_str());
        logind.Tell(true);
        await(1);
        EXPECT_TRUE(WaitUntil([&] { return !logind.IsHeldUp(); }));
        logind.Tell(false);
        await(2);
        EXPECT_TRUE(logind.IsHeldUp());
        EXPECT_THAT(heard, testing::ElementsAre(std::pair(true, true), std::pair(false, false)));

        daemon.Terminate(true);
        while (watch.Serve()) ASSERT_TRUE(wake.Wait(kPatienceMs));
        EXPECT_FALSE(watch.Connect(wake));
    }
    unsetenv("DBUS_SYSTEM_BUS_ADDRESS");
}
