#include "nfguivis/analysers/spectrum/SpectrumV3.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "glisseo/fft/FftSpectrum.h"
#include "glisseo/math/SampleConversion.h"
#include "nfguivis/analysers/AnalyserFeed.h"

namespace nfgui {
namespace {

constexpr int kMostGridLines = 1000;
constexpr int kLinesIntoLabelRow = 4;  // they begin just below their labels

}  // namespace

class CSpectrumV3::Analyser : private CFFT_Spectrum_Callback {
public:
    explicit Analyser(CSpectrumV3& owner) : owner_(owner) {
        constexpr int kFullScaleSine = 124915;  // what the transform reads at 24 bits
        fft_.levelOffset = kSpectrumFullScale - kFullScaleSine;
        fft_.lowestLevel = 0;
        fft_.callback = this;
    }

    // Under the lock. Answers the width of a bin.
    double Configure(const SpectrumV3Settings& settings) {
        const int rate = settings.sampleRate;
        const int order = std::clamp(settings.resolution, 0, 4) + (rate < 64000 ? 10 : rate < 128000 ? 11 : 12);
        if (std::pair(rate, order) != std::exchange(rateAndOrder_, {rate, order})) {
            fft_.Init(order);
            owner_.traces_.ClearPeak();
            feed_.SetSampleRate(rate);
        }
        fft_.powerScale = settings.powerScale;
        fft_.overlap = settings.overlap;
        owner_.traces_.SetBinCount(fft_.GetBinCount());
        return std::ldexp(rate, -order);
    }

    void AddSamples(std::span<const int32_t> samples, bool is24Bit) { feed_.AddSamples(samples, is24Bit); }

private:
    void Analyse(std::span<const int32_t> samples) {
        const CGrabSimpleMutex guard(&owner_.lock_, "Analyse");
        fft_.Feed(samples.data(), static_cast<int>(samples.size()));
    }
    void OnSpectrum(CFFT_Spectrum*) override {
        owner_.AddFrame({fft_.GetResult(), static_cast<size_t>(fft_.GetBinCount())});
    }

