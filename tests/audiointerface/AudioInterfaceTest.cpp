#include <cstdlib>
#include <cstring>
#include <numeric>

#include <gmock/gmock.h>

#include "audiointerface/AudioInterface.h"
#include "nfcommonlib/data/buffers/Fifo.h"
#include "support/SimulatedRoom.h"
#include "support/TempFolder.h"
#include "support/WaitUntil.h"

namespace audiointerface {
namespace {

using testing::ElementsAre;

TEST(WaveFormat, FollowsChannelsAndBits) {
    const struct {
        int channels, bits;
        uint16_t tag;
        int blockAlign, validBits;
        uint32_t mask;
        DeviceSampleType type;
    } cases[] = {{2, 16, WaveFormat::kPcm, 4, 16, 0x3, kInt16},
                 {6, 16, WaveFormat::kExtensible, 12, 16, 0x60F, kInt16},
                 {2, 24, WaveFormat::kExtensible, 6, 24, 0x3, kPackedInt24},
                 {1, 20, WaveFormat::kExtensible, 3, 20, 0x4, kUnsupportedSamples},
                 {3, 32, WaveFormat::kExtensible, 12, 24, 0, kInt24In32}};
    for (const auto& each : cases) {
        const WaveFormat format = BuildWaveFormat(each.channels, each.bits, 48000, false);
        EXPECT_EQ(std::tuple(format.formatTag, format.blockAlign, format.validBits, format.channelMask,
                             format.GetSampleType()),
                  std::tuple(each.tag, each.blockAlign, each.validBits, each.mask, each.type));
    }
}

TEST(ChannelBuffers, DitherKeepsSilenceAndFullScaleAndWhatLiesBetweenTwoSteps) {
    constexpr int kFrames = 20000;
    const int32_t values[] = {0, 0x7FFFFF, -0x800000, INT32_MAX, 100 * 256 + 128};
    CChannelBuffers buffers(5, kFrames, kInt16, true);
    for (int c = 0; c < 5; ++c) std::fill_n(buffers.Get()[c], kFrames, values[c]);
    std::vector<uint8_t> data(5 * kFrames * 2);
    buffers.WriteTo(data);

    CChannelBuffers back(5, kFrames, kInt16, false);
    back.ReadFrom(data);
    const auto mean = [&](int c) { return std::accumulate(back.Get()[c], back.Get()[c] + kFrames, 0.0) / kFrames; };
    EXPECT_THAT((std::vector{mean(0), mean(1), mean(2), mean(3)}), ElementsAre(0, 32767, -32768, 32767));
    EXPECT_NEAR(mean(4), 100.5, 0.05);
}

// Plays the frame's number, plus 1000 for each further channel, and keeps the first frame that it hears.
class COwner : public CAudioInterface_Callback {
public:
    void OnOutput(CAudioInterface&, int32_t* const* rows, int frames) override {
        for (int c = 0; c < channels; ++c) std::iota(rows[c], rows[c] + frames, 1000 * c + 1 + played % 900);
        played += frames;
    }
    void OnInput(CAudioInterface&, int32_t* const* rows, int) override {
        left = rows[0][0];
        right = rows[1][0];
    }

    int channels = 2;
    std::atomic<int> played{0}, left{0}, right{0};
};

// ALSA has two devices of one name. The second is the default one, and writes what it plays into a file.
class AudioInterface : public CTempFolderTest {
protected:
    AudioInterface() {
        EXPECT_TRUE(platform::WriteWholeFile("alsa.conf",
                                             "pcm.a { type null hint.description 'Line Out' }\n"
                                             "pcm.b { type file slave.pcm a format raw file '" +
                                                 folder_ + "/out.raw' hint.description 'line out' }\npcm.default b\n"));
        setenv("ALSA_CONFIG_PATH", (folder_ + "/alsa.conf").c_str(), 1);
        device.SetCallback(&owner);
    }
    ~AudioInterface() override { unsetenv("ALSA_CONFIG_PATH"); }

    void Create(bool isInput, int kind) {
        device.Create(isInput, kind);
        device.RefreshDeviceList(true);
    }

    // From the first frame that is not silent.
    std::vector<int16_t> PlayIntoFile(size_t samples) {
        owner.played = 0;
        EXPECT_EQ(device.Open(settings), kOpened) << device.GetStatusText();
        EXPECT_TRUE(WaitUntil([&] { return owner.played >= 900 || !device.IsRunning(); }));
        device.Close();
        const std::string bytes = platform::ReadWholeFile("out.raw").value_or("");
        std::vector<int16_t> played(bytes.size() / 2);
        std::memcpy(played.data(), bytes.data(), played.size() * 2);
        played.erase(played.begin(), std::ranges::find(played, 1));
        played.resize(samples);
        return played;
    }

