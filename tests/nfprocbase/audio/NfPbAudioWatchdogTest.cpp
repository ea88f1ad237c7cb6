#include <vector>

#include <gtest/gtest.h>

#include "nfprocbase/audio/NfPbAudioWatchdog.h"
#include "nfprocbase/audio/TestDevice.h"
#include "nfprocbase/audio/device/RestartDelay.h"

namespace {

// Times at which a device is restarted, when it is looked at every 50 ms.
std::vector<int> RestartTimes(CTestDevice& device, int stopMs, int requestMs, int endMs) {
    // Ticks wrap on the way.
    constexpr platform::TickMs kStart = 0xFFFFFFFF - 700;
    CNfPbAudioWatchdog watchdog;
    watchdog.Watch({&device});
    std::vector<int> times;
    for (int ms = 0; ms <= endMs; ms += 50) {
        if (ms == stopMs) device.isRunning = false;
        if (ms == requestMs) device.RequestRestart();
        const int before = device.restarts;
        watchdog.CheckDevices(kStart + static_cast<platform::TickMs>(ms));
        if (device.restarts > before) times.push_back(ms);
    }
    return times;
}

TEST(AudioWatchdog, GivesDevicesTimeToComeBack) {
    constexpr int kNever = -1;
    struct Case {
        const char* what;
        bool runsAtFirst, isEnabled;
        int stopMs, requestMs;
        std::vector<int> restarts;
        bool isStarted = false;  // just before
        bool isBroken = false;
    };
    for (const Case& c :
         {Case{"runs", true, true, kNever, kNever, {}},
          Case{"never came up", false, true, kNever, kNever, {0, 4050, 8100}},
          Case{"stops", true, true, 500, kNever, {1500, 5550}}, Case{"asks", true, true, kNever, 500, {500}},
          Case{"asks while it is given time", false, true, kNever, 2000, {0, 2000, 6050}},
          Case{"cannot even say that it fails", false, true, kNever, kNever, {0, 4050, 8100}, false, true},
          Case{"its first block is late", false, true, kNever, kNever, {1050, 5100}, true},
          Case{"its first start fails by a fault", false, true, kNever, kNever, {0, 4050, 8100}, true, true},
          Case{"is switched off", false, false, kNever, kNever, {}}}) {
        CTestDevice device;
        device.isBroken = c.isBroken;
        if (c.isStarted) device.StartDevice();
        device.isRunning = c.runsAtFirst;
        device.isEnabled = c.isEnabled;
        EXPECT_EQ(RestartTimes(device, c.stopMs, c.requestMs, 9000), c.restarts) << c.what;
    }
}

TEST(AudioWatchdog, BlamesNoDeviceForAPauseOfTheMachine) {
    CTestDevice device;
    CNfPbAudioWatchdog watchdog;
    watchdog.Watch({&device});
    watchdog.CheckDevices(1000);
    device.isRunning = false;
    for (platform::TickMs now = 9000; now < 9400; now += 50) watchdog.CheckDevices(now);
    EXPECT_EQ(device.restarts, 0);
    for (platform::TickMs now = 9400; now < 9600; now += 50) watchdog.CheckDevices(now);
    EXPECT_EQ(device.restarts, 1) << "it did not come back either";
}

TEST(AudioWatchdog, RestartsWaitLongerAndLonger) {
    std::vector<uint32_t> shortest;
    for (int backOff = 0; backOff <= 60; backOff += 10) shortest.push_back(RestartDelayMs(backOff, 0));
    EXPECT_EQ(shortest, (std::vector<uint32_t>{0, 100, 100, 500, 1000, 1000, 1000}));
    EXPECT_EQ(RestartDelayMs(60, 1999), 1099U);
}

TEST(AudioDevice, TellsItsUpTime) {
    const CStringAbbr text = UpTimeText(90061 + 365 * 86400);
    EXPECT_EQ(text.Variants,
              (std::vector<std::string>{"Up time: 1 years, 1 days, 01:01.01", "Up time: 1y, 1d, 01:01.01",
                                        "Up: 1y, 1d, 01:01.01", "Up: 1y, 1d, 01:01"}));
}

}  // namespace
