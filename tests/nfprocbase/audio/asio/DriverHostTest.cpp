#include <atomic>
#include <functional>
#include <random>
#include <thread>
#include <vector>

#include <gtest/gtest.h>

#include "nfaudioout/files/readers/SoundFileReader.h"
#include "nfaudioout/files/writers/WavRecorder.h"
#include "nfcommonlib/audio/rates/MeasureSampleRate.h"
#include "nfprocbase/audio/asio/NfPbAudioASIOEngine.h"
#include "platform/sound/SimulatedSound.h"
#include "platform/threads/Event.h"
#include "support/TempFolder.h"

namespace {

constexpr uint32_t kPatienceMs = 20000;

// A device block that counts what it is told and lets the test process the audio.
class CTestDevice : public CNfPbAudioASIO_EngineCallback {
public:
    using Process = std::function<void(int block, int32_t* const* channels, int frames)>;

    CTestDevice() {
        engine.SetDriverName(platform::kSimulatedSoundName);
        engine.SetHostInfo(&channels);
        engine.Set24BitScale(true);
    }
    void Connect(bool isInput, int deviceChannel) {
        channels.AddChannel(isInput, "Channel", "Ch");
        channels.GetChannel(channels.GetNumChannels() - 1)->asioChannel = deviceChannel;
    }
    void ProcessBlock(int32_t* const* rows, int frames) override {
        if (process) process(blocks, rows, frames);
        ++blocks;
        if (blocks == awaitedBlocks) awaited.Set();
    }
    bool RunBlocks(int count) {
        awaitedBlocks = count;
        return engine.InitASIO() && awaited.Wait(kPatienceMs);
    }
    void OnResetRequest() override { reinit.Set(); }
    void OnResetNotice() override { ++resets; }
    void OnDryRunBegin(int samples) override { dryRunSamples = samples; }
    void OnDryRunEnd() override { dryRunBlocks = blocks; }

