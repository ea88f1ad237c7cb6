#include <cmath>
#include <complex>
#include <functional>
#include <numbers>
#include <vector>

#include <gtest/gtest.h>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/buffers/ScratchPool.h"
#include "stereogen/base/windows/FftSpecTable.h"
#include "stereogen/base/windows/WindowMasks.h"
#include "stereogen/encoder/StereoEncoder.h"
#include "stereogen/rds/RdsGenerator.h"
#include "stereogen/rds/RdsInterface.h"
#include "support/Signals.h"

namespace {

constexpr int kRate = 153600;
constexpr int kOrder = 14, kSize = 1 << kOrder, kHop = kSize / 2;
constexpr int kFactor = 4;
constexpr double kFullComposite = 16384;
constexpr double kTwoPi = 2 * std::numbers::pi;

double ToDb(double ratio) {
    return 20 * std::log10(ratio);
}

using Signal = std::function<double(double seconds)>;
Signal Tone(double hz, double level) {
    return [=](double t) { return level * std::sin(kTwoPi * hz * t); };
}
const Signal kSilence = [](double) { return 0.0; };

// Runs a programme block by block through the encoder that makes the tables and one that copies them, as the generator
// does, and adds the frames up to one composite in which 1 is 100 % modulation.
class EncoderBench {
public:
    EncoderBench() : masks_(WindowMasks::Kind::small, kSize) {
        record_.window_masks = &masks_;
        record_.pool = &pool_;
        EXPECT_TRUE(record_.configure(kOrder, kSize, kHop, 1, kRate, false));
        StGen_SetModulatorRate(rds, kRate);
        settings.pilot_enabled = true;
        settings.pilot_level = 9;
    }

    void StartBlock() {
        maker_.settings = encoder.settings = settings;
        maker_.PrepareBlock(record_, rds);
        encoder.CopyBlockTables(record_, maker_);
    }

    // The next frame of the programme; full scale is 1.
    void Frame(int block, const Signal& left, const Signal& right) {
        for (int i = 0; i < kSize; ++i) {
            const double t = static_cast<double>(block * kHop + i) / kRate;
            x[i] = static_cast<float>(left(t) * kFullComposite / 2 * masks_.window[i]);
            y[i] = static_cast<float>(right(t) * kFullComposite / 2 * masks_.window[i]);
        }
    }

    std::vector<double> Compose(int blocks, const Signal& left, const Signal& right) {
        std::vector<double> composite(kHop * (blocks + 1));
        for (int block = 0; block < blocks; ++block) {
            StartBlock();
            Frame(block, left, right);
            encoder.ComposeMpx(3, x.data(), y.data(), kSize / kFactor, kFactor, false);
            for (int i = 0; i < kSize; ++i)
                composite[block * kHop + i] += x[i] * double{masks_.shape_over_window[i]} / kFullComposite;
        }
        composite.resize(kHop * blocks);
        composite.erase(composite.begin(), composite.begin() + kHop);
        return composite;
    }

    const WindowMasks& masks() const { return masks_; }

    EncoderSettings settings;
    RdsGenerator rds;
    StereoEncoder encoder;
    std::vector<float> x = std::vector<float>(kSize + 2), y = x;

private:
    ScratchPool pool_;
    WindowMasks masks_;
    ChainBlockRecord record_;
    StereoEncoder maker_;
};

// Complex amplitude of a line that is a multiple of 10 Hz, over a tenth of a second.
std::complex<double> Line(const std::vector<double>& signal, double hz, int first = 0) {
    constexpr int kSpan = kRate / 10;
    return signals::Line(std::span(signal).subspan(first, kSpan), hz, kRate);
}

struct Receiver {
    std::vector<double> left, right;

    // Synchronous demodulation by a subcarrier that crosses zero upwards where the pilot does.
    explicit Receiver(const std::vector<double>& composite) : left(composite), right(composite) {
        const double pilot_phase = std::arg(Line(composite, 19000)) + std::numbers::pi / 2;
        for (size_t i = 0; i < composite.size(); ++i) {
            const double pilot = kTwoPi * 19000 * static_cast<double>(i) / kRate + pilot_phase;
            const double difference = 2 * std::sin(2 * pilot) * composite[i];
            left[i] += difference;
            right[i] -= difference;
        }
    }
};

}  // namespace

TEST(StereoEncoder, ComposesForAReceiver) {
    for (const double hz : {1000.0, 15000.0}) {
        SCOPED_TRACE(hz);
        EncoderBench bench;
        const std::vector<double> composite = bench.Compose(6, Tone(hz, 0.2), kSilence);

        const std::complex<double> pilot = Line(composite, 19000), later = Line(composite, 19000, kRate / 10);
        EXPECT_NEAR(std::abs(pilot), 0.0900, 0.00002);
        EXPECT_NEAR(std::arg(later / pilot), 0, 1e-4);  // 0.0002 Hz
        EXPECT_LT(ToDb(std::abs(Line(composite, 38000))), -80);
        EXPECT_NEAR(std::abs(Line(composite, hz)), 0.1, 1e-4);

        const Receiver receiver(composite);
        const double separation = ToDb(std::abs(Line(receiver.left, hz)) / std::abs(Line(receiver.right, hz)));
        EXPECT_GT(separation, 80);
        RecordProperty("separation", std::to_string(separation));
    }
}