    CSpectrumV3& owner_;
    CFFT_Spectrum fft_;
    std::pair<int, int> rateAndOrder_;
    CAnalyserFeed feed_{"CSpectrumV3::thread", [this](std::span<const int32_t> samples) { Analyse(samples); }};
};

CSpectrumV3::CSpectrumV3(bool isAnalyser) : analyser_(isAnalyser ? std::make_unique<Analyser>(*this) : nullptr) {}

CSpectrumV3::~CSpectrumV3() = default;

void CSpectrumV3::Configure(const SpectrumV3Settings& settings) {
    settings_ = settings;
    {
        const CGrabSimpleMutex guard(&lock_, "Configure");
        binWidth_ = analyser_ ? analyser_->Configure(settings) : settings.binWidth;
        if (!analyser_) traces_.SetBinCount(settings.binCount);
        traces_.SetPeakHold(settings.peakHold);
        decay_ = settings.decay;
    }
    std::vector<SpectrumLayer> layers{{.colours = settings.defaultColours}};
    for (const SpectrumV3Region& region : settings.regions) {
        layers.push_back({FrequencyToColumn(region.freqFrom), FrequencyToColumn(region.freqTo), region.colours});
    }
    draw_.Setup(settings.GetPlotSize(), layers, settings.monochrome);
    const int width = GetGridBitmap().GetWidth();
    levels_.assign(std::clamp(width + settings.levelLabelOffset, 0, width), 0);
    holds_ = levels_;
    if (const Size size{width, settings.overlayHeight}; size != overlay_.GetSize()) overlay_.Create(size);
    DrawGrid();
    hasNews_ = true;
}

// --- The traces ------------------------------------------------------------------------------------------------------

void CSpectrumV3::AddSamples(std::span<const int32_t> samples, bool is24Bit) {
    if (analyser_) analyser_->AddSamples(samples, is24Bit);
}

void CSpectrumV3::SetBinValues(std::span<const uint16_t> values) {
    constexpr int kThousandthsPerStep = 4;
    std::vector<int32_t> bins(values.begin(), values.end());
    for (int32_t& bin : bins) bin *= kThousandthsPerStep;
    const CGrabSimpleMutex guard(&lock_, "SetBinValues");
    AddFrame(bins);
}

void CSpectrumV3::AddFrame(std::span<const int32_t> values) {
    if (const int frames = wantedHoldDelay_.exchange(-1); frames >= 0) traces_.SetHoldDelay(frames);
    traces_.AddFrame(values, decay_);
    hasNews_ = true;
}

void CSpectrumV3::SetDecay(int thousandthsOfDb) {
    const CGrabSimpleMutex guard(&lock_, "SetDecay");
    decay_ = thousandthsOfDb;
}

void CSpectrumV3::ClearPeak() {
    const CGrabSimpleMutex guard(&lock_, "ClearPeak");
    traces_.ClearPeak();
    hasNews_ = true;
}

void CSpectrumV3::ClearCurrent() {
    const CGrabSimpleMutex guard(&lock_, "ClearCurrent");
    traces_.ClearCurrent();
    hasNews_ = true;
}

std::vector<int32_t> CSpectrumV3::GetCurrentBins() {
    const CGrabSimpleMutex guard(&lock_, "GetCurrentBins");
    return {traces_.GetCurrent().begin(), traces_.GetCurrent().end()};
}

// --- The grid --------------------------------------------------------------------------------------------------------

int CSpectrumV3::FrequencyToColumn(double frequency) const {
    const double share = (frequency - settings_.freqMin) / (settings_.freqMax - settings_.freqMin);
    return SaturateToInt32(share * settings_.GetPlotSize().width);
}

int CSpectrumV3::LevelToHeight(double level) const {
    const double share = (level - settings_.levelBottom) / (settings_.levelTop - settings_.levelBottom);
    return SaturateToInt32(std::round(std::clamp(share, -1.0, 2.0) * settings_.GetPlotSize().height));
}

void CSpectrumV3::AddFrequencyLine(double frequency, std::string text, Pixel colour) {
    const int column = FrequencyToColumn(frequency);
    const Insets& margins = settings_.labelMargins;
    if (column <= margins.left || column >= GetGridBitmap().GetWidth() - margins.right) return;
    draw_.DrawGridColumn(column, colour, margins.top - kLinesIntoLabelRow);
    if (settings_.callback) {
        settings_.callback->OnLabel(*this, {SpectrumV3Label::kFrequency, column, frequency, std::move(text)});
    }
}

void CSpectrumV3::AddLevelLine(double level) {
    const int height = GetGridBitmap().GetHeight(), row = height - LevelToHeight(level);
    if (row <= settings_.labelMargins.top || row >= height - settings_.labelMargins.bottom) return;
    draw_.DrawGridRow(row);
    if (settings_.callback) settings_.callback->OnLabel(*this, {SpectrumV3Label::kLevel, row, level});
}

void CSpectrumV3::DrawGrid() {
    if (!(settings_.freqMax > settings_.freqMin) || settings_.levelTop <= settings_.levelBottom) return;
    const bool isSpecial =
        settings_.gridKind != 0 && settings_.callback && settings_.callback->OnGrid(*this, settings_.gridKind);
    const double freqStep = settings_.freqStep, levelStep = settings_.levelStep;
    for (int i = 0; !isSpecial && freqStep > 0 && i < kMostGridLines; ++i) {
        const double frequency = (std::floor(settings_.freqMin / freqStep) + i) * freqStep;
        if (frequency > settings_.freqMax) break;
        AddFrequencyLine(frequency);
    }
    for (int i = 0; levelStep > 0 && i < kMostGridLines; ++i) {
        const double level = (std::floor(settings_.levelTop / levelStep) - i) * levelStep;
        if (level < settings_.levelBottom) break;
        AddLevelLine(level);
    }
}

// --- Painting --------------------------------------------------------------------------------------------------------

void CSpectrumV3::MapToColumns(std::span<const int32_t> bins, std::vector<int>& heights) const {
    const double firstBin = settings_.freqMin / binWidth_;
    const double binsPerColumn = (settings_.freqMax - settings_.freqMin) / binWidth_ / settings_.GetPlotSize().width;
    for (int column = 0; column < std::ssize(heights); ++column) {
        const int32_t value =
            ValueOfColumn(bins, firstBin + column * binsPerColumn, firstBin + (column + 1) * binsPerColumn);
        heights[column] = value > 0 ? LevelToHeight(double(value - kSpectrumFullScale) / kSpectrumStepsPerDb) : 0;
    }
}

void CSpectrumV3::Paint(CBitmapDC& target) {
    hasNews_ = false;
    const Rect plot = settings_.rect.Shrunk(settings_.margins);
    if (plot.IsEmpty() || !target.GetRect().Contains(plot)) return target.FillRect(settings_.rect, nfdraw::kAlphaMask);
    {
        const CGrabSimpleMutex guard(&lock_, "Paint");
        MapToColumns(traces_.GetCurrent(), levels_);
        MapToColumns(traces_.GetPeak(), holds_);
    }
    const Rect& all = settings_.rect;
    for (const Rect& margin : {Rect{all.x, all.y, all.width, plot.y - all.y},
                               Rect{all.x, plot.Bottom(), all.width, all.Bottom() - plot.Bottom()},
                               Rect{all.x, plot.y, plot.x - all.x, plot.height},
                               Rect{plot.Right(), plot.y, all.Right() - plot.Right(), plot.height}}) {
        target.FillRect(margin, nfdraw::kAlphaMask);
    }
    draw_.DrawColumns(target, plot.Origin(), levels_, holds_);
    if (!overlay_.IsEmpty()) CGuiUtil::Blit(target, {plot.x, all.y + settings_.overlayTop}, overlay_);
}

}  // namespace nfgui