    CMultiASIO_V2_host channels;
    CNfPbAudioASIO_Engine engine{*this};
    Process process;
    std::atomic<int> blocks{0};
    std::atomic<int> awaitedBlocks{0};
    platform::CEvent awaited, reinit;
    int resets = 0, dryRunSamples = 0, dryRunBlocks = 0;
};

class DriverHost : public CTempFolderTest {
protected:
    void WriteSettings(const std::string& lines) {
        ASSERT_TRUE(platform::WriteWholeFile("simulated_audio.ini", "[Simulated Audio]\nfree_run=1\n" + lines));
    }
};

TEST_F(DriverHost, ImpulseReturnsOneBlockAfterTheDriversOwnDelay) {
    WriteSettings("rate=48000\nbuffer=64\ninputs=1\noutputs=2\nin0=output 1\n");
    CTestDevice device;
    device.Connect(true, 0);
    device.Connect(false, 1);
    constexpr int kSentAt = 20 * 64 + 5;
    std::vector<int> heardAt;
    device.process = [&](int block, int32_t* const* channels, int frames) {
        for (int i = 0; i < frames; ++i) {
            if (channels[0][i] != 0) heardAt.push_back(block * frames + i);
            channels[1][i] = block * frames + i == kSentAt ? 1000 : 0;
        }
    };
    ASSERT_TRUE(device.RunBlocks(40));
    const int ownDelay = device.engine.GetInputLatency() + device.engine.GetOutputLatency();
    device.engine.UninitASIO();
    EXPECT_GT(ownDelay, 0);
    EXPECT_EQ(heardAt, std::vector<int>{kSentAt + ownDelay + 64});
}

struct Transport {
    const char* type;
    bool is24Bit;
    int bits;  // that pass
};

class Passthrough : public DriverHost, public testing::WithParamInterface<Transport> {};

// File to inputs, channel buffers, outputs and file again.
TEST_P(Passthrough, KeepsNoiseBitForBit) {
    constexpr int kFrames = 48000, kBlock = 480;
    std::minstd_rand random(7);
    std::vector<int32_t> noise[2];
    for (auto& row : noise) {
        for (int i = 0; i < kFrames; ++i) {
            const uint32_t unused = (1u << (32 - GetParam().bits)) - 1;
            row.push_back(static_cast<int32_t>((static_cast<uint32_t>(random()) << 1) & ~unused));
        }
    }
    CWavRecorder source;
    const int32_t* const rows[] = {noise[0].data(), noise[1].data()};
    ASSERT_TRUE(source.Open("noise.wav", 2, 48000) && source.Write(rows, kFrames));
    source.Close();
    WriteSettings(
        "rate=48000\nbuffer=480\nin0=noise.wav:1\nin3=noise.wav:0\nrecord0=out.wav\nrecord0_channels=2 5 1\n"
        "record0_seconds=1.01\ntype=" +
        std::string(GetParam().type));

    CTestDevice device;
    device.engine.Set24BitScale(GetParam().is24Bit);
    for (const int input : {3, 0, 77}) device.Connect(true, input);  // the last one doesn't exist
    for (const int output : {2, 5, 1}) device.Connect(false, output);
    device.process = [](int, int32_t* const* channels, int frames) {
        for (int i = 0; i < 3; ++i) std::copy_n(channels[i], frames, channels[3 + i]);
    };
    ASSERT_TRUE(device.RunBlocks(kFrames / kBlock + 3));
    device.engine.UninitASIO();

    const auto result = OpenSoundFile("out.wav");
    ASSERT_TRUE(result);
    std::vector<int32_t> samples(3 * (kFrames + 2 * kBlock));
    ASSERT_EQ(result->Read(samples.data(), kFrames + 2 * kBlock), kFrames + kBlock);
    int differences = 0;
    for (int i = 0; i < kFrames; ++i) {
        const int32_t* const frame = &samples[static_cast<size_t>(3 * (i + kBlock))];
        differences += frame[0] != noise[0][i] || frame[1] != noise[1][i] || frame[2] != 0;
    }
    EXPECT_EQ(differences, 0);
}

INSTANTIATE_TEST_SUITE_P(Types, Passthrough,
                         testing::Values(Transport{"int32", true, 24}, Transport{"int24", true, 24},
                                         Transport{"int16", true, 16}, Transport{"int32", false, 16},
                                         Transport{"int24", false, 16}, Transport{"int16", false, 16}),
                         [](const auto& test) {
                             return test.param.type + std::string(test.param.is24Bit ? "At24Bits" : "At16Bits");
                         });

TEST_F(DriverHost, DryRunComesBeforeTheFirstBlock) {
    WriteSettings("buffer=256\n");
    CTestDevice device;
    device.Connect(true, 0);
    int wrongRuns = 0;
    device.process = [&](int block, int32_t* const*, int) { wrongRuns += device.engine.IsDryRun() != (block < 16); };
    device.engine.SetDryRunSamples(4096);
    ASSERT_TRUE(device.RunBlocks(20));
    device.engine.UninitASIO();
    EXPECT_EQ(device.dryRunSamples, 4096);
    EXPECT_EQ(device.dryRunBlocks, 16);
    EXPECT_EQ(wrongRuns, 0);
}

TEST_F(DriverHost, ComesBackAfterAResetRequest) {
    WriteSettings("buffer=64\n");
    CTestDevice device;
    device.Connect(false, 0);
    ASSERT_TRUE(device.engine.PreInitASIO());
    EXPECT_EQ(device.engine.GetNumOutputs(), 10);
    ASSERT_TRUE(device.RunBlocks(3));
    EXPECT_FALSE(device.engine.NeedsReinit());
    platform::GetSimulatedSoundTrouble().resetRequest = true;
    ASSERT_TRUE(device.reinit.Wait(kPatienceMs));
    EXPECT_TRUE(device.engine.NeedsReinit());
    device.engine.ReportNotices();
    EXPECT_EQ(device.resets, 1);

    device.engine.UninitASIO();
    EXPECT_EQ(device.engine.GetCurrentBufferSize(), 0);
    const int before = device.blocks;
    ASSERT_TRUE(device.RunBlocks(before + 3));
    EXPECT_FALSE(device.engine.NeedsReinit());
    ASSERT_TRUE(device.engine.ASIOSetSampleRate(44100));
    EXPECT_TRUE(device.engine.NeedsReinit());
    device.engine.UninitASIO();
}

// As a card does that follows the studio's clock.
TEST_F(DriverHost, TakesTheRateOfADeviceThatRefusesOurs) {
    WriteSettings("rate=192000\n");
    CTestDevice device;
    device.Connect(false, 0);
    device.engine.SetSampleRate(1);
    ASSERT_TRUE(device.RunBlocks(3)) << device.engine.GetErrorText();
    EXPECT_EQ(device.engine.GetCurrentSampleRate(), 192000);
    device.engine.UninitASIO();
}

TEST_F(DriverHost, SaysWhyADeviceDoesNotStart) {
    WriteSettings("in0=missing.flac:0\n");
    CTestDevice device;
    device.Connect(true, 0);
    EXPECT_FALSE(device.engine.InitASIO());
    EXPECT_EQ(device.engine.GetErrorText(), "Cannot play \"missing.flac:0\"");
    EXPECT_FALSE(device.engine.IsStarted());
    device.engine.UninitASIO();

    device.engine.SetDriverName("Card that was sold");
    EXPECT_FALSE(device.engine.PreInitASIO());
    EXPECT_FALSE(device.engine.InitASIO());
    EXPECT_EQ(device.engine.GetErrorText(), "Not found");
    EXPECT_EQ(device.engine.ASIOGetChannelInfo(true, 0).name, "None");
    device.engine.UninitASIO();
}

// Blocks carry the device's own time, so minutes pass at once.
class CRateMeter : public CMultiASIO_V2 {
public:
    ~CRateMeter() override { UninitASIO(); }
    bool AllocBuffers(int, int) override { return true; }
    void OnBlock(const platform::SoundTimeInfo& time, int) override {
        const int64_t nowUs = time.systemTimeNs / 1000;
        if (time.samplePosition == 0) meter.Start(48000, 48000, nowUs);
        meter.AddSamples(GetPreferredSize(), nowUs);
        if (time.samplePosition < 120 * 48000) return;
        rate = meter.GetRate(nowUs);
        done.Set();
    }
    CMeasureSampleRate meter;
    std::atomic<double> rate{0};
    platform::CEvent done;
};

TEST_F(DriverHost, ClockErrorIsMeasuredAsSuch) {
    WriteSettings("rate=48000\nbuffer=64\nclock_error_ppm=100\n");
    CRateMeter host;
    host.SetDriverName(platform::kSimulatedSoundName);
    ASSERT_TRUE(host.InitASIO());
    ASSERT_TRUE(host.done.Wait(kPatienceMs));
    EXPECT_NEAR(host.rate, 48004.8, 0.05);
}

}  // namespace
