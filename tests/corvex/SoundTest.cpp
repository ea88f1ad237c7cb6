#include <cmath>
#include <complex>
#include <cstdlib>
#include <numbers>
#include <sstream>

#include "corvex/Cores.h"
#include "corvex/FactoryPresets.h"
#include "corvex/LocalProcessor.h"
#include "corvex/composite/GeneratorFeed.h"
#include "corvexlib/Corvex_Trevo.h"
#include "corvexlib/processor/ProcessorBench.h"
#include "newframeworklib/audio/decoding/MpxDecoder.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/signal/RealFft.h"
#include "support/AnyBlocks.h"
#include "support/TempFolder.h"

namespace {

constexpr int kRate = CProcessorTree::kRate, kBlock = CProcessorTree::kBlock, kFactor = CMpxDecoder::kDecimation;
constexpr double kTwoPi = 2 * std::numbers::pi;

// --- The programme: half a second of each, one after the other ---

double Partials(double t, int channel, double fromHz, double toHz, int count) {
    double sum = 0;
    for (int i = 0; i < count; ++i) {
        const double hz = fromHz * std::pow(toHz / fromHz, (i + 0.4 * std::sin(9.0 * i)) / count);
        sum += (1 + 0.4 * std::sin(2.0 * i + channel)) * std::sin(kTwoPi * hz * t + i * i + 0.8 * channel * (i % 3));
    }
    return sum / std::sqrt(count);
}

double Bass(double t, int) {
    const double sinceBeat = std::fmod(t, 0.25);
    return std::exp(-12 * sinceBeat) * std::sin(kTwoPi * 57 * sinceBeat) + 0.2 * std::sin(kTwoPi * 97 * t);
}

double Speech(double t, int) {
    const double syllable = std::max(0.0, std::sin(kTwoPi * 3.7 * t));
    double sum = 0;
    for (int i = 1; i < 26; ++i) {
        const double formants = std::exp(-std::pow(i - 5.0, 2) / 8) + 0.4 * std::exp(-std::pow(i - 16.0, 2) / 14);
        sum += formants * std::sin(kTwoPi * 118 * i * t + 0.6 * i * std::sin(kTwoPi * 0.9 * t) + i * i);
    }
    return syllable * sum / 3;
}

double Highs(double t, int channel) {
    return Partials(t, channel, 4500, 14500, 24);
}

double Whistle(double t, int channel) {
    return std::sin(kTwoPi * 1130 * t + channel) + 0.02 * Bass(t, channel);
}

double Music(double t, int channel) {
    return 0.6 * Bass(t, channel) + 0.4 * Partials(t, channel, 180, 3000, 12) + 0.2 * Highs(t, channel);
}

// Rounding, which is the compiler's affair, moves figures by up to two thirds of this. Dense programme is the worst.
constexpr double kDense = 0.003, kSparse = 0.0007;

constexpr struct {
    const char* name;
    double (*signal)(double seconds, int channel);
    double level;
    double tolerance;
} kPassages[] = {{"music", Music, 0.7, kDense},    {"more", Music, 0.7, kDense},    {"bass", Bass, 0.9, kSparse},
                 {"speech", Speech, 0.5, kSparse}, {"highs", Highs, 0.3, kDense},   {"whistle", Whistle, 1, kSparse},
                 {"silence", Music, 0, kSparse},   {"room", Music, 0.004, kSparse}, {"quiet", Music, 0.02, kSparse},
                 {"loud", Music, 0.9, kDense}};
constexpr int kPassageFrames = kRate / 2;

Rows MakeProgramme() {
    Rows rows(2);
    for (const auto& passage : kPassages)
        for (int i = 0; i < kPassageFrames; ++i)
            for (const int c : {0, 1}) {
                const double seconds = static_cast<double>(rows[c].size()) / kRate;
                rows[c].push_back(static_cast<int32_t>(0x1p23 * passage.level * passage.signal(seconds, c)));
            }
    return rows;
}

// --- The chain from the programme to the composite, as the engine has it ---

class CChain : private CProcessorTree, private CCorvex_TrevoClipCallback {
public:
    CChain(const std::string& folder, const char* preset) {
        EXPECT_TRUE(generator_.Setup({.sampleRate = kRate, .outputCallback = this}));
        feed_.Init(kRate);
        AddPresets(builder, kProcessingPresets, folder + "/");
        processor_.DeclareSwitch(builder);
        processor_.Declare(builder, kRate);
        clipper_.DeclareLocal(builder);
        processor_.DeclareStatus(builder);
        EnterNextCore(builder, MakeTitle("I/O", "io"));
        clipper_.Declare(builder);
        builder.Finalize();
        EXPECT_TRUE(GetCore().LoadPreset(preset));
        builder.ForceParameterUpdate();
        feed_.SetLocalProcessorInUse(true);
        clipper_.UpdateStatus(true, 0);
    }
    ~CChain() override { builder.Stop(); }

    // Its first sample is made of the first frame.
    std::vector<int32_t> Play(Rows programme) {
        for (std::vector<int32_t>& row : programme) row.resize(row.size() + kRate / 4);  // pushes out what is under way
        for (size_t done = 0; done < programme[0].size(); done += kBlock) {
            const std::vector<int32_t*> rows = Pointers(programme, static_cast<int>(done));
            processor_.Process(rows.data(), kBlock);
            feed_.Process(rows.data(), nullptr, kBlock, true);
        }
        const int delay = processor_.GetLatencyFrames() + feed_.GetDelay() + generator_.GetDelay();
        generator_.Stop();
        generator_.Close();
        return {composite_.begin() + kFactor * delay, composite_.end()};
    }

private:
    void OnComposite(CCorvex_Trevo*, const std::complex<float>* frames, const float*, float, int count) override {
        for (int i = 0; i < count; ++i) composite_.push_back(CompositeToInt24(frames[i].real()));
    }

