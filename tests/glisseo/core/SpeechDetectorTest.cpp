#include <gtest/gtest.h>

#include "CoreBench.h"
#include "glisseo/core/GlisseoGsad.h"
#include "support/WaitUntil.h"

namespace {

// Syllables with pauses between them.
std::vector<int32_t> Talk(double hz) {
    std::vector<int32_t> signal = Tone(4, hz, -10);
    for (size_t i = 0; i < signal.size(); ++i)
        if (i % (kRate / 4) >= kRate / 8) signal[i] /= 8;
    return signal;
}

void Feed(CSpeechDetector& detector, const Rows& rows) {
    RunInBlocks(rows, 0, kBlock, [&](auto in, auto, int count) { detector.Feed(in, count); });
}

bool SaysSpeech(CSpeechDetector& detector) {
    SpeechDetectorMeterData record{};
    detector.Read(record, 1);
    return record.speech;
}

}  // namespace

TEST(SpeechDetector, TellsTheCoreOfAMonoVoiceAndNeverOfStereo) {
    CoreSetup setup;
    setup.settings.speechDetection = kSpeechAuto;
    const auto core = setup.Start();
    CGlisseoGSAD detector;
    detector.Configure({.cores = {core.get()}});
    for (const bool isMono : {true, false}) {
        Feed(detector, {Talk(900), Talk(isMono ? 900 : 1300)});
        PlayStereo(*core, std::vector<int32_t>(kBlock));
        glisseoMeterDataTag record{};
        core->ReadMeters(record);
        EXPECT_EQ(record.speech, isMono);
    }
}

TEST(SpeechDetector, AMonoVerdictOutlastsABreath) {
    CGlisseoGSAD detector;
    detector.Configure({.samples24 = true});
    Feed(detector, {Tone(2, 900, -10), Tone(2, 900, -10)});
    const auto after = [&detector](int frames, GsadResult result) {
        for (int i = 0; i < frames; ++i) detector.OnVadResult(result);
        Feed(detector, {{1000}, {1000}});
        return SaysSpeech(detector);
    };
    EXPECT_FALSE(after(10, {GsadResult::kSpeech}));
    EXPECT_TRUE(after(1, {GsadResult::kSpeech}));
    EXPECT_TRUE(after(100, {GsadResult::kNoSpeech, true}));
    EXPECT_FALSE(after(1, {GsadResult::kNoSpeech}));
    EXPECT_TRUE(after(11, {GsadResult::kSpeech}));
    EXPECT_FALSE(after(1, {GsadResult::kSpeech, true, true}));
}

TEST(SpeechDetector, OnItsOwnThreadItHearsSurroundWithoutTheLfe) {
    CGlisseoGSAD detector;
    detector.Configure({.threaded = true, .channels = 6, .samples24 = true});
    Rows rows(6, std::vector<int32_t>(4 * kRate));
    rows[2] = Talk(900);
    rows[3] = Tone(4, 60, 0);
    int done = 0;
    EXPECT_TRUE(WaitUntil([&] {
        detector.Feed(Pointers(rows, done).data(), 1000);
        done = (done + 1000) % (4 * kRate);
        return SaysSpeech(detector);
    }));
}