TEST(StereoEncoder, AddsRds) {
    EncoderBench bench;
    bench.settings.pilot_enabled = false;
    bench.settings.rds_enabled = true;
    bench.settings.rds_level = 4;
    StGen_SetRdsOutputEnabled(bench.rds, true);
    const std::vector<double> composite = bench.Compose(8, kSilence, kSilence);
    constexpr int kSpanOrder = 15, kSpan = 1 << kSpanOrder;
    std::vector<float> span(kSpan + 2);
    double peak = 0;
    for (int i = 0; i < kSpan; ++i) {
        const double sample = composite.at(3 * kHop + i);
        peak = std::max(peak, std::abs(sample));
        span[i] = static_cast<float>(sample * (1 - std::cos(kTwoPi * i / kSpan)));
    }
    EXPECT_NEAR(peak, 0.039, 0.002);
    fft_forward(span.data(), span.data(), kSpanOrder);
    double inside = 0, outside = 0;
    for (int k = 0; k <= kSpan / 2; ++k) {
        const double hz = static_cast<double>(k) * kRate / kSpan;
        (std::abs(hz - 57000) < 2500 ? inside : outside) += std::hypot(span[2 * k], span[2 * k + 1]);
    }
    EXPECT_LT(outside / inside, 1e-3);
}

TEST(StereoEncoder, PilotLevelChangesOverOneBlock) {
    EncoderBench bench;
    const auto last_new_peak = [&] {
        const float* const table = bench.encoder.pilot_rds(false);
        float peak = 0;
        for (int i = kHop - 100; i < kHop; ++i) peak = std::max(peak, table[i] / bench.masks().window[i]);
        return peak / kFullComposite;
    };
    for (int block = 0; block < 3; ++block) bench.StartBlock();
    EXPECT_NEAR(last_new_peak(), 0.09, 1e-4);
    bench.settings.pilot_level = 0;
    bench.StartBlock();
    EXPECT_NEAR(last_new_peak(), 0.09, 1e-4);  // still the block before
    bench.StartBlock();
    EXPECT_LT(last_new_peak(), 0.002);
    bench.StartBlock();
    EXPECT_EQ(last_new_peak(), 0);
}

namespace {

std::vector<float> LowPassed(const float* samples, double hz) {
    std::vector<float> result(samples, samples + kSize);
    result.resize(kSize + 2);
    fft_forward(result.data(), result.data(), kOrder);
    std::fill(result.begin() + 2 * static_cast<int>(hz / kRate * kSize), result.end(), 0.0f);
    fft_inverse(result.data(), result.data(), kOrder);
    return result;
}

double WorstDifference(const std::vector<float>& a, const std::vector<float>& b, int from = 0, int to = kSize) {
    double worst = 0;
    for (int i = from; i < to; ++i) worst = std::max(worst, std::abs(double{a[i]} - b[i]));
    return worst;
}

}  // namespace

TEST(StereoEncoder, DemodulatesWhatItComposed) {
    struct Case {
        const char* what;
        bool mono, use_quadrature;
        double tolerance;
    };
    for (const Case& c : {Case{"stereo", false, false, 0.05}, Case{"with quadrature component", false, true, 0.05},
                          Case{"mono", true, false, 0.05}}) {
        SCOPED_TRACE(c.what);
        EncoderBench bench;
        bench.settings.mono = c.mono;
        bench.settings.keep_subcarrier = !c.mono;
        for (int block = 0; block < 2; ++block) bench.StartBlock();
        bench.Frame(0, Tone(1000, 0.5), c.mono ? Tone(1000, 0.5) : Tone(5000, 0.3));
        const std::vector<float> left = bench.x, right = bench.y;
        std::vector<float> component(kSize);
        for (int i = 0; i < kSize; ++i) {
            component[i] = static_cast<float>(2000 * bench.masks().window[i] * std::sin(kTwoPi * 3000 * i / kRate));
        }
        if (c.use_quadrature) std::copy(component.begin(), component.end(), bench.encoder.quadrature());

        const int count = kSize / kFactor;
        bench.encoder.ComposeMpx(3, bench.x.data(), bench.y.data(), count, kFactor, c.use_quadrature);
        bench.encoder.DemodulateMpx(3, bench.x.data(), bench.y.data(), count, kFactor, c.use_quadrature, 1, false);
        EXPECT_EQ(bench.encoder.quad_used, c.use_quadrature);
        EXPECT_LT(WorstDifference(LowPassed(bench.x.data(), 16000), left), c.tolerance);
        EXPECT_LT(WorstDifference(LowPassed(bench.y.data(), 16000), right), c.tolerance);
        if (c.use_quadrature) {
            const std::vector<float> found(bench.encoder.quadrature(), bench.encoder.quadrature() + kSize);
            EXPECT_LT(WorstDifference(found, component), c.tolerance);
        }
    }
}

