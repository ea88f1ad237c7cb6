#include <ebur128.h>
#include <gtest/gtest.h>

#include "glisseo/loudness/Itu1770.h"
#include "support/Signals.h"

namespace {

using namespace signals;

constexpr int kRate = 48000;
constexpr size_t kShortTerm = 0, kIntegrated = 3, kMomentary = 9;

Itu1770Settings StereoSettings() {
    Itu1770Settings settings;
    settings.channels = 2;
    settings.samples24 = true;
    settings.windowMs[kIntegrated] = Itu1770Settings::kGated;
    return settings;
}

// Any number of equally long channels, in blocks.
void Feed(CItu1770& meter, const std::vector<std::vector<int32_t>>& channels, int blockLength = 480) {
    const int length = static_cast<int>(channels[0].size());
    std::vector<const int32_t*> pointers(channels.size());
    for (int start = 0; start < length; start += blockLength) {
        for (size_t i = 0; i < channels.size(); ++i) pointers[i] = channels[i].data() + start;
        meter.Process(pointers.data(), static_cast<int>(pointers.size()), std::min(blockLength, length - start));
    }
}

std::vector<int32_t> Tone(double dbfs, double seconds, double frequency = 1000, int rate = kRate) {
    return ToInt(Sine(static_cast<int>(seconds * rate), frequency, rate, 8388607 * std::pow(10, dbfs / 20)));
}

// Another meter on the same signal.
class CPeer {
public:
    explicit CPeer(int rate) : state_(ebur128_init(2, static_cast<unsigned>(rate), kMode)) {}
    ~CPeer() { ebur128_destroy(&state_); }
    CPeer(const CPeer&) = delete;
    CPeer& operator=(const CPeer&) = delete;

