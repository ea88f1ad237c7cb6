#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <stdexcept>

#include <alsa/asoundlib.h>
#include <dlfcn.h>
#include <gtest/gtest.h>

#include "platform/sound/AlsaSoundDriver.h"
#include "platform/sound/SimulatedSound.h"
#include "platform/sound/SoundDepth.h"
#include "platform/sound/SoundDriver.h"
#include "platform/threads/Clock.h"
#include "platform/threads/Event.h"
#include "support/TempFolder.h"

// The library's own devices take any number of channels at any rate. With this, they have eight channels, and two of
// them above 96 kHz, as a card with a digital link does. The program finds these functions before those of the library.
static bool hasDigitalLink = false;

extern "C" int snd_pcm_hw_params_get_channels_max(const snd_pcm_hw_params_t* parameters, unsigned* channels) {
    static const auto original =
        reinterpret_cast<decltype(&snd_pcm_hw_params_get_channels_max)>(dlsym(RTLD_NEXT, __func__));
    const int result = original(parameters, channels);
    unsigned rate = 0;
    snd_pcm_hw_params_get_rate_min(parameters, &rate, nullptr);
    if (hasDigitalLink) *channels = rate > 96000 ? 2 : 8;
    return result;
}

extern "C" int snd_pcm_hw_params_test_rate(snd_pcm_t* pcm, snd_pcm_hw_params_t* parameters, unsigned rate, int dir) {
    static const auto original = reinterpret_cast<decltype(&snd_pcm_hw_params_test_rate)>(dlsym(RTLD_NEXT, __func__));
    unsigned channels = 0;
    snd_pcm_hw_params_get_channels_min(parameters, &channels);
    return hasDigitalLink && rate > 96000 && channels > 2 ? -EINVAL : original(pcm, parameters, rate, dir);
}

// With this, they take only the rate of an outside clock, though they list the others too.
static unsigned outsideClockHz = 0;

extern "C" int snd_pcm_hw_params(snd_pcm_t* pcm, snd_pcm_hw_params_t* parameters) {
    static const auto original = reinterpret_cast<decltype(&snd_pcm_hw_params)>(dlsym(RTLD_NEXT, __func__));
    unsigned rate = 0;
    snd_pcm_hw_params_get_rate_min(parameters, &rate, nullptr);
    return outsideClockHz != 0 && rate != outsideClockHz ? -EPERM : original(pcm, parameters);
}

// With this, an output seems to be full until the card itself is asked: its interrupt is still to come.
static std::atomic<bool> isOutputBehind{false};

static bool IsBehind(snd_pcm_t* pcm) {
    return isOutputBehind && snd_pcm_stream(pcm) == SND_PCM_STREAM_PLAYBACK;
}

extern "C" snd_pcm_sframes_t snd_pcm_avail_update(snd_pcm_t* pcm) {
    static const auto original = reinterpret_cast<decltype(&snd_pcm_avail_update)>(dlsym(RTLD_NEXT, __func__));
    return IsBehind(pcm) ? 0 : original(pcm);
}

extern "C" snd_pcm_sframes_t snd_pcm_avail(snd_pcm_t* pcm) {
    static const auto original = reinterpret_cast<decltype(&snd_pcm_avail)>(dlsym(RTLD_NEXT, __func__));
    isOutputBehind = false;
    return original(pcm);
}

extern "C" int snd_pcm_mmap_begin(snd_pcm_t* pcm, const snd_pcm_channel_area_t** areas, snd_pcm_uframes_t* offset,
                                  snd_pcm_uframes_t* frames) {
    static const auto original = reinterpret_cast<decltype(&snd_pcm_mmap_begin)>(dlsym(RTLD_NEXT, __func__));
    const int error = original(pcm, areas, offset, frames);
    if (IsBehind(pcm)) *frames = 0;
    return error;
}

