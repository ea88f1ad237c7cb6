#include <deque>
#include <limits>

#include "stereogen/clip/ChainBlockBench.h"
#include "stereogen/idle/modules/power/MpxPowerLimiter.h"
#include "support/AllocationCounter.h"
#include "support/Signals.h"

namespace {

using Sample = std::complex<float>;
using Samples = std::vector<Sample>;
using signals::Db;

constexpr int kSize = ChainBlockBench::kSize, kHop = ChainBlockBench::kHop;
constexpr int kRate = 38400, kBlocksAMinute = 60 * kRate / kHop;
constexpr float kReference = 5869.854f;  // rms of a sine of 19 kHz deviation

// Cuts a programme into windowed blocks, and joins what a step makes of them.
class Stream {
public:
    Stream() { EXPECT_TRUE(FftSpecTable::setup()); }

    // Takes a hop, and returns the one before.
    template <class Step>
    Samples Next(const Samples& hop, Step&& step) {
        Samples block(kSize), finished(kHop);
        const WindowMasks& masks = bench.masks;
        for (int i = 0; i < kHop; ++i) {
            block[i] = last_[i] * masks.window[i];
            block[kHop + i] = hop[i] * masks.window[kHop + i];
        }
        last_ = hop;
        step(block.data());
        for (int i = 0; i < kHop; ++i) {
            finished[i] = tail_[i] + block[i] * masks.shape_over_window[i];
            tail_[i] = block[kHop + i] * masks.shape_over_window[kHop + i];
        }
        ++bench.record.turn.number;
        return finished;
    }

    ChainBlockBench bench;

private:
    Samples last_ = Samples(kHop), tail_ = Samples(kHop);
};

// The limiter with its output fed back, as in the chain.
class LimiterBench {
public:
    Samples Next(const Samples& hop) {
        const ChainBlockRecord& record = stream_.bench.record;
        limiter.meter.begin_block(record.turn.number, kRate);
        const Samples sent = stream_.Next(hop, [&](Sample* block) {
            const long allocations = AllocationCount();
            limiter.limit_block(settings, record, {stream_.bench.scratch, spectrum_.data(), pre_, de_}, block);
            limiter.regulate_block(settings, record, block);
            EXPECT_EQ(AllocationCount(), allocations);
        });
        for (const Sample sample : sent) limiter.meter.add_output_pair(sample.real(), sample.imag());
        return sent;
    }