    CSimulatedRoom room;
    COwner owner;
    CAudioInterface device;
    CAudioInterfaceDeviceSettings settings{.sampleRate = 48000, .channels = 2, .bufferFrames = 300, .bufferCount = 4};
};

TEST_F(AudioInterface, EveryKindPlaysOnTheDeviceThatItsListNames) {
    std::vector<int16_t> ramp;
    for (int16_t i = 1; i <= 900; ++i) ramp.insert(ramp.end(), {i, static_cast<int16_t>(1000 + i)});
    for (const DeviceKind kind : {kWave, kDirectSound, kKernelStreaming}) {
        Create(false, kind);
        const std::vector<CAudioDeviceEntry> devices = device.GetDevices();
        EXPECT_EQ(devices.front().driver == kDefaultDeviceDriver, kind != kKernelStreaming);
        const auto second = std::ranges::find(devices, "line out (2)", &CAudioDeviceEntry::name);
        ASSERT_NE(second, devices.end()) << kind;
        for (const std::string& name : {second->driver, second->name, devices.front().driver}) {
            if (name == "a") continue;
            settings.device = name;
            EXPECT_EQ(PlayIntoFile(ramp.size()), ramp) << kind << " " << name;
        }
    }
}

TEST_F(AudioInterface, ChannelsReachTheirLoudspeakers) {
    Create(false, kKernelStreaming);
    settings.device = "b";
    settings.deviceChannels = 4;
    EXPECT_THAT(PlayIntoFile(5), ElementsAre(1, 1001, 0, 0, 2));
    settings.duplicateChannels = true;
    EXPECT_THAT(PlayIntoFile(5), ElementsAre(1, 1001, 1, 1001, 2));

    Create(false, kDirectSound);
    settings.device = kDefaultDeviceDriver;
    settings.channels = owner.channels = 6;
    EXPECT_THAT(PlayIntoFile(6), ElementsAre(1, 1001, 4001, 5001, 2001, 3001))
        << "ALSA has the surrounds before C, LFE";
}

TEST_F(AudioInterface, RecordsAtTheScaleOfItsSettings) {
    const struct {
        int kind, bits;
        bool samples24;
        int left;
    } cases[] = {{kWave, 16, false, 1 << 8},
                 {kDirectSound, 16, true, 1 << 16},
                 {kKernelStreaming, 24, true, 1 << 16},
                 {kWave, 32, false, 1 << 16}};
    settings.device = platform::kSimulatedSoundName;
    for (const auto& each : cases) {
        Create(true, each.kind);
        owner.right = 0;
        settings.bitsPerSample = each.bits;
        settings.samples24 = each.samples24;
        ASSERT_EQ(device.Open(settings), kOpened);
        EXPECT_TRUE(WaitUntil([&] { return owner.right != 0; }));
        EXPECT_EQ(std::pair(owner.left.load(), owner.right.load()), std::pair(each.left, 2 * each.left)) << each.bits;
    }
}

TEST_F(AudioInterface, AFifoPlaysWholeBuffersOrSilence) {
    Create(false, kWave);
    settings.device = platform::kSimulatedSoundName;
    settings.fifoFrames = 4800;
    ASSERT_EQ(device.Open(settings), kOpened);
    EXPECT_EQ(device.GetFifo()->GetSize(), 19200);
    EXPECT_EQ(device.GetDriver()->GetLatencyFrames(), 3 * 300 + 4800);
    const std::vector<int16_t> samples(2 * 400, 7);
    device.GetFifo()->Put(samples.data(), 1600);
    EXPECT_TRUE(WaitUntil([&] { return device.GetFifo()->GetUsed() == 400 && room.GetLastFrame()[0] == 0; }));
    EXPECT_TRUE(WaitUntil([&] {
        device.GetFifo()->Put(samples.data(), 1600);
        return room.GetLastFrame()[1] == 7;
    }));
}

TEST_F(AudioInterface, SaysWhyItDoesNotOpen) {
    using Settings = CAudioInterfaceDeviceSettings;
    const struct {
        int kind;
        void (*change)(Settings&);
        OpenResult result;
        const char* text;
    } cases[] = {
        {4, [](Settings&) {}, kOpenFailed, "Must create first."},
        {kWave, [](Settings& s) { s.sampleRate = 7999; }, kOpenFailed, "Invalid sample rate!"},
        {kWave, [](Settings& s) { s.channels = 33; }, kOpenFailed, "Invalid channel count!"},
        {kDirectSound, [](Settings& s) { s.device = "(none)"; }, kNoDeviceSelected, "No Output Device Selected"},
        {kWave, [](Settings& s) { s.device = "Gone"; }, kOpenFailed, "Couldn't find output device \"Gone\""},
        {kDirectSound, [](Settings& s) { s.device = std::string(36, '0'); }, kOpenFailed,
         "Couldn't find output device \"000000000000000000000000000000000000\""},
        {kKernelStreaming, [](Settings&) {}, kOpenFailed, "Requested Output device doesn't exist."},
        {kKernelStreaming, [](Settings& s) { s.device = "a", s.formatKind = 5; }, kOpenFailed,
         "Error opening Line Out\nfor output at 48000/2ch/16."},
        {kWave, [](Settings& s) { s.device = "Simulated Audio", s.channels = 9; }, kOpenFailed,
         "ERROR - Couldn't open 48000 hz, 9 ch, 16 bits (Not so many channels)"}};
    for (const auto& each : cases) {
        Create(false, each.kind);
        Settings changed = settings;
        each.change(changed);
        EXPECT_EQ(device.Open(changed), each.result) << each.text;
        EXPECT_EQ(device.GetStatusText(), each.text);
        EXPECT_FALSE(device.IsOpen());
    }

    device.allowDefault = false;
    Create(false, kWave);
    EXPECT_EQ(device.Open(settings), kOpenFailed);
    EXPECT_EQ(device.GetStatusText(), "Default output device not allowed - must select explicitly.");
    settings.device = "a";
    EXPECT_EQ(device.Open(settings), kOpened);
    EXPECT_EQ(device.Open(settings), kOpenFailed);
    EXPECT_TRUE(device.IsRunning());
}

}  // namespace
}  // namespace audiointerface
