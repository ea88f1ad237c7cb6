#include <csignal>
#include <numeric>

#include <sys/resource.h>

#include "RecorderBench.h"
#include "nfaudioout/recorder/writers/NfAudioRecDumps.h"
#include "nfaudioout/recorder/writers/NfAudioRecMP3.h"

namespace {

struct Format {
    std::string extension;
    CWaveDump::Format wave = CWaveDump::Format::Pcm24;

    std::unique_ptr<CNfAudioRecCommon> MakeWriter() const {
        if (extension == ".wav") return std::make_unique<CNfAudioRecWave>();
        if (extension == ".mp3") return std::make_unique<CNfAudioRecMP3>();
        return std::make_unique<CNfAudioRecFlac>();
    }
};
const Format kFormats[] = {{".flac"}, {".wav"}, {".mp3"}};

// Files cannot grow beyond this size meanwhile.
class CSmallDisk {
public:
    explicit CSmallDisk(rlim_t bytes) {
        getrlimit(RLIMIT_FSIZE, &before_);
        const rlimit limit{bytes, before_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~CSmallDisk() {
        setrlimit(RLIMIT_FSIZE, &before_);
        std::signal(SIGXFSZ, handler_);
    }

private:
    rlimit before_{};
    void (*const handler_)(int) = std::signal(SIGXFSZ, SIG_IGN);
};

class RecorderWriters : public CRecorderBench {
protected:
    RecorderWriters() { tree.Finalize(); }

    void Feed(CNfAudioRecCommon& writer, std::span<const int32_t> samples) {
        for (size_t at = 0; at < samples.size(); at += 1000) {
            Play(stereo, samples.subspan(at, std::min<size_t>(1000, samples.size() - at)));
            writer.Process();
        }
    }

    CNfAudioSet& stereo = AddSet("stereo", eNfAudioSet_Stereo);
    CNfAudioSet& quad = AddSet("quad", eNfAudioSet_Quad);
    CNfAudioSet& composite = AddSet("mpx", eNfAudioSet_MPX, 192000);
};

}  // namespace

TEST_F(RecorderWriters, LosslessFilesJoinToEverySampleFromStartToStop) {
    using enum CWaveDump::Format;
    const Samples tone = Tone(2 * kRate + 123);
    for (const Format& format : {Format{".flac"}, {".wav", Pcm24}, {".wav", Pcm16}, {".wav", Float32}}) {
        const std::string path = folder_ + "/take" + std::to_string(static_cast<int>(format.wave));
        const auto writer = format.MakeWriter();
        ASSERT_TRUE(writer->Start({.source = &stereo, .path = path, .voxDelayMs = 4000, .waveFormat = format.wave}));
        EXPECT_EQ(writer->GetStatusText().Get(0), "Starting...");
        Feed(*writer, std::span(tone).first(70000));
        writer->NewFile(path);
        Feed(*writer, std::span(tone).subspan(70000));
        EXPECT_EQ(writer->GetStatusText().Get(0),
                  format.extension == ".flac" ? "Recording: 00:00:01" : "Recording: 00:00:00");
        writer->Stop();
        EXPECT_FALSE(stereo.IsInUse());
        EXPECT_TRUE(Read({path + format.extension, path + " (2)" + format.extension}) == tone)
            << path << format.extension;
    }
}

TEST_F(RecorderWriters, Mp3FilesPlayAloneAndJoinWithoutAGap) {
    const Samples tone = Tone(2 * kRate);
    CNfAudioRecMP3 writer;
    ASSERT_TRUE(writer.Start({.source = &stereo, .path = "a"}));
    Feed(writer, std::span(tone).first(kRate));
    writer.NewFile("b");
    Feed(writer, std::span(tone).subspan(kRate));
    writer.Stop();

    ASSERT_TRUE(
        platform::WriteWholeFile("ab.mp3", *platform::ReadWholeFile("a.mp3") + *platform::ReadWholeFile("b.mp3")));
    const Samples joined = Read({"ab.mp3"});
    EXPECT_EQ(Read({"a.mp3", "b.mp3"}).size(), joined.size());
    constexpr size_t kCodecDelay = 1105;
    ASSERT_GE(joined.size(), tone.size() + kCodecDelay);
    for (size_t i = 2000; i < tone.size() - 2000; ++i) ASSERT_NEAR(joined[i + kCodecDelay], tone[i], 20000) << i;
}

TEST_F(RecorderWriters, EachFormatTakesTheChannelsThatItCanHold) {
    const struct {
        Format format;
        CNfAudioSet& source;
        int kbps, channels, rate;
    } kCases[] = {{{".flac"}, composite, 0, 1, 192000},
                  {{".wav"}, quad, 0, 4, kRate},
                  {{".mp3"}, composite, 320, 2, kRate},
                  {{".mp3"}, stereo, 32, 1, 22050}};
    for (const auto& c : kCases) {
        const auto writer = c.format.MakeWriter();
        ASSERT_TRUE(writer->Start({.source = &c.source, .path = c.source.key, .mp3Kbps = c.kbps}));
        Play(c.source, Tone(kRate));
        writer->Stop();
        const auto file = OpenSoundFile(c.source.key + c.format.extension);
        ASSERT_TRUE(file);
        EXPECT_EQ(std::pair(file->GetChannelCount(), file->GetSampleRate()), std::pair(c.channels, c.rate));
    }
    CNfAudioRecMP3 refusing;
    EXPECT_FALSE(refusing.Start({.source = &quad, .path = "quad"}));
    EXPECT_EQ(refusing.GetStatusText().Get(0), "MP3 does not support multichannel");
    EXPECT_FALSE(platform::FileExists("quad.mp3"));
}

TEST_F(RecorderWriters, SilenceIsLeftOutButNotTheBeginningOfASound) {
    const Samples hiss = signals::ToInt(signals::Noise(3 * kRate, 2000));  // -77 dBFS
    for (const Format& format : kFormats) {
        const auto writer = format.MakeWriter();
        ASSERT_TRUE(writer->Start({.source = &stereo, .path = "silent", .voxDelayMs = 500}));
        Feed(*writer, hiss);
        EXPECT_EQ(writer->GetStatusText().Get(0), "Paused: 00:00:00");
        writer->NewFile("sound");
        Feed(*writer, Tone(kRate));
        Feed(*writer, hiss);
        writer->Stop();

        EXPECT_FALSE(platform::FileExists("silent" + format.extension));
        const Samples kept = Read({"sound" + format.extension});
        EXPECT_NEAR(kept.size(), 1.6 * kRate, 0.2 * kRate) << format.extension;
        const double toneSeconds = std::pow(signals::Rms<int32_t>(kept) / signals::Rms<int32_t>(Tone(kRate)), 2) *
                                   static_cast<double>(kept.size()) / kRate;
        EXPECT_NEAR(toneSeconds, 1, 0.005) << format.extension;
    }
}

TEST_F(RecorderWriters, ReducedFlacRoundsOnlyWhatIsNoisy) {
    constexpr int kQuietFrom = 10 * kRate;
    Samples programme = signals::ToInt(signals::Noise(11 * kRate, 1000));
    std::fill(programme.begin() + kQuietFrom, programme.end(), 3);
    for (int32_t& sample : programme) sample *= 256;
    CNfAudioRecFlac writer;
    ASSERT_TRUE(writer.Start({.source = &stereo, .path = "take", .reduced = true}));
    Feed(writer, programme);
    writer.Stop();
    const Samples kept = Read({"take.flac"});
    ASSERT_EQ(kept.size(), programme.size());
    EXPECT_TRUE(std::all_of(&kept[kQuietFrom - kRate], &kept[kQuietFrom], [](int32_t x) { return x % 0x4000 == 0; }));
    constexpr int kExactFrom = kQuietFrom + 4096;
    EXPECT_TRUE(std::equal(kept.begin() + kExactFrom, kept.end(), programme.begin() + kExactFrom));
}

TEST_F(RecorderWriters, AFileCanBePlayedWhileItGrowsAndAfterTheDiskIsFull) {
    const Samples noise = signals::ToInt(signals::Noise(2 * kRate, 4e6));
    for (const Format& format : kFormats) {
        const std::string file = "take" + format.extension;
        const auto writer = format.MakeWriter();
        ASSERT_TRUE(writer->Start({.source = &stereo, .path = "take"}));
        Feed(*writer, noise);
        const size_t afterCrash = Read({file}).size();
        EXPECT_GT(afterCrash, 1.4 * kRate) << file;

        const uint64_t room = platform::GetFileInfo(file)->size + 30001;
        {
            const CSmallDisk disk(room);
            Feed(*writer, noise);
            writer->Stop();
        }
        EXPECT_TRUE(writer->IsStopped());
        EXPECT_EQ(writer->GetStatusText().Get(0), "Error Writing");
        EXPECT_LT(platform::GetFileInfo(file)->size, room) << file;
        EXPECT_GT(Read({file}).size(), afterCrash) << file;
    }
}

TEST_F(RecorderWriters, AnOverrunOrANewRateEndsTheRecordingAndKeepsWhatCameBefore) {
    const Samples tone = Tone(15000);
    CNfAudioRecFlac late, changed;
    ASSERT_TRUE(late.Start({.source = &stereo, .path = "late", .bufferMs = 500}));
    ASSERT_TRUE(changed.Start({.source = &stereo, .path = "changed"}));
    Play(stereo, tone);
    Play(stereo, tone);
    stereo.SetSampleRate(44100);
    Play(stereo, std::span(tone).first(100));
    EXPECT_TRUE(late.IsStopped() && changed.IsStopped());
    EXPECT_EQ(late.GetStatusText().Get(0), "Buffer Overrun! Recording media too slow.");
    late.Stop();
    changed.Stop();
    EXPECT_TRUE(Read({"late.flac"}) == tone);
    EXPECT_EQ(Read({"changed.flac"}).size(), 30000u);
}

TEST_F(RecorderWriters, AWaveFileAsksForTheNextBeforeItReachesItsLimit) {
    CNfAudioRecWave writer(1'000'000);
    ASSERT_TRUE(writer.Start({.source = &stereo, .path = "take"}));
    while (!writer.IsFileFull() && !writer.IsStopped()) Feed(writer, Tone(1000));
    EXPECT_FALSE(writer.IsStopped());
    Feed(writer, Tone(10000));
    EXPECT_EQ(writer.GetStatusText().Get(0), "File Size Limit Reached");
    EXPECT_NEAR(Read({"take.wav"}).size(), 1'000'000 / 6, 1024);
}

TEST(LossyFlac, AddsUnbiasedNoiseThatTheProgrammesOwnNoiseHides) {
    const struct {
        float hiss;
        int step;
    } kCases[] = {{1000, 64}, {50, 16}, {5, 2}, {0, 1}};
    for (const auto& c : kCases) {
        CLossyFLAC reducer;
        reducer.Configure({.channels = 1, .floorBands = {{20, 16000}}, .peakBands = {{20, 16000}}});
        const std::vector<float> hiss = signals::Noise(96000, c.hiss);
        std::vector<float> programme = signals::Sine(96000, 997, 48000, 16384);
        std::ranges::transform(programme, hiss, programme.begin(), std::plus());
        const Samples samples = signals::ToInt(programme);
        Samples reduced = samples;
        int32_t* channel = reduced.data();
        for (int i = 0; i < 10; ++i) reducer.Analyse(&channel, 96000);
        EXPECT_NEAR(reducer.GetLevel(), -6, 1);
        reducer.Reduce(&channel, 96000);
        Samples error(samples.size());
        std::ranges::transform(reduced, samples, error.begin(), std::minus());
        EXPECT_TRUE(std::ranges::all_of(reduced, [&](int32_t sample) { return sample % c.step == 0; })) << c.hiss;
        EXPECT_NEAR(signals::Rms<int32_t>(error), std::sqrt((c.step * c.step - 1) / 6.0), 0.02 * c.step) << c.hiss;
        EXPECT_LE(signals::Rms<int32_t>(error), 0.3 * signals::Rms<float>(hiss));
        EXPECT_NEAR(std::accumulate(error.begin(), error.end(), 0.0) / 96000, 0, 0.3);
    }
}

TEST(LossyFlac, NeverLeavesFullScale) {
    CLossyFLAC reducer;
    reducer.Configure({.channels = 1, .floorBands = {{20, 16000}}, .peakBands = {{20, 16000}}});
    Samples samples = signals::ToInt(signals::Noise(8192, 32767));
    int32_t* channel = samples.data();
    for (int i = 0; i < 50; ++i) reducer.Analyse(&channel, 8192);
    Samples square = {32767, -32768, 32767, 50000};
    channel = square.data();
    reducer.Reduce(&channel, 4);
    EXPECT_EQ(square, (Samples{32704, -32768, 32704, 32704}));
}

TEST(LossyFlac, TheNoiseFloorFallsAtOnceAndRisesByTenths) {
    CNoiseFloorDetector detector;
    detector.Configure({.samples24 = true, .floorBands = {{20, 16000}}});
    const auto floorAfter = [&](float amplitude, int frames) {
        const Samples noise = signals::ToInt(signals::Noise(8192, amplitude));
        for (int i = 0; i < frames; ++i) detector.Feed(noise.data(), 8192);
        return detector.GetNoiseFloorDb();
    };
    const float loud = floorAfter(1e5, 100);
    EXPECT_NEAR(floorAfter(1e3, 1), loud - 40, 0.2);
    EXPECT_NEAR(floorAfter(1e5, 1), loud - 36, 0.2);
    floorAfter(0, 1);
    EXPECT_EQ(detector.GetBitsToKeep(), 16);
}