    MpxPowerSettings settings{.output_rate = kRate};
    MpxPowerLimiter limiter;

private:
    Stream stream_;
    const EmphasisSettings emphasis_;
    StereoEmphasisFilter pre_{true, emphasis_}, de_{false, emphasis_};
    AlignedFloats spectrum_{2 * ScratchPool::kRowFloats};
};

// In both channels. Frequencies are multiples of 18.75 Hz, so that every hop is the same.
Samples Tones(std::initializer_list<std::pair<double, double>> hzAndRms) {
    Samples hop(kHop);
    for (const auto& [hz, rms] : hzAndRms) {
        const std::vector<float> sine = signals::Sine(kHop, hz, kRate, rms * std::numbers::sqrt2);
        for (int i = 0; i < kHop; ++i) hop[i] += Sample(sine[i], sine[i]);
    }
    return hop;
}

double RmsAt(const Samples& hop, double hz) {
    std::vector<float> left;
    for (const Sample sample : hop) left.push_back(sample.real());
    return std::abs(signals::Line(left, hz, kRate)) / std::numbers::sqrt2;
}

TEST(PowerSubLimiter, BringsItsKeyToTheCeilingAndRecovers) {
    Stream stream;
    PowerSubLimiter limiter;
    limiter.soft_knee = false;
    limiter.ceiling = {3300, 6600};
    const auto run = [&](double rms, int blocks) {
        Samples out;
        for (int i = 0; i < blocks; ++i) {
            out = stream.Next(Tones({{1200, rms}}), [&](Sample* x) { limiter.process(stream.bench.record, x, x, x); });
        }
        return out;
    };
    const Samples limited = run(8000, 10);
    EXPECT_NEAR(RmsAt(limited, 1200), 1000, 80);  // the estimate of a block's tail is a little low
    EXPECT_NEAR(limited[8].imag() / limited[8].real(), 2, 0.01);
    EXPECT_LT(RmsAt(run(500, 3), 1200), 300);
    run(std::numeric_limits<float>::quiet_NaN(), 2);
    EXPECT_NEAR(RmsAt(run(500, 30), 1200), 500, 1);
}

TEST(PowerSubLimiter, DipsBeforeABurstArrives) {
    Stream stream;
    PowerSubLimiter limiter;
    limiter.soft_knee = false;
    limiter.ceiling = {3300, 3300};
    limiter.reduction_coef = 0;  // leaves it all to the look-ahead
    const Samples steady(kSize, Sample(1, 1));
    Samples key(kSize), gains(kSize);
    std::fill(key.begin() + 2048, key.begin() + 2560, Sample(20000, 20000));
    limiter.process(stream.bench.record, key.data(), steady.data(), gains.data());
    EXPECT_EQ(gains[1000].real(), 1);
    EXPECT_NEAR(gains[2048].real(), 0.28, 0.02);  // the whole block then stands at twice the ceiling
    EXPECT_NEAR(gains[3500].real(), 1, 0.01);
}

TEST(MpxPowerLimiter, MeasuresTheLastMinuteAsTheStandardDoes) {
    const Samples tone = Tones({{1200, kReference}});
    for (const bool left_only : {false, true}) {
        ChainBlockBench bench;
        OutputPowerMeter meter;
        PowerRegulator regulator;
        for (uint32_t block = 0; block < kBlocksAMinute + 100; ++block) {
            regulator.update({.output_rate = kRate}, bench.record, 0, meter.due_at(block, kRate));
            meter.begin_block(block, kRate);
            for (const Sample sample : tone) {
                const float value = block < 50 ? sample.real() * 1e30f * 1e30f : sample.real();
                left_only ? meter.add_output_pair(value, 0) : meter.add_output_sample(value);
            }
        }
        EXPECT_NEAR(regulator.rms60(), left_only ? std::sqrt(0.375) : 1, 0.001);
        regulator.update({.output_rate = 2 * kRate}, bench.record, 0, nullptr);
        EXPECT_EQ(regulator.rms60(), 0);
        EXPECT_GT(regulator.gain(), 0.99);
    }
}

// With the ceiling of the first step far too high, only the regulation can keep the budget.
TEST(MpxPowerLimiter, KeepsEveryMinuteWithinTheBudgetAndUsesIt) {
    for (const float ceiling : {kReference, 1.5f * kReference}) {
        LimiterBench bench;
        bench.settings.threshold_scale = ceiling;
        std::deque<double> minute;
        double energy = 0, highest = 0;
        for (int block = 0; block < 2 * kBlocksAMinute; ++block) {
            const float level = (block / 150 % 3 == 1 ? 8 : 4) * kReference;
            const std::vector<float> left = signals::Noise(kHop, level, block + 1);
            const std::vector<float> right = signals::Noise(kHop, level, block + 9999);
            Samples hop(kHop);
            for (int i = 0; i < kHop; ++i) hop[i] = {left[i], right[i]};
            minute.push_back(0);
            for (const Sample x : bench.Next(hop)) {
                minute.back() += std::pow((x.real() + x.imag()) / 2, 2) + std::pow((x.real() - x.imag()) / 2, 2) / 2;
            }
            energy += minute.back();
            if (minute.size() > kBlocksAMinute) energy -= minute.front(), minute.pop_front();
            highest = std::max(highest, energy);
        }
        const double dbr = Db(std::sqrt(highest / (60 * kRate)) / kReference);
        EXPECT_LT(dbr, 0.2) << ceiling;
        EXPECT_GT(dbr, -1.2) << ceiling;
    }
}

TEST(MpxPowerLimiter, TakesFromBassAndPreEmphasisBeforeTheMids) {
    struct Case {
        const char* name;
        double hz;
        bool chain_filter, emphasis;
        PowerHistory::Track track;
        double least_loss_db;  // against the mids
    };
    for (const Case& c : {Case{"bass", 56.25, false, false, PowerHistory::kLowestBass, 0.5},
                          Case{"bass, plain filter", 56.25, true, false, PowerHistory::kLowestBass, 3},
                          Case{"treble", 12000, false, true, PowerHistory::kLowestTreble, 3}}) {
        LimiterBench bench;
        bench.settings.use_chain_filter = c.chain_filter;
        bench.limiter.preemph_measure = c.emphasis;
        const auto run = [&](double rms) {
            const Samples hop = Tones({{c.hz, 2 * rms}, {1200, rms}});
            for (int block = 0; block < 40; ++block) bench.Next(hop);
            return bench.Next(hop);
        };
        const Samples quiet = run(200);
        EXPECT_NEAR(RmsAt(quiet, c.hz), 400, 2) << c.name;
        EXPECT_NEAR(RmsAt(quiet, 1200), 200, 1) << c.name;
        const Samples loud = run(6000);
        EXPECT_LT(Db(RmsAt(loud, c.hz) / (2 * RmsAt(loud, 1200))), -c.least_loss_db) << c.name;

        const PowerHistory& history = bench.limiter.history();
        EXPECT_LT(history.at(c.track, 1), 0.8) << c.name;
        EXPECT_NEAR(history.at(c.track, 12), 1, 0.01) << c.name;  // three seconds ago
        EXPECT_GT(history.at(PowerHistory::kHighestPeak, 1), 4 * history.at(PowerHistory::kHighestPeak, 12)) << c.name;
        EXPECT_EQ(history.at(c.track, 18), PowerHistory::kNoData) << c.name;
    }
}

}  // namespace
