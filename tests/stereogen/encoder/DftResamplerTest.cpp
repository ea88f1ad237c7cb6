#include <algorithm>
#include <array>
#include <cmath>
#include <complex>
#include <functional>
#include <memory>
#include <numbers>
#include <numeric>
#include <ostream>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/buffers/ScratchPool.h"
#include "stereogen/base/windows/WindowMasks.h"
#include "stereogen/encoder/StereoEncoder.h"
#include "stereogen/idle/encoder/OutputResampler.h"
#include "stereogen/idle/modules/OutputEmphasis.h"
#include "stereogen/rds/RdsGenerator.h"
#include "stereogen/rds/RdsInterface.h"
#include "support/Signals.h"

namespace {

struct Rates {
    float input_rate;
    int decimation;  // of the input before the chain
    int length;      // of a frame at the decimated rate
    float chain_rate;
    int oversampling = 4;

    int order() const { return 12 + (decimation == 4 ? 2 : decimation - 1); }
};

void PrintTo(const Rates& rates, std::ostream* out) {
    *out << rates.input_rate << " Hz";
}

constexpr double kFullScale = 32768;
constexpr int kChainLength = 4096, kChainOrder = 12;

// The frame geometries of one processing thread, and frames that overlap by half.
class ResamplerTest : public testing::TestWithParam<Rates> {
protected:
    ResamplerTest() {
        const Rates r = GetParam();
        in_.bind(scratch_);
        out_.bind(scratch_);
        Configure(input_, r.order(), r.length * r.decimation, r.input_rate);
        Configure(decimated_, 12, r.length, r.input_rate / static_cast<float>(r.decimation));
        Configure(chain_, kChainOrder, kChainLength, r.chain_rate);
        Configure(oversampled_, 14, kChainLength * 4, r.chain_rate * 4);
        Configure(composite_, 14, r.length * 4, r.input_rate / static_cast<float>(r.decimation) * 4);
    }

    void Configure(ChainBlockRecord& record, int order, int length, float rate) {
        masks_.push_back(std::make_unique<WindowMasks>(WindowMasks::Kind::small, 25088));
        record.window_masks = masks_.back().get();
        record.pool = &pool_;
        ASSERT_TRUE(record.configure(order, length, length / 2, 1, rate, false));
    }

    // Runs a signal through both directions and adds the outgoing frames up.
    using Signal = std::function<double(int channel, int sample)>;
    std::array<std::vector<double>, 2> RoundTrip(
        const Signal& signal, int frames, const ChainBlockRecord& outgoing, const OutputResampler::OutputStage& stage,
        const std::function<void()>& before_frame = [] {}) {
        AlignedFloats buffers(2 * DftResampler::kOutsideRowFloats), rows(2 * ScratchPool::kRowFloats);
        AlignedFloats working(2 * DftResampler::kOutsideRowFloats), output(2 * DftResampler::kOutsideRowFloats);
        std::array<std::vector<double>, 2> sum;
        for (auto& channel : sum) channel.resize((frames + 1) * outgoing.hop);
        EXPECT_TRUE(in_.plan(decimated_.block_total) && out_.plan(outgoing.block_total));
        for (int frame = 0; frame < frames; ++frame) {
            for (int c = 0; c < 2; ++c) {
                float* const samples = buffers.data() + c * DftResampler::kOutsideRowFloats;
                for (int i = 0; i < input_.block_total; ++i) {
                    samples[i] = static_cast<float>(signal(c, frame * input_.hop + i));
                }
            }
            before_frame();
            in_.resample_in(input_, decimated_, chain_, buffers.data(), 2, rows.data());
            if (frame == 1) chain_frame_.assign(rows.data(), rows.data() + kChainLength);
            out_.resample_out(chain_, decimated_, oversampled_, outgoing, rows.data(), working.data(), output.data(), 2,
                              stage);
            const bool corrected = stage.correct_response || stage.emphasis;
            for (int c = 0; c < 2; ++c) {
                const float* const out = (corrected ? output : working).data() + c * DftResampler::kOutsideRowFloats;
                for (int i = 0; i < outgoing.block_total; ++i) sum[c][frame * outgoing.hop + i] += out[i];
            }
        }
        return sum;
    }

    ScratchSet scratch_;
    ScratchPool pool_;
    DftResampler in_;
    OutputResampler out_;
    std::vector<std::unique_ptr<WindowMasks>> masks_;
    ChainBlockRecord input_, decimated_, chain_, oversampled_, composite_;
    std::vector<float> chain_frame_;
};

double Tone(double hz, double rate, int sample) {
    return std::sin(2 * std::numbers::pi * hz * sample / rate);
}

double Decibels(double ratio) {
    return 20 * std::log10(ratio);
}

}  // namespace

