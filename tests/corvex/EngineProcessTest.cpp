#include <algorithm>
#include <cstdlib>
#include <vector>

#include "nfaudioout/files/SoundFileReader.h"
#include "nfprocbase/RunningHost.h"

namespace {

class EngineProcess : public CRunningHostTest {
protected:
    platform::CProcess& Run(std::vector<std::string> options = {}) {
        options.insert(options.begin(), "run");
        return Start(CORVEX_PROGRAM, std::move(options));
    }
    static void Stop(platform::CProcess& engine) {
        engine.Terminate(false);
        EXPECT_EQ(engine.Wait(kPatienceMs), 0);
    }
    static int64_t GetPeak(const std::string& file) {
        const auto reader = OpenSoundFile(file);
        if (!reader) return -1;
        int64_t peak = 0;
        std::vector<int32_t> samples(4096 * static_cast<size_t>(reader->GetChannelCount()));
        for (int frames = 1; frames > 0;) {
            frames = reader->Read(samples.data(), 4096);
            const auto count = static_cast<size_t>(frames * reader->GetChannelCount());
            for (size_t i = 0; i < count; ++i) peak = std::max(peak, std::abs(int64_t{samples[i]}));
        }
        return peak;
    }
};

// What a newcomer meets: no setting but perhaps those of an installer, and programme goes through within three seconds.
TEST_F(EngineProcess, FirstStartIsOnTheAir) {
    ASSERT_TRUE(platform::WriteWholeFile(folder_ + "/simulated_audio.ini",
                                         "[Simulated Audio]\nin0=sine 1000 -6\nrecord0=out.wav\nrecord0_channels=0\n"));
    ASSERT_TRUE(platform::WriteWholeFile(folder_ + "/" + name_ + " - CfgOpt.ini", "[Inst 1: settings]\nclose_gui=1\n"));
    const uint32_t start = platform::TickCount();
    platform::CProcess& engine = Run();
    constexpr int64_t kHalf = int64_t{1} << 30;
    ASSERT_TRUE(Await([&] { return GetPeak(folder_ + "/out.wav") > kHalf - kHalf / 100; }));
    EXPECT_LT(platform::TickCount() - start, 3000u);
    Stop(engine);

    const std::string file = folder_ + "/" + name_ + " - CfgOpt.ini";
    std::string options = platform::ReadWholeFile(file).value_or("");
    const std::string simulated = "asio_device=Simulated Audio";
    const size_t at = options.find(simulated);
    ASSERT_NE(at, std::string::npos) << options;
    options.replace(at, simulated.size(), "asio_device=Disabled");
    ASSERT_TRUE(platform::WriteWholeFile(file, options));
    platform::CProcess& next = Run();
    ASSERT_TRUE(AwaitStart(2));
    Stop(next);
    EXPECT_NE(platform::ReadWholeFile(file).value_or("").find("asio_device=Disabled"), std::string::npos);
}

TEST_F(EngineProcess, OneEngineForEachPlace) {
    // This one looks at the lock, sees that it is free, and finds it taken when it comes back.
    platform::CProcess& late = Run({"wait=1000"});
    platform::SleepMs(300);
    platform::CProcess& engine = Run();
    ASSERT_TRUE(AwaitStart());

    platform::CProcess& second = Run();
    EXPECT_EQ(second.Wait(kPatienceMs), 1);
    std::string output;
    EXPECT_TRUE(second.ReadOutput(output, kPatienceMs));
    EXPECT_EQ(output, "Corvex is already running.\n");

    EXPECT_EQ(late.Wait(kPatienceMs), 7);
    EXPECT_TRUE(Await([&] { return Count(GetLog(), "Unable to acquire UNM, giving up after 10 tries") == 1; }));
    EXPECT_EQ(Count(GetLog(), "UNM acquisition failed (try "), 10);
    EXPECT_EQ(Count(GetLog(), "RECOVERY"), 0);
    EXPECT_TRUE(engine.IsRunning());
    Stop(engine);
}

// Without systemd the program looks after itself.
TEST_F(EngineProcess, ServiceComesBackAfterACrash) {
    platform::CProcess& supervisor = Start(CORVEX_PROGRAM, {"servicerun"});
    ASSERT_TRUE(AwaitStart());
    for (const platform::ProcessInfo& process : platform::ListProcesses()) {
        if (process.parentId != supervisor.GetId()) continue;
        platform::CProcess killer;
        ASSERT_TRUE(killer.Start({.arguments = {platform::FindProgram("kill"), "-9", std::to_string(process.id)}}));
        EXPECT_EQ(killer.Wait(kPatienceMs), 0);
    }
    ASSERT_TRUE(AwaitStart(2));
    Stop(supervisor);
    EXPECT_EQ(Count(GetLog(), "NfProcBase shutdown completed."), 1);
}

TEST_F(EngineProcess, IdentifyWritesNothingElse) {
    platform::CProcess& engine = Start(CORVEX_PROGRAM, {"identify=" + folder_ + "/identity.txt"});
    EXPECT_EQ(engine.Wait(kPatienceMs), 0);
    EXPECT_EQ(ReadFile("identity.txt"), "Corvex x64");
    EXPECT_FALSE(platform::FolderExists(folder_ + "/log"));
}

}  // namespace
