#include "stereogen/feed/GeneratorBench.h"
#include "stereogen/rds/RdsReceiver.h"

namespace {

constexpr int kRate = 48000, kCompositeRate = 4 * kRate;

// The RDS of an encoder whose clock is fast, with loud programme below it. It repeats the groups that it is given.
class ForeignEncoder {
public:
    static constexpr double kClock = 1 + 50e-6;

    explicit ForeignEncoder(const std::vector<RdsGroup>& groups) {
        for (const RdsGroup& group : groups) {
            for (const uint32_t block : group) {
                for (int bit = 25; bit >= 0; --bit) bits_.push_back(block >> bit & 1);
            }
        }
    }

    float Next() {
        const double bits = 1187.5 * kClock * static_cast<double>(samples_++) / kCompositeRate;
        for (; sent_ <= static_cast<size_t>(bits); ++sent_) symbol_ ^= bits_[sent_ % bits_.size()];
        const auto tone = [&](double perBit, double phase = 0) {
            return std::sin(2 * std::numbers::pi * perBit * bits + phase);
        };
        return static_cast<float>((symbol_ ? 1300 : -1300) * tone(1) * tone(48, 1) + 25000 * tone(0.7) * tone(32));
    }

private:
    std::vector<bool> bits_;
    int64_t samples_ = 0;
    size_t sent_ = 0;
    bool symbol_ = false;
};

// How far the pilot is from 19 kHz at worst, in pieces of 10 ms.
double WorstPilotErrorHz(std::span<const int32_t> composite) {
    constexpr size_t kPiece = kCompositeRate / 100;  // 190 periods
    double worst = 0;
    std::complex<double> last;
    for (; composite.size() >= kPiece; composite = composite.subspan(kPiece)) {
        const std::complex<double> line = signals::Line(composite.first(kPiece), 19000, kCompositeRate);
        if (last != 0.0) worst = std::max(worst, std::abs(std::arg(line / last)) / (2 * std::numbers::pi) * 100);
        last = line;
    }
    return worst;
}

}  // namespace

TEST(RdsSynchroniser, PassesForeignGroupsOnAndLocksThePilotToThem) {
    RdsTestBench source;
    std::vector<RdsGroup> groups;
    for (int i = 0; i < 8; ++i) groups.push_back(source.Next());
    ForeignEncoder foreign(groups);

    GeneratorBench bench;
    RdsGenerator& rds = bench.State().rds;
    StGen_SetRdsSource(rds, 1);
    std::vector<int32_t> composite, pilot;
    const auto play = [&](int seconds, bool hasSignal) {
        constexpr int kBlock = 1000;
        const std::vector<StereoFrame> programme(kBlock);
        std::vector<StereoFrame> output(16 * kBlock);
        std::vector<float> external(4 * kBlock);
        composite.clear();
        pilot.clear();
        for (int done = 0; done < seconds * kRate; done += kBlock) {
            for (float& sample : external) sample = hasSignal ? foreign.Next() : 0;
            StGenBlock block{kBlock, kRate, programme.data(), external.data(), output};
            bench.Process(block);
            for (const StereoFrame frame : std::span(output).first(block.outputCount)) {
                composite.push_back(static_cast<int32_t>(frame.real() * 1e6));
                pilot.push_back(static_cast<int32_t>(frame.imag() * 1e6));
            }
        }
    };
    const auto line = [&](double hz) { return std::abs(signals::Line(composite, hz, kCompositeRate)) / 1e6; };

    play(4, true);
    EXPECT_EQ(StGen_GetExtRdsState(rds), kRdsExternalOk);
    play(3, true);
    EXPECT_NEAR(line(19000 * ForeignEncoder::kClock), 0.09, 0.001) << "all of the pilot, so its phase is steady too";
    RdsReceiver receiver(kCompositeRate);
    receiver.Receive(composite, pilot);
    EXPECT_GE(receiver.groups.size(), 32U) << "of 34 that were sent";
    for (const RdsGroup& group : receiver.groups) EXPECT_NE(std::ranges::find(groups, group), groups.end());

    for (int i = 0; i < 30; ++i) foreign.Next();  // it starts again, at another phase
    play(1, true);
    EXPECT_LT(WorstPilotErrorHz(composite), 2.1) << "which receivers can rely on";

    play(3, false);
    EXPECT_EQ(StGen_GetExtRdsState(rds), kRdsExternalNoSignal);
    play(1, false);
    EXPECT_NEAR(line(19000), 0.09, 0.001);
    EXPECT_LT(signals::Rms(std::span<const int32_t>(composite)) / 1e6, 0.0902 / std::numbers::sqrt2) << "and no data";
}
