#include <string>
#include <thread>

#include "nfprocbase/DemoHost.h"
#include "nfprocbase/life/NfPbPower.h"
#include "nfprocbase/logs/NfPbLogs.h"
#include "nfprocbase/service/ServiceMgr.h"
#include "platform/threads/Clock.h"
#include "support/TempFolder.h"

namespace {

class CIdleService final : public CServiceMgr {
    int EntryPoint() override { return 0; }
    void ServiceQuit() override {}
};

class Power : public CTempFolderTest {
protected:
    CDemoHost host_{folder_};
    CIdleService service_;
    CNfPbLogs logs_{host_.process};
    std::string devices_;  // what they were told
    std::function<void()> duringWake_;
    CNfPbPower power_{host_.process,
                      service_,
                      logs_,
                      {.onSleep = [this] { devices_ += "stop "; },
                       .onWake =
                           [this] {
                               if (duringWake_) duringWake_();
                               devices_ += "start ";
                           },
                       .onPowerOff = [](bool) {}}};
};

TEST_F(Power, AComputerThatWakesLeavesAnEngineAsleepThatSomebodySentToSleep) {
    constexpr int kSuspend = 5, kResume = 8;
    power_.OnPowerEvent(kSuspend);
    power_.OnPowerEvent(kResume);
    EXPECT_FALSE(power_.IsAsleep());
    EXPECT_EQ(devices_, "stop start ");

    power_.PowerSleep();
    power_.OnPowerEvent(kSuspend);
    power_.OnPowerEvent(kResume);
    EXPECT_TRUE(power_.IsAsleep());
    EXPECT_EQ(devices_, "stop start stop ");
    power_.PowerWake();
    power_.PowerWake();
    EXPECT_FALSE(power_.IsAsleep());
    EXPECT_EQ(devices_, "stop start stop start ");
}

TEST_F(Power, AWishToSleepIsHeardWhileTheDevicesStart) {
    std::thread other;
    duringWake_ = [&] {
        other = std::thread([&] { power_.PowerSleep(); });
        platform::SleepMs(50);  // the wish comes now; on a machine too busy for that, the test still passes
    };
    power_.PowerSleep();
    power_.PowerWake();
    other.join();
    EXPECT_TRUE(power_.IsAsleep());
    EXPECT_EQ(devices_, "stop start stop ");
}

}  // namespace