    CLocalProcessor processor_;
    CCorvex_Trevo generator_;
    CTrevoParamsNf clipper_{generator_};
    CGeneratorFeed feed_{generator_, clipper_.GetProgramme()};
    std::vector<int32_t> composite_;
};

// --- The figures: RMS in percent of full modulation ---

enum Signal : int { kComposite, kLeft, kRight };

// The programme has nothing in the gaps, so they show distortion. Passages with few tones do so in other bands too.
constexpr struct {
    const char* name;
    Signal signal;
    double fromHz, toHz;
} kBands[] = {
    {"pilot", kComposite, 18900, 19100}, {"power", kComposite, 0, 96000}, {"outside", kComposite, 54000, 96000},
    {"L-bass", kLeft, 0, 140},           {"L-low", kLeft, 140, 700},      {"L-mid", kLeft, 700, 3100},
    {"L-gap", kLeft, 3100, 4400},        {"L-high", kLeft, 4400, 16000},  {"R-mid", kRight, 700, 3100},
    {"R-gap", kRight, 3100, 4400},       {"R-high", kRight, 4400, 16000}};

class CSpectrum {
public:
    CSpectrum(std::span<const int32_t> samples, int rate) : binHz_(static_cast<double>(rate) / samples.size()) {
        const platform::CRealFft fft(static_cast<int>(samples.size()));
        std::vector<float> windowed(samples.size());
        for (size_t i = 0; i < samples.size(); ++i)
            windowed[i] =
                static_cast<float>(samples[i] / kFullModulation * (1 - std::cos(kTwoPi * i / samples.size())));
        bins_.resize(fft.GetBinCount());
        fft.Forward(windowed.data(), bins_.data());
    }

    double GetPercent(double fromHz, double toHz) const {
        double power = 0;
        for (auto k = static_cast<size_t>(fromHz / binHz_); k < bins_.size() && k * binHz_ < toHz; ++k)
            power += std::norm(bins_[k]);
        return 100 * std::sqrt(power / 3) / static_cast<double>(bins_.size());
    }

private:
    double binHz_;
    std::vector<std::complex<float>> bins_;
};

// What a hundredth of the samples exceeds. The very highest depend on the compiler's rounding.
double PeakPercent(std::span<const int32_t> samples) {
    std::vector<int32_t> sizes;
    for (const int32_t sample : samples) sizes.push_back(std::abs(sample));
    const auto peak = sizes.end() - std::ssize(sizes) / 100;
    std::ranges::nth_element(sizes, peak);
    return 100 * *peak / kFullModulation;
}

struct Figure {
    std::string name;
    double percent, tolerance;
};

std::vector<Figure> Measure(const std::vector<int32_t>& composite) {
    Rows sides(2, std::vector<int32_t>(composite.size() / kFactor));
    CMpxDecoder(kFactor * kRate)
        .Process(composite.data(), static_cast<int>(composite.size()), sides[0].data(), sides[1].data());
    std::vector<Figure> figures;
    for (size_t at = 0; const auto& passage : kPassages) {
        const std::span part = std::span(composite).subspan(kFactor * at, kFactor * kPassageFrames);
        const CSpectrum spectra[] = {{part, kFactor * kRate},
                                     {std::span(sides[0]).subspan(at, kPassageFrames), kRate},
                                     {std::span(sides[1]).subspan(at, kPassageFrames), kRate}};
        figures.push_back({passage.name + std::string(" peak"), PeakPercent(part), passage.tolerance});
        for (const auto& band : kBands)
            figures.push_back({passage.name + std::string(" ") + band.name,
                               spectra[band.signal].GetPercent(band.fromHz, band.toHz), passage.tolerance});
        at += kPassageFrames;
    }
    return figures;
}

class Sound : public CTempFolderTest {};

}  // namespace

// A wrong constant, sign or delay of a stage moves some of the figures, unless it changes less than the compiler's
// rounding may. SoundFigures.txt keeps them, a line for each passage.
TEST_F(Sound, IsAsItWas) {
    constexpr char kRenew[] = "RENEW_SOUND";
    std::ostringstream present;
    std::istringstream kept(platform::ReadWholeFile(SOUND_FIGURES).value_or(""));
    std::string moved;
    const Rows programme = MakeProgramme();
    for (const char* preset : {"Gentle", "Loud", "Talk"}) {
        const std::vector<Figure> figures = Measure(CChain(folder_, preset).Play(programme));
        for (size_t i = 0; i < figures.size(); ++i) {
            const auto& [name, percent, tolerance] = figures[i];
            double before = NAN;
            kept >> before;
            if (!(std::abs(percent - before) <= tolerance * (20 + percent)))
                moved += FormatString("%s, %s: %.3f %% -> %.3f %%\n", preset, name.c_str(), before, percent);
            present << FormatString("%6.3f", percent) << ((i + 1) % (std::size(kBands) + 1) == 0 ? "\n" : " ");
        }
    }
    if (std::getenv(kRenew)) {
        ASSERT_TRUE(platform::WriteWholeFile(SOUND_FIGURES, present.str()));
    } else {
        EXPECT_TRUE(moved.empty()) << moved << "If the sound is meant to change, keep the new figures and say in the "
                                   << "commit what one hears:\n"
                                   << kRenew << "=1 corvex_tests --gtest_filter=Sound.*";
    }
}
