#include <complex>
#include <functional>
#include <memory>

#include "glisseo/crossovers/MultibandMixer.h"
#include "glisseo/crossovers/XoverLowLatency.h"
#include "platform/signal/RealFft.h"
#include "support/AnyBlocks.h"
#include "support/Signals.h"

namespace {

constexpr int kBlock = 256;

// The bands of a pulse, each followed by a second of its decay.
std::vector<std::vector<float>> PulseResponse(int bandCount, int sampleRate) {
    CXover_LowLatency crossover;
    crossover.Init(kBlock);
    crossover.SetBands(bandCount, sampleRate);
    std::vector<float> pulse(static_cast<size_t>(sampleRate));
    pulse[0] = 1000000;
    std::vector<std::vector<float>> bands(static_cast<size_t>(bandCount), pulse);
    std::vector<float*> pointers;
    for (std::vector<float>& band : bands) pointers.push_back(band.data());
    crossover.ProcessFloat(pulse.data(), pointers.data(), sampleRate);
    for (std::vector<float>& band : bands)
        for (float& sample : band) sample /= 1000000;
    return bands;
}

}  // namespace

TEST(XoverLowLatency, BandsAddUpAgain) {
    const struct {
        int bands;
        double lowestDb, highestDb;
    } cases[] = {{2, -0.25, 0.55}, {3, -0.35, 0.65}, {4, -0.75, 0.95},
                 {5, -1.05, 0.75}, {6, -0.75, 0.65}, {7, -1.45, 0.75}};
    const platform::CRealFft fft(1 << 15);
    std::vector<std::complex<float>> spectrum(static_cast<size_t>(fft.GetBinCount()));
    for (const int sampleRate : {44100, 48000, 96000})
        for (const auto& each : cases) {
            const auto bands = PulseResponse(each.bands, sampleRate);
            std::vector<float> sum(bands[0].size());
            for (const auto& band : bands)
                std::transform(band.begin(), band.end(), sum.begin(), sum.begin(), std::plus());
            fft.Forward(sum.data(), spectrum.data());
            const auto bin = [&](int frequency) {
                return spectrum.begin() + static_cast<int64_t>(frequency) * fft.GetLength() / sampleRate;
            };
            const auto [lowest, highest] = std::minmax_element(
                bin(20) + 1, bin(20000), [](const auto& a, const auto& b) { return std::norm(a) < std::norm(b); });
            EXPECT_GT(signals::Db(std::abs(*lowest)), each.lowestDb) << each.bands << " bands, " << sampleRate;
            EXPECT_LT(signals::Db(std::abs(*highest)), each.highestDb) << each.bands << " bands, " << sampleRate;
        }
}

TEST(XoverLowLatency, SplitsAtItsEdges) {
    const auto bands = PulseResponse(4, 48000);
    const struct {
        size_t band;
        double edgeHz, gain;
    } cases[] = {{0, 35.7, 0.975},  {1, 48.3, 0.78},  {1, 232.5, 0.78},
                 {2, 268.8, 0.936}, {2, 3720, 0.936}, {3, 5333.3, 0.936}};
    for (const auto& each : cases) {
        const double level =
            std::abs(signals::ResponseAt(std::span<const float>(bands[each.band]), each.edgeHz, 48000));
        EXPECT_NEAR(signals::Db(level / each.gain), -3.01, 0.05) << each.edgeHz;
    }
}

TEST(XoverLowLatency, SoundsTheSameInAnyBlocks) {
    ExpectSameInAnyBlocks({signals::ToInt(signals::Noise(20000, 8000000))}, 4, [] {
        auto crossover = std::make_shared<CXover_LowLatency>();
        crossover->Init(kBlock);
        crossover->SetBands(4, 48000);
        return [crossover](int32_t** in, int32_t** out, int count) { crossover->ProcessInt(in[0], out, count); };
    });
}

TEST(XoverLowLatency, LetsItsOwnerEqualiseTheInput) {
    struct Owner : CXover_Callback {
        int OnXover(const CXover_CallbackRecord& record) override {
            EXPECT_EQ(record.callbackType, 1);
            EXPECT_EQ(record.channel, 5);
            if (record.kind == CXover_CallbackRecord::kLatency) return 100;
            std::fill_n(record.samples, record.count, 0.0f);
            return 0;
        }
    } owner;
    CXover_LowLatency crossover;
    EXPECT_EQ(crossover.GetLatency(), 10);
    crossover.SetCallback(&owner, 1, 5);
    crossover.Init(kBlock);
    EXPECT_EQ(crossover.GetLatency(), 110);
    const Rows output =
        RunInBlocks({std::vector<int32_t>(1000, 1000000)}, 5, 1000,
                    [&](int32_t** in, int32_t** out, int count) { crossover.ProcessInt(in[0], out, count); });
    EXPECT_EQ(output, Rows(5, std::vector<int32_t>(1000)));  // the noise is lost in the integers
}

TEST(MultibandMixer, AddsARangeOfBands) {
    Rows bands{{100, -100}, {1000, -1000}, {10000, INT32_MAX}};
    CMultibandMixer mixer;
    mixer.SetGain(1, 128);
    std::vector<int32_t> output(2);
    mixer.Mix(Pointers(bands).data(), output.data(), 0, 2, 2);
    EXPECT_EQ(output, (std::vector<int32_t>{600, -600}));
    mixer.Mix(Pointers(bands).data(), output.data(), 2, 3, 2);
    EXPECT_EQ(output, bands[2]);
    mixer.Mix(Pointers(bands).data(), output.data(), 2, 2, 2);
    EXPECT_EQ(output, std::vector<int32_t>(2));
}
