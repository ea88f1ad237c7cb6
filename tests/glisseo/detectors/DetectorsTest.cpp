#include <gmock/gmock.h>

#include "glisseo/detectors/GetPeak.h"
#include "glisseo/detectors/Gsad.h"
#include "glisseo/detectors/RmsDetector.h"
#include "glisseo/detectors/SimpleStereoDetector.h"
#include "support/AnyBlocks.h"
#include "support/Signals.h"

namespace {

constexpr int kRate = 48000;

std::vector<int32_t> Tone(double frequency, double amplitude, double seconds = 1) {
    return signals::ToInt(signals::Sine(static_cast<int>(seconds * kRate), frequency, kRate, amplitude));
}

// Verdicts of the last second.
struct SpeechJudge : CGSAD_Callback {
    void OnVadResult(const GsadResult& result) override { results.push_back(result); }

    SpeechJudge(const std::vector<int32_t>& samples) {
        CGSAD detector;
        detector.Init({.sampleRate = kRate, .channels = 1, .levelReference = 0x1800000, .callback = this});
        const int32_t* const channel = samples.data();
        detector.Process(&channel, static_cast<int>(samples.size()));
    }
    double GetShare(bool (*test)(const GsadResult&)) const {
        return std::count_if(results.end() - 50, results.end(), test) / 50.0;
    }
    std::vector<GsadResult> results;
};

bool IsSpeech(const GsadResult& result) {
    return result.decision == GsadResult::kSpeech;
}

}  // namespace

TEST(GetPeak, HoldsPeaksForItsReaders) {
    CGetPeak meter;
    std::vector<int32_t> samples(100, -5);
    samples[70] = -900;
    samples[71] = INT32_MIN;
    meter.Measure(samples.data(), 100);
    EXPECT_EQ(meter.lastPeak, 900);
    meter.holds[1] = 0;
    meter.Measure(samples.data(), 50);
    EXPECT_EQ(meter.lastPeak, 5);
    EXPECT_THAT(meter.holds, testing::ElementsAre(900, 5, 900));
}

TEST(RmsDetector, MeasuresWithoutDc) {
    for (const int scale : {1, 256}) {
        std::vector<int32_t> tone = Tone(1000, 10000 * scale), quiet = Tone(1000, 1000 * scale);
        for (int32_t& sample : tone) sample += 2000 * scale;
        CRmsDetector detector;
        detector.samples24 = scale == 256;
        detector.SetWindow(1024);
        for (int done = 0; done < kRate; done += 100)
            detector.ProcessStereo(tone.data() + done, quiet.data() + done, 100);
        EXPECT_NEAR(detector.GetFirstLevel(), 4 * 7071, 300);
        EXPECT_NEAR(detector.GetSecondLevel(), 4 * 707, 30);
    }
}

TEST(SimpleStereoDetector, TellsStereoFromMono) {
    const struct {
        double difference;
        bool stereo, mono;
    } cases[] = {{0, false, true}, {0.02, false, false}, {0.15, false, false}, {0.25, true, false}, {0.5, true, false}};
    for (const auto& each : cases) {
        const std::vector<int32_t> left = signals::ToInt(signals::Noise(2 * kRate, 4000000));
        const std::vector<int32_t> other = signals::ToInt(signals::Noise(2 * kRate, 4000000, 12345));
        std::vector<int32_t> right = left;
        for (size_t i = 0; i < right.size(); ++i)  // side / mid is about half the share of the other signal
            right[i] = static_cast<int32_t>(left[i] + (other[i] - left[i]) * each.difference * std::numbers::sqrt2);
        CSimpleStereoDetector detector;
        detector.Init(true, kRate, 2048);
        for (int done = 0; done + 480 <= 2 * kRate; done += 480)
            detector.Process(left.data() + done, right.data() + done, 480);
        EXPECT_EQ(detector.IsStereo(), each.stereo) << each.difference;
        EXPECT_EQ(detector.IsMono(), each.mono) << each.difference;
    }
}

TEST(Gsad, KnowsTheRhythmOfSpeech) {
    // Four syllables a second: a hiss, a vowel, a pause.
    std::vector<int32_t> speech = Tone(300, 2000000, 4);
    const std::vector<int32_t> hiss = signals::ToInt(signals::Noise(static_cast<int>(speech.size()), 1000000));
    for (size_t i = 0; i < speech.size(); ++i) {
        const size_t part = i % (kRate / 4) * 100 / (kRate / 4);
        if (part < 20) speech[i] = hiss[i];
        if (part >= 60) speech[i] = 0;
    }
    const SpeechJudge talk(speech);
    EXPECT_EQ(talk.results.size(), 200u);  // every 20 ms
    EXPECT_EQ(talk.GetShare(IsSpeech), 1);
    EXPECT_FALSE(IsSpeech(talk.results[48]));  // hasn't heard enough

    std::vector<int32_t> chord = Tone(220, 1000000, 4);
    for (const double frequency : {277.2, 329.6}) {
        const std::vector<int32_t> note = Tone(frequency, 1000000, 4);
        std::transform(chord.begin(), chord.end(), note.begin(), chord.begin(), std::plus());
    }
    const SpeechJudge music(chord);
    EXPECT_EQ(music.GetShare(IsSpeech), 0);
    EXPECT_EQ(music.GetShare([](const GsadResult& result) { return result.quiet; }), 0);

    const SpeechJudge silence(std::vector<int32_t>(4 * kRate));
    EXPECT_EQ(silence.GetShare([](const GsadResult& result) { return result.quiet && result.veryQuiet; }), 1);
    EXPECT_EQ(silence.GetShare(IsSpeech), 0);
}