TEST_P(ResamplerTest, GivesBackWhatCameIn) {
    const double rate = input_.sample_rate;
    const auto signal = [rate](int channel, int sample) {
        return channel == 0 ? 10000 * (Tone(1000, rate, sample) + Tone(15000, rate, sample))
                            : 10000 * Tone(5000, rate, sample);
    };
    constexpr int kFrames = 5;
    const auto out = RoundTrip(signal, kFrames, input_, {});
    double worst = 0;
    for (int c = 0; c < 2; ++c) {
        for (int i = input_.hop; i < kFrames * input_.hop; ++i) {
            worst = std::max(worst, std::abs(out[c][i] - signal(c, i)));
        }
    }
    RecordProperty("residue_db", std::to_string(Decibels(worst / 10000)));
    EXPECT_LT(Decibels(worst / 10000), -100);

    // On the chain's side the same tone stands at the chain's rate, under the window.
    const int start = static_cast<int>(std::lround(double(input_.hop) * chain_.sample_rate / rate));
    worst = 0;
    for (int i = 0; i < kChainLength; ++i) {
        const double expected =
            10000 * chain_.window_masks->window[i] *
            (Tone(1000, chain_.sample_rate, start + i) + Tone(15000, chain_.sample_rate, start + i));
        worst = std::max(worst, std::abs(chain_frame_[i] - expected));
    }
    EXPECT_LT(Decibels(worst / 10000), -60);  // the windows lie half a sample apart
}

// Amplitudes of lines at multiples of 50 Hz, and what is left without them, over 20 ms.
class Lines {
public:
    Lines(const double* samples, double rate)
        : samples_(samples, samples + std::lround(rate / 50)),
          rate_(rate),
          rest_(std::inner_product(samples_.begin(), samples_.end(), samples_.begin(), 0.0)) {}

    double Take(double hz) {
        const double level = std::abs(signals::Line(samples_, hz, rate_));
        rest_ -= level * level / 2 * static_cast<double>(samples_.size());
        return level;
    }

    double GetRestDb() const {
        return 10 * std::log10(std::max(rest_, 1e-30) * 2 / static_cast<double>(samples_.size()));
    }

private:
    std::vector<double> samples_;
    double rate_;
    double rest_;
};

TEST_P(ResamplerTest, MakesTheComposite) {
    RdsGenerator rds;
    StGen_SetModulatorRate(rds, oversampled_.sample_rate);
    StereoEncoder encoder;
    encoder.settings.pilot_enabled = true;
    encoder.settings.pilot_level = 9;
    TestSignalSettings test_settings;
    TestSignalGenerator test_signals(test_settings);

    const auto left_only = [rate = input_.sample_rate](int channel, int sample) {
        return channel == 0 ? 0.2 * kFullScale * Tone(1000, rate, sample) : 0;
    };
    const auto before_frame = [&] { encoder.PrepareBlock(oversampled_, rds); };
    const OutputResampler::OutputStage stage{.encoder = &encoder, .test_signals = &test_signals};
    const auto measure = [&] {
        auto out = RoundTrip(left_only, 5, composite_, stage, before_frame);
        EXPECT_EQ(out[0], out[1]);
        for (double& sample : out[0]) sample /= kFullScale;
        return Lines(out[0].data() + 2 * composite_.hop, composite_.sample_rate);
    };

    Lines programme = measure();
    EXPECT_NEAR(programme.Take(1000), 0.1, 1e-4);
    EXPECT_NEAR(programme.Take(19000), 0.09, 1e-4);
    EXPECT_NEAR(programme.Take(37000), 0.05, 1e-4);
    EXPECT_NEAR(programme.Take(39000), 0.05, 1e-4);
    RecordProperty("rest_db", std::to_string(programme.GetRestDb()));
    EXPECT_LT(programme.GetRestDb(), -80);

    test_settings.osc_on = true;
    test_settings.osc_freq = 400;
    Lines tone = measure();
    EXPECT_NEAR(tone.Take(400), 1, 1e-3);
    EXPECT_LT(tone.GetRestDb(), -80);
}

INSTANTIATE_TEST_SUITE_P(InputRates, ResamplerTest,
                         testing::Values(Rates{32000, 1, 4096, 32000}, Rates{44100, 1, 4704, 38400},
                                         Rates{48000, 1, 5120, 38400}, Rates{96000, 2, 5120, 38400},
                                         Rates{192000, 4, 5120, 38400}));

// At 32 kHz the chain has the frames of the input.
class EqualFramesTest : public ResamplerTest {};

TEST_P(EqualFramesTest, CorrectsTheOutput) {
    EmphasisSettings emphasis_settings;
    EmphasisFilter128k emphasis(true, emphasis_settings);
    TestSignalSettings test_settings;
    std::fill(std::begin(test_settings.cal_gain), std::end(test_settings.cal_gain), 0.5f);
    TestSignalGenerator test_signals(test_settings);
    RdsGenerator rds;
    StereoEncoder encoder;
    const auto mono = [rate = input_.sample_rate](int, int sample) {
        return 0.1 * kFullScale * Tone(10000, rate, sample);
    };
    const OutputResampler::OutputStage stage{
        .encoder = &encoder, .test_signals = &test_signals, .correct_response = true, .emphasis = &emphasis};
    const auto out = RoundTrip(mono, 5, composite_, stage, [&] { encoder.PrepareBlock(oversampled_, rds); });
    Lines lines(out[1].data() + 2 * composite_.hop, composite_.sample_rate);
    EXPECT_NEAR(Decibels(lines.Take(10000) / kFullScale / 0.05), 10.36, 0.01);
}

INSTANTIATE_TEST_SUITE_P(InputRate, EqualFramesTest, testing::Values(Rates{32000, 1, 4096, 32000}));