    void Feed(const std::vector<int32_t>& left, const std::vector<int32_t>& right) {
        std::vector<double> frames;
        for (size_t i = 0; i < left.size(); ++i)
            for (const int32_t sample : {left[i], right[i]}) frames.push_back(sample / 8388608.0);
        ebur128_add_frames_double(state_, frames.data(), left.size());
    }
    double Get(int (*query)(ebur128_state*, double*)) {
        double value = 0;
        EXPECT_EQ(query(state_, &value), EBUR128_SUCCESS);
        return value;
    }

private:
    static constexpr int kMode = EBUR128_MODE_I | EBUR128_MODE_LRA | EBUR128_MODE_S;
    ebur128_state* state_;
};

Itu1770MeterData NewestRecord(CItu1770& meter) {
    Itu1770MeterData record{};
    meter.Read(record);
    return record;
}

struct Part {
    double dbfs, seconds;
};
struct Programme {
    const char* name;
    std::vector<Part> parts;
    double integrated, range;  // negative range: not asked for
};

// The stereo signals of EBU Tech 3341 (1 to 5) and Tech 3342 (1 to 4).
TEST(Itu1770, ReadsTheEbuTestSignals) {
    const std::vector<Programme> programmes = {
        {"3341-1", {{-23, 20}}, -23, -1},
        {"3341-2", {{-33, 20}}, -33, -1},
        {"3341-3", {{-36, 10}, {-23, 60}, {-36, 10}}, -23, -1},
        {"3341-4", {{-72, 10}, {-36, 10}, {-23, 60}, {-36, 10}, {-72, 10}}, -23, -1},
        {"3341-5", {{-26, 20}, {-20, 20.1}, {-26, 20}}, -23, -1},
        {"3342-1", {{-20, 20}, {-30, 20}}, 0, 10},
        {"3342-2", {{-20, 20}, {-15, 20}}, 0, 5},
        {"3342-3", {{-40, 20}, {-20, 20}}, 0, 20},
        {"3342-4", {{-50, 20}, {-35, 20}, {-20, 20}, {-35, 20}, {-50, 20}}, 0, 15},
    };
    for (const Programme& programme : programmes) {
        SCOPED_TRACE(programme.name);
        CItu1770 meter;
        meter.Init(StereoSettings());
        for (const Part& part : programme.parts) {
            const std::vector<int32_t> tone = Tone(part.dbfs, part.seconds);
            Feed(meter, {tone, tone});
        }
        if (programme.integrated < 0) {
            EXPECT_NEAR(meter.GetValue(kIntegrated), programme.integrated, 0.1);
        }
        if (programme.range >= 0) {
            const EbuLraResult result = NewestRecord(meter).loudnessRange;
            EXPECT_TRUE(result.valid);
            EXPECT_NEAR(result.range, programme.range, 1);
        }
    }
}

// Tech 3341, case 6: surround channels count 1.5 dB more.
TEST(Itu1770, WeighsChannels) {
    Itu1770Settings settings = StereoSettings();
    settings.channels = 5;
    settings.loudnessWeights[3] = settings.loudnessWeights[4] = 4871;
    CItu1770 meter;
    meter.Init(settings);
    Feed(meter, {Tone(-28, 20), Tone(-28, 20), Tone(-24, 20), Tone(-30, 20), Tone(-30, 20)});
    EXPECT_NEAR(meter.GetValue(kIntegrated), -23, 0.1);
    EXPECT_NEAR(meter.GetValue(kMomentary), -23, 0.1);
}

// Whatever the sample rate, the block length (also when it changes) and the sample width.
TEST(Itu1770, ReadingsDoNotDependOnTheFormat) {
    for (const int rate : {32000, 44100, 48000, 192000}) {
        for (const double frequency : {40.0, 1000.0, 10000.0}) {
            SCOPED_TRACE(testing::Message() << rate << " Hz, tone of " << frequency);
            const std::vector<int32_t> tone = Tone(-23, 0.5, frequency, rate);
            CPeer peer(rate);
            peer.Feed(tone, tone);
            const double expected = peer.Get(ebur128_loudness_momentary);
            Itu1770Settings settings = StereoSettings();
            settings.sampleRate = rate;
            CItu1770 meter;
            meter.Init(settings);
            for (const int blockLength : {1024, 64, 333}) {
                Feed(meter, {tone, tone}, blockLength);
                EXPECT_NEAR(meter.GetValue(kMomentary), expected, 0.2) << blockLength;
            }
            settings.samples24 = false;
            meter.Init(settings);
            std::vector<int32_t> narrow = tone;
            for (int32_t& sample : narrow) sample /= 256;
            Feed(meter, {narrow, narrow});
            EXPECT_NEAR(meter.GetValue(kMomentary), expected, 0.2);
        }
    }
}

// Speech-like and music-like noise with pauses and steps, beside another meter.
TEST(Itu1770, AgreesWithLibebur128) {
    constexpr int kLength = 40 * kRate;
    CItu1770 meter;
    meter.Init(StereoSettings());
    std::vector<float> left = Noise(kLength, 1, 5), right = Noise(kLength, 1, 6);
    float lowLeft = 0, lowRight = 0;
    for (size_t i = 0; i < left.size(); ++i) {
        const double seconds = static_cast<double>(i) / kRate;
        const double syllables = std::pow(std::sin(std::numbers::pi * 3.1 * seconds), 2);
        const double level =
            std::pow(10, (-14 + 8 * std::sin(seconds / 4)) / 20) * (std::fmod(seconds, 15) < 1 ? 0.003 : 1);
        const float gain = static_cast<float>(6000000 * level * (0.2 + syllables));
        lowLeft += 0.15f * (left[i] - lowLeft);
        lowRight += 0.15f * (right[i] - lowRight);
        left[i] = (lowLeft + 0.05f * left[i]) * gain;
        right[i] = (0.6f * lowLeft + 0.4f * lowRight) * gain;
    }
    const std::vector<std::vector<int32_t>> channels = {ToInt(left), ToInt(right)};
    CPeer peer(kRate);
    peer.Feed(channels[0], channels[1]);
    Feed(meter, channels);
    EXPECT_NEAR(meter.GetValue(kIntegrated), peer.Get(ebur128_loudness_global), 0.1);
    EXPECT_NEAR(meter.GetValue(kMomentary), peer.Get(ebur128_loudness_momentary), 0.1);
    EXPECT_NEAR(meter.GetValue(kShortTerm), peer.Get(ebur128_loudness_shortterm), 0.1);
    EXPECT_NEAR(NewestRecord(meter).loudnessRange.range, peer.Get(ebur128_loudness_range), 0.3);
}

// Tech 3341, cases 15 to 18: sines whose samples miss the peaks. The scale lies 0.3 dB low.
TEST(Itu1770, FindsPeaksBetweenSamples) {
    Itu1770Settings settings = StereoSettings();
    settings.channels = 1;
    settings.truePeak = true;
    const double cases[][2] = {{4, 0}, {4, 45}, {6, 60}, {8, 67.5}};  // samples a cycle, phase in degrees
    for (const auto& [cycle, degrees] : cases) {
        CItu1770 meter;
        meter.Init(settings);
        std::vector<int32_t> tone(kRate);
        for (size_t i = 0; i < tone.size(); ++i)  // faded in: a sudden start has peaks of its own
            tone[i] =
                static_cast<int32_t>(std::min(1.0, static_cast<double>(i) / 4800) * 4194304 *
                                     std::sin(2 * std::numbers::pi * (static_cast<double>(i) / cycle + degrees / 360)));
        Feed(meter, {tone});
        EXPECT_NEAR(meter.GetValue(-4), -6.3, 0.1) << cycle << " samples, " << degrees << " degrees";
    }
}

TEST(Itu1770, AResetInTheMiddleOfAToneMakesNoPeak) {
    Itu1770Settings settings = StereoSettings();
    settings.channels = 1;
    settings.truePeak = true;
    settings.peakDecay.back() = 16384;  // it never falls
    CItu1770 meter;
    meter.Init(settings);
    for (int cut = 0; cut < 48; cut += 3) {  // wherever in the wave
        Feed(meter, {Tone(-6, 0.1)});
        meter.Reset();
        const std::vector<int32_t> tone = Tone(-20, 0.1);
        Feed(meter, {{tone.begin() + cut, tone.end()}});
        EXPECT_NEAR(meter.GetValue(-4), -20.3, 0.1) << cut;
    }
}

TEST(Itu1770, PeaksFallAndOversLast) {
    Itu1770Settings settings = StereoSettings();
    settings.overCount = 3;
    CItu1770 meter;
    meter.Init(settings);
    std::vector<int32_t> block(480), quiet(480);
    block[478] = 1 << 22;
    Feed(meter, {block, quiet});
    EXPECT_NEAR(meter.GetValue(-3), -6.02, 0.01);
    Feed(meter, {quiet, quiet});
    EXPECT_LT(meter.GetValue(-3), -140);
    EXPECT_NEAR(meter.GetValue(-1), -6.02, 0.01);
    EXPECT_NEAR(meter.GetValue(-4), -6.02, 0.01);
    for (int i = 0; i < 100; ++i) Feed(meter, {quiet, quiet});
    EXPECT_LT(meter.GetValue(-1), -6.1);
    EXPECT_NEAR(meter.GetValue(-4), -6.02, 0.01);

    // Two samples at the end of one block and one at the start of the next.
    block[478] = block[479] = -8388608;
    Feed(meter, {block, quiet});
    EXPECT_FALSE(NewestRecord(meter).anyOver);
    quiet[0] = 8388607;
    Feed(meter, {quiet, block});
    Itu1770MeterData record = NewestRecord(meter);
    EXPECT_TRUE(record.anyOver && record.overs[0]);
    EXPECT_FALSE(record.overs[1]);

    EXPECT_EQ(meter.GetOverStamp(), 0u);
    CItu1770::SetOver(&meter, 1, true);
    EXPECT_NE(meter.GetOverStamp(), 0u);
    CItu1770::SetOver(&meter, 1, false);
    CItu1770::SetOver(nullptr, 0, true);
    Feed(meter, {std::vector<int32_t>(480), std::vector<int32_t>(480)});
    EXPECT_FALSE(NewestRecord(meter).overs[1]);
}

TEST(Itu1770, PeaksFallAsFastInAnyBlocks) {
    for (const int blockLength : {16, 100, 480, 1024, 8000}) {
        CItu1770 meter;
        meter.Init(StereoSettings());
        std::vector<int32_t> pulse(kRate);
        pulse[0] = 1 << 22;
        Feed(meter, {pulse, pulse}, blockLength);
        EXPECT_NEAR(meter.GetValue(-1), -6.02 - 2.5, 0.2) << blockLength;  // after the hold of 0.1 s
    }
}

TEST(Itu1770, WindowsStopAndStartAgain) {
    Itu1770Settings settings = StereoSettings();
    settings.windowMs[4] = Itu1770Settings::kSinceReset;
    CItu1770 meter;
    meter.Init(settings);
    const std::vector<int32_t> loud = Tone(-20, 5), quiet = Tone(-40, 5);
    Feed(meter, {loud, loud});
    EXPECT_NEAR(meter.GetValue(4), -20, 0.1);
    meter.runFlags[kMomentary] = false;
    Feed(meter, {quiet, quiet});
    EXPECT_NEAR(meter.GetValue(kMomentary), -20, 0.1);
    EXPECT_NEAR(meter.GetValue(kShortTerm), -40, 0.1);
    EXPECT_NEAR(meter.GetValue(4), -23, 0.1);
    meter.runFlags[kMomentary] = true;
    meter.Reset();
    EXPECT_EQ(meter.GetValue(kIntegrated), -144);
    EXPECT_FALSE(NewestRecord(meter).hasData);
    Feed(meter, {quiet, quiet});
    EXPECT_NEAR(meter.GetValue(kIntegrated), -40, 0.1);
    EXPECT_NEAR(meter.GetValue(4), -40, 0.1);
    EXPECT_EQ(NewestRecord(meter).windows[kMomentary].total / 10, -400);
}

}  // namespace
