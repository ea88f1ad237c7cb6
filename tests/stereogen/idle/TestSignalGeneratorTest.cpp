#include <algorithm>
#include <cmath>
#include <complex>
#include <numbers>
#include <vector>

#include <gtest/gtest.h>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/buffers/ScratchPool.h"
#include "stereogen/base/windows/WindowMasks.h"
#include "stereogen/idle/modules/TestSignalGenerator.h"
#include "support/Signals.h"

namespace {

constexpr double kCycle = 2 * std::numbers::pi;
constexpr int kGeneratorRate = 128000;
constexpr int kFrameSize = 16384, kFrameHop = kFrameSize / 2;
constexpr int kRow = TestSignalGenerator::kOutsideRowFloats;

std::complex<double> Line(const std::vector<double>& signal, double hz) {
    return signals::Line(std::span(signal).subspan(kFrameHop, kGeneratorRate / 10), hz, kGeneratorRate);
}

// Adds the frames of some blocks up as the output stage does.
class Output {
public:
    Output() : masks_(WindowMasks::Kind::small, kFrameSize), buffers_(2 * kRow) {
        record.window_masks = &masks_;
        record.pool = &pool_;
        EXPECT_TRUE(record.configure(14, kFrameSize, kFrameHop, 1, kGeneratorRate, false));
    }

    template <class WriteFrame>
    std::vector<double> Run(int blocks, int channel, const WriteFrame& write) {
        std::vector<double> sum(kFrameHop * (blocks + 1));
        for (int block = 0; block < blocks; ++block) {
            write(record, buffers_.data());
            for (int i = 0; i < kFrameSize; ++i)
                sum[block * kFrameHop + i] += double{masks_.shape_over_window[i]} * buffers_[channel * kRow + i];
        }
        return sum;
    }

    ChainBlockRecord record;

private:
    ScratchPool pool_;
    WindowMasks masks_;
    std::vector<float> buffers_;
};

}  // namespace

TEST(TestSignalGenerator, OscillatorIsOneCleanLine) {
    TestSignalSettings settings;
    settings.osc_on = true;
    TestSignalGenerator generator(settings);
    Output output;
    const auto signal = output.Run(5, 1, [&](const ChainBlockRecord& record, float* buffers) {
        generator.add_oscillator(record, buffers, 2, record.block_total, record.ring_offset, 0.5f);
    });
    const std::complex<double> tone = Line(signal, 400);
    EXPECT_NEAR(std::abs(tone), 32767 / 2.0, 1);
    double rest = 0;
    for (int i = kFrameHop; i < 5 * kFrameHop; ++i)
        rest = std::max(
            rest,
            std::abs(signal[i] - (tone * std::polar(1.0, kCycle * 400 * (i - kFrameHop) / kGeneratorRate)).real()));
    EXPECT_LT(rest / std::abs(tone), 1e-4);
}

TEST(TestSignalGenerator, CalibrationToneGoesWhereItIsRouted) {
    struct Case {
        int routing, tone;
        double hz, right;
    };
    for (const Case& c : {Case{1, 11, 19000, 1}, Case{2, 11, 19000, 0}, Case{3, 7, 1280, -1}, Case{3, 13, 10000, -1},
                          Case{1, 13, 28000, 1}}) {
        SCOPED_TRACE(testing::Message() << "routing " << c.routing << ", tone " << c.tone);
        TestSignalSettings settings;
        settings.routing = c.routing;
        settings.tone_index = c.tone;
        std::complex<double> lines[2];
        for (const int channel : {0, 1}) {
            TestSignalGenerator generator(settings);
            const auto signal = Output().Run(4, channel, [&](const ChainBlockRecord& record, float* buffers) {
                EXPECT_TRUE(generator.add_calibration_tone(record, buffers, 2, 0.25f));
            });
            lines[channel] = Line(signal, c.hz);
        }
        EXPECT_NEAR(std::abs(lines[0]), 32767 / 4.0, 1);
        EXPECT_LT(std::abs(lines[1] - lines[0] * c.right), 1);
    }
}

TEST(TestSignalGenerator, WaveformsStayInRange) {
    for (int waveform = 0; waveform <= 12; ++waveform) {
        for (const float hz : {0.5f, 50.0f, 1000.0f, 3000.0f}) {
            SCOPED_TRACE(testing::Message() << "waveform " << waveform << ", " << hz << " Hz");
            TestSignalSettings settings;
            settings.waveform = waveform;
            settings.osc_freq = hz;
            TestSignalGenerator generator(settings);
            const int count = std::max(kGeneratorRate / 10, static_cast<int>(kGeneratorRate / hz));
            double sum = 0, low = 0, high = 0;
            for (int i = 0; i < count; ++i) {
                const double sample = generator.oscillator_sample(kGeneratorRate) / 32767.0;
                sum += sample;
                low = std::min(low, sample);
                high = std::max(high, sample);
            }
            EXPECT_NEAR(high, 1, 0.05);
            EXPECT_NEAR(low, -1, 0.05);
            EXPECT_NEAR(sum / count, 0, 0.06);
        }
    }
}

TEST(TestSignalGenerator, CorrectsGainAndPhase) {
    TestSignalSettings settings;
    settings.cal_gain[10] = 0.5f;   // 19 kHz
    settings.cal_phase[10] = 0.5f;  // a quarter turn back
    TestSignalGenerator generator(settings);
    std::vector<float> in(kFrameSize), out(kFrameSize + 2);
    const auto response = [&](double hz) {
        for (int i = 0; i < kFrameSize; ++i)
            in[i] = static_cast<float>(1000 * std::cos(kCycle * hz / kGeneratorRate * i));
        generator.correct_response(14, kGeneratorRate, in.data(), out.data());
        return signals::Line(std::span(out).first(kFrameSize), hz, kGeneratorRate) / 1000.0;
    };
    EXPECT_LT(std::abs(response(1000) - 1.0), 1e-3);
    EXPECT_LT(std::abs(response(19000) - std::complex(0.0, -0.5)), 1e-3);
    EXPECT_LT(std::abs(response(21000) - std::polar(0.75, -std::numbers::pi / 4)), 1e-3);
    EXPECT_LT(std::abs(response(57000) - 1.0), 1e-3);
    settings.routing = 4;
    EXPECT_LT(std::abs(response(28000) - 2.0), 1e-3);
    EXPECT_LT(std::abs(response(48000)), 1e-3);
}