TEST(StereoEncoder, LimitsTheQuadratureComponent) {
    EncoderBench bench;
    for (int block = 0; block < 2; ++block) bench.StartBlock();
    const auto measure = [&](float limit) {
        for (int i = 0; i < kSize; ++i) {
            bench.x[i] = bench.encoder.pilot_rds(false)[i] +
                         static_cast<float>(8000 * bench.masks().window[i] * std::cos(kTwoPi * 38000 * i / kRate));
        }
        const std::vector<float> before = bench.x;
        bench.encoder.DemodulateMpx(3, bench.x.data(), bench.y.data(), kSize / kFactor, kFactor, true, limit, true);
        EXPECT_EQ(bench.x, before);
        float peak = 0;
        for (int i = 0; i < kSize; ++i) peak = std::max(peak, std::abs(bench.encoder.quadrature()[i]));
        return peak;
    };
    const float free = measure(1);
    EXPECT_GT(free, 3000);  // the phase of the carriers decides how much of it is in quadrature
    EXPECT_NEAR(measure(0.1f), 11585 * 0.1, 60);
}

TEST(StereoEncoder, HalvesAgreeWithTheWholeBlock) {
    EncoderBench bench;
    for (int block = 0; block < 2; ++block) bench.StartBlock();
    bench.encoder.prepare_halves();
    bench.Frame(0, Tone(1000, 0.5), Tone(5000, 0.3));
    std::vector<float> halves = bench.x, right = bench.y;
    const int count = kSize / kFactor;
    bench.encoder.ComposeMpx(3, bench.x.data(), bench.y.data(), count, kFactor, false);
    for (const int part : {1, 2}) bench.encoder.ComposeMpx(part, halves.data(), right.data(), count, kFactor, false);
    constexpr int kFade = 128;
    EXPECT_EQ(WorstDifference(halves, bench.x, kFade, kSize - kFade), 0);
    // The head of the first half continues its end, as a circular transform sees it.
    for (int i = 0; i < kFade / 4; ++i)
        EXPECT_FLOAT_EQ(bench.encoder.subcarrier(true)[i], bench.encoder.subcarrier(false)[kSize / 2 + i]);
}

TEST(StereoEncoder, ShapesTheSidebands) {
    struct Case {
        int mode;
        double hz, upper;  // share of the upper sideband; the lower one has the rest
    };
    // In the middle of the fall the upper one stands at 0.5^1.5.
    for (const Case& c : {Case{4, 1000, 0}, Case{4, 14000, 0}, Case{1, 100, 1}, Case{1, 5000, 0}, Case{3, 5000, 1},
                          Case{3, 14000, 0}, Case{2, 6580, std::pow(0.5, 1.5)}}) {
        SCOPED_TRACE(testing::Message() << "mode " << c.mode << ", " << c.hz << " Hz");
        EncoderBench bench;
        bench.settings.shapes_sidebands = true;
        bench.settings.shaping_mode = c.mode;
        const std::vector<double> composite = bench.Compose(6, Tone(c.hz, 0.2), kSilence);
        EXPECT_NEAR(std::abs(Line(composite, 38000 + c.hz)) / 0.05, c.upper, 0.02);
        EXPECT_NEAR(std::abs(Line(composite, 38000 - c.hz)) / 0.05, 2 - c.upper, 0.02);
        const Receiver receiver(composite);
        EXPECT_GT(ToDb(std::abs(Line(receiver.left, c.hz)) / std::abs(Line(receiver.right, c.hz))), 40);
    }
}

TEST(StereoEncoder, QuadratureComponentIsWholeAgainAfterTheBlocks) {
    EncoderBench bench;
    Remembered<StereoEncoder::QuadratureTail> tail;
    const auto wanted = [](int i) { return 1000 * std::sin(kTwoPi * 500 * i / kRate); };
    for (int block = 0; block < 3; ++block) {
        bench.StartBlock();
        for (int i = 0; i < kSize; ++i)
            bench.encoder.quadrature()[i] = static_cast<float>(bench.masks().window[i] * wanted(block * kHop + i));
        bench.encoder.quad_used = true;
        bench.encoder.FilterQuadratureOverlap(tail, {});
        if (block == 0) continue;
        for (int i = 0; i < kHop; i += 10)
            ASSERT_NEAR(bench.encoder.overlapped_quadrature()[i], wanted(block * kHop + i), 0.5) << i;
    }
}