namespace platform {
namespace {

constexpr uint32_t kPatienceMs = 20000;

// Runs the test's function for every block and keeps what the driver tells.
class CListener : public ISoundDriverCallback {
public:
    explicit CListener(std::function<void(int index, const SoundTimeInfo& time)> onBlock)
        : onBlock_(std::move(onBlock)) {}
    void OnBufferSwitch(int index, const SoundTimeInfo& time) override { onBlock_(index, time); }
    void OnSampleRateChanged(double) override {}
    void OnResetRequest() override { reset.Set(); }
    void OnResyncRequest() override { ++resyncs; }
    void OnLatenciesChanged() override { latencyChange.Set(); }

    CEvent reset, latencyChange{ResetMode::Manual};
    std::atomic<int> resyncs{0};

private:
    const std::function<void(int, const SoundTimeInfo&)> onBlock_;
};

// Gives the library a device that writes its outputs to a file.
class AlsaDriver : public CTempFolderTest {
protected:
    AlsaDriver() {
        EXPECT_TRUE(WriteWholeFile("alsa.conf",
                                   "pcm.recorder { type asym capture.pcm null playback.pcm "
                                   "{ type file slave.pcm null format raw file '" +
                                       folder_ + "/out.raw' } }"));
        setenv("ALSA_CONFIG_PATH", ("/usr/share/alsa/alsa.conf:" + folder_ + "/alsa.conf").c_str(), 1);
    }
    ~AlsaDriver() override {
        unsetenv("ALSA_CONFIG_PATH");
        outsideClockHz = 0;
    }
};

// Everything but the hardware: formats, buffer halves, the device's memory, channels without a buffer.
TEST_F(AlsaDriver, WritesOutputsAsTheyAreGiven) {
    constexpr int kFrames = 256, kBlocks = 20;
    auto driver = CreateSoundDriver("Recorder (recorder)");
    ASSERT_TRUE(driver && driver->Init()) << driver->GetErrorText();
    ASSERT_EQ(driver->GetOutputCount(), 2);
    SoundBuffer output = {.isInput = false, .channel = 1};
    int32_t next = 1;
    int blocks = 0;
    CEvent done;
    CListener listener([&](int index, const SoundTimeInfo&) {
        if (blocks == kBlocks) return;
        isOutputBehind = true;
        auto* const samples = static_cast<int32_t*>(output.halves[index]);
        for (int i = 0; i < kFrames; ++i) samples[i] = next++;
        driver->OutputReady();
        std::fill_n(samples, kFrames, -1);  // too late to be heard
        if (++blocks == kBlocks) done.Set();
    });
    ASSERT_TRUE(driver->CreateBuffers({&output, 1}, kFrames, listener)) << driver->GetErrorText();
    ASSERT_EQ(output.type, SoundSampleType::Int32);
    ASSERT_TRUE(driver->Start()) << driver->GetErrorText();
    EXPECT_TRUE(done.Wait(kPatienceMs));
    EXPECT_EQ(listener.resyncs, 0);
    driver.reset();

    const std::string written = ReadWholeFile("out.raw").value_or("");
    std::vector<int32_t> samples(written.size() / 4);
    memcpy(samples.data(), written.data(), samples.size() * 4);
    const auto first = std::find(samples.begin(), samples.end(), 1);
    ASSERT_GE(samples.end() - first, 2 * kFrames * kBlocks - 1);
    EXPECT_EQ(first - samples.begin(), 3 * 2 * kFrames + 1);  // behind the silence that a late thread lives on
    int wrong = 0;
    for (int i = 0; i < kFrames * kBlocks; ++i) wrong += first[2 * i] != i + 1 || *(first + 2 * i - 1) != 0;
    EXPECT_EQ(wrong, 0);
}

// It is always ready, and would get a whole core at real-time priority.
TEST_F(AlsaDriver, GivesADeviceWithoutAClockThePaceOfOurs) {
    constexpr int kFrames = 480, kRate = 48000, kBlocks = 40;
    const auto driver = CreateSoundDriver("Nothing (null)");
    ASSERT_TRUE(driver && driver->Init() && driver->SetSampleRate(kRate));
    int blocks = 0;
    int64_t startNs = 0, endNs = 0;
    CEvent done;
    CListener listener([&](int, const SoundTimeInfo& time) {
        if (blocks++ == 0) startNs = time.systemTimeNs;
        if (blocks != kBlocks) return;
        endNs = time.systemTimeNs;
        done.Set();
    });
    ASSERT_TRUE(driver->CreateBuffers({}, kFrames, listener) && driver->Start()) << driver->GetErrorText();
    EXPECT_TRUE(done.Wait(kPatienceMs));
    driver->Stop();
    EXPECT_GT(endNs - startNs, 300'000'000);  // 400 ms less what it may take ahead
}

TEST_F(AlsaDriver, TakesTheRateOfTheCompositeThoughItLeavesFewerChannels) {
    hasDigitalLink = true;
    const auto driver = CreateSoundDriver("Recorder (recorder)");
    EXPECT_TRUE(driver && driver->Init());
    EXPECT_EQ(driver->GetSampleRate(), 192000);
    EXPECT_EQ(driver->GetOutputCount(), 2);
    EXPECT_TRUE(driver->SetSampleRate(48000));
    EXPECT_EQ(driver->GetOutputCount(), 8);
    SoundBuffer last{.isInput = false, .channel = 7};
    CListener listener([](int, const SoundTimeInfo&) {});
    EXPECT_TRUE(driver->CreateBuffers({&last, 1}, 256, listener)) << driver->GetErrorText();
    hasDigitalLink = false;
}

TEST_F(AlsaDriver, RunsAtTheRateOfTheClockThatItsCardFollows) {
    CListener listener([](int, const SoundTimeInfo&) {});
    for (const unsigned rate : {176400, 44100}) {
        outsideClockHz = rate;
        const auto driver = CreateSoundDriver("Recorder (recorder)");
        ASSERT_TRUE(driver && driver->Init()) << driver->GetErrorText();
        EXPECT_EQ(driver->GetSampleRate(), rate);
        EXPECT_FALSE(driver->SetSampleRate(48000));  // as the operator may have chosen
        EXPECT_EQ(driver->GetSampleRate(), rate);
        EXPECT_TRUE(driver->CreateBuffers({}, driver->GetBufferSizes().preferred, listener)) << driver->GetErrorText();
    }
    outsideClockHz = 192000;
    SetAlsaSettingsReader([](const std::string&, const std::string&) { return AlsaSoundSettings{.rateHz = 48000}; });
    const auto driver = CreateSoundDriver("Recorder (recorder)");
    EXPECT_TRUE(driver->Init());
    EXPECT_EQ(driver->GetSampleRate(), 192000);
    SetAlsaSettingsReader(nullptr);
}

// As after a power cut, when the clock is ready last. The operator sees the card all the same.
TEST_F(AlsaDriver, ACardWithoutItsClockIsThereButDoesNotStart) {
    outsideClockHz = 1;
    CListener listener([](int, const SoundTimeInfo&) {});
    const auto driver = CreateSoundDriver("Recorder (recorder)");
    ASSERT_TRUE(driver->Init()) << driver->GetErrorText();
    EXPECT_EQ(driver->GetOutputCount(), 2);
    EXPECT_FALSE(driver->CreateBuffers({}, driver->GetBufferSizes().preferred, listener));
    EXPECT_NE(driver->GetErrorText(), "");
}

TEST_F(AlsaDriver, MissingDeviceIsAnErrorWithAText) {
    EXPECT_EQ(CreateSoundDriver("Card without a device"), nullptr);
    const auto driver = CreateSoundDriver("Sold Card, Analog (hw:CARD=Sold,DEV=0)");
    ASSERT_TRUE(driver);
    EXPECT_FALSE(driver->Init());
    EXPECT_NE(driver->GetErrorText(), "");
    EXPECT_EQ(ListSoundDrivers().back(), "Simulated Audio");
}

// A simulated device with one block every 10 ms, a cable from its output to its input, and the trouble that the test
// asks for.
class SimulatedDriver : public testing::Test, public ISimulatedSoundSetup {
protected:
    SimulatedDriver() { SetSimulatedSoundSetup(this); }
    ~SimulatedDriver() override { SetSimulatedSoundSetup(nullptr); }
    SimulatedSoundSettings ReadSettings() override {
        return {.sampleRate = 48000, .bufferFrames = 480, .freeRunning = freeRunning};
    }
    std::unique_ptr<ISimulatedSoundSignals> Connect(const SimulatedSoundSettings&, std::string&) override {
        struct CCable : ISimulatedSoundSignals {
            void ReadInputs(int32_t* const* inputs, int) override { inputs[0][0] = played; }
            void WriteOutputs(const int32_t* const* outputs, int) override { played = outputs[0][0]; }
            int32_t played = 0;  // of each block the first sample
        };
        return std::make_unique<CCable>();
    }
    std::unique_ptr<ISoundDriver> StartDriver(CListener& listener, std::span<SoundBuffer> buffers = {}) {
        auto driver = CreateSoundDriver(kSimulatedSoundName);
        EXPECT_TRUE(driver->Init() && driver->CreateBuffers(buffers, 480, listener) && driver->Start());
        return driver;
    }
    bool freeRunning = true;
};

TEST_F(SimulatedDriver, StallLosesBlocksAsACardDoes) {
    std::vector<SoundTimeInfo> times;
    CEvent done;
    CListener listener([&](int, const SoundTimeInfo& time) {
        if (times.size() == 20) return;
        times.push_back(time);
        if (times.size() == 5) GetSimulatedSoundTrouble().stallMs = 15;  // it holds enough for that
        if (times.size() == 10) GetSimulatedSoundTrouble().stallMs = 100;
        if (times.size() == 20) done.Set();
    });
    const auto driver = StartDriver(listener);
    ASSERT_TRUE(done.Wait(kPatienceMs));
    driver->Stop();
    EXPECT_EQ(listener.resyncs, 1);
    EXPECT_EQ(times[9].samplePosition, 9 * 480);
    EXPECT_EQ(times[10].samplePosition, 20 * 480);
    EXPECT_EQ(times[10].systemTimeNs - times[9].systemTimeNs, 110'000'000);
}

TEST_F(SimulatedDriver, KeepsTimeByItsClock) {
    freeRunning = false;
    int blocks = 0;
    int64_t startNs = 0, endNs = 0;
    CEvent done;
    CListener listener([&](int, const SoundTimeInfo& time) {
        if (blocks++ == 0) startNs = MonotonicNs() - time.samplePosition * 1'000'000 / 48;
        endNs = MonotonicNs();
        if (time.samplePosition >= 20 * 480) done.Set();
    });
    const auto driver = StartDriver(listener);
    ASSERT_TRUE(done.Wait(kPatienceMs));
    driver->Stop();
    EXPECT_GE(endNs - startNs, 180'000'000);  // less the lateness of the first block
}

TEST_F(SimulatedDriver, RepeatedDropoutsBringMoreBlocksAheadAndTheLatencySaysSo) {
    CSoundDepth::ForgetForTest();
    freeRunning = false;
    SoundBuffer buffers[] = {{.isInput = true}, {.isInput = false}};
    int blocks = 0, calmBlocks = 0, delay = 0;
    CEvent done;
    CListener listener([&](int index, const SoundTimeInfo&) {
        if (const int heard = *static_cast<int32_t*>(buffers[0].halves[index])) delay = blocks - heard;
        *static_cast<int32_t*>(buffers[1].halves[index]) = blocks++;
        if (!listener.latencyChange.Wait(0)) {
            GetSimulatedSoundTrouble().stallMs = 50;
        } else if (++calmBlocks == 20) {
            done.Set();
        }
    });
    const auto driver = StartDriver(listener, buffers);
    EXPECT_EQ(driver->GetOutputLatency(), 2 * 480);
    ASSERT_TRUE(done.Wait(kPatienceMs));
    driver->Stop();
    EXPECT_GT(driver->GetOutputLatency(), 2 * 480);
    EXPECT_EQ(delay * 480, driver->GetInputLatency() + driver->GetOutputLatency());
    CSoundDepth::ForgetForTest();
}

// Processing that fails must not take the program with it.
TEST_F(SimulatedDriver, ExceptionInABlockAsksForARestart) {
    CListener listener([](int, const SoundTimeInfo&) { throw std::runtime_error("broken"); });
    const auto driver = StartDriver(listener);
    EXPECT_TRUE(listener.reset.Wait(kPatienceMs));
    driver->Stop();
}

}  // namespace
}  // namespace platform
