#include "nfcommonlib/audio/resamplers/FifoResampler.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstring>
#include <mutex>
#include <utility>
#include <vector>

#include "nfcommonlib/audio/PeakHoldWindows.h"
#include "nfcommonlib/audio/rates/Averager.h"
#include "nfcommonlib/audio/resamplers/FilterStream.h"
#include "nfcommonlib/audio/resamplers/FrameFifo.h"
#include "nfcommonlib/audio/resamplers/NoiseSequence.h"
#include "nfcommonlib/data/numbers/BlockSplit.h"
#include "nfcommonlib/data/numbers/NextRandom.h"
#include "nfcommonlib/net/ReportConsole.h"
#include "nfcommonlib/text/StringAbbr.h"
#include "platform/text/Format.h"
#include "platform/threads/InheritPriority.h"

namespace {

std::atomic<int> qualityOverride{CFifoResampler::kNoOverride};
std::atomic<int> mpxQualityOverride{CFifoResampler::kNoOverride};

struct FilterChoice {
    double windowSamples;
    int historySamples;
    double rollOff;
};
constexpr int kLowestQuality = -2;
constexpr FilterChoice kFilters[] = {
    {12.0, 24, 0.95}, {18.0, 36, 0.95}, {23.0, 48, 0.975}, {31.0, 64, 0.97}, {63.0, 128, 0.97},
};

bool IsQuality(int quality) {
    return quality >= kLowestQuality && quality < kLowestQuality + static_cast<int>(std::size(kFilters));
}

FilterChoice ChooseFilter(const CFifoResamplerSettings& settings) {
    const int override = settings.mpxQuality ? mpxQualityOverride : qualityOverride;
    const int quality = IsQuality(override) ? override : IsQuality(settings.quality) ? settings.quality : 0;
    return kFilters[quality - kLowestQuality];
}

constexpr int kStartBlocks = 3;          // after a restart, before the balance counts
constexpr int kPeakOffset = 10'000'000;  // peak holds keep this less a fill, so that their peak is the lowest fill
constexpr int kRatioSeconds = 10;
constexpr int kSmallestBlock = 32;  // for which the ratio average has room without allocating
constexpr int kConsoleMs = 100;

// The noise is below a step of the integers that come in, and keeps the filter from running on digital silence.
void ToFloat(const void* source, SampleType kind, bool withNoise, uint32_t seed, float* dest, int count) {
    if (!source) {
        std::fill_n(dest, count, 0.0f);
        return;
    }
    CNoiseSequence noise(seed);
    const auto convert = [&](auto sample) {
        if (withNoise) {
            noise.Apply(dest, count, sample);
        } else {
            for (int i = 0; i < count; ++i) dest[i] = sample(i, -1);
        }
    };
    const auto fine = [=](int32_t state, float step) {
        return state < 0 ? 0.0f : static_cast<float>(state - 32768) * step;
    };
    switch (kind) {
        case SampleType::Int16: {
            const auto* in = static_cast<const int16_t*>(source);
            return convert([=](int i, int32_t state) { return in[i] * 0x1p-15f + fine(state, 0x1p-31f); });
        }
        case SampleType::Int16In32: {
            const auto* in = static_cast<const int32_t*>(source);
            return convert(
                [=](int i, int32_t state) { return static_cast<float>(in[i]) * 0x1p-15f + fine(state, 0x1p-31f); });
        }
        case SampleType::Int24In32: {
            const auto* in = static_cast<const int32_t*>(source);
            return convert([=](int i, int32_t state) {
                const int32_t steps = state < 0 ? 0 : ((state & 0x7FFF) - 16384) >> 12;
                return static_cast<float>(in[i] + steps) * 0x1p-23f;
            });
        }
        case SampleType::Int32: {
            const auto* in = static_cast<const int32_t*>(source);
            return convert([=](int i, int32_t state) {
                return static_cast<float>(in[i] >> 8) * 0x1p-23f + fine(state, 0x1p-39f);
            });
        }
        case SampleType::Float32:
            std::copy_n(static_cast<const float*>(source), count, dest);
            return;
        default:
            std::fill_n(dest, count, 0.0f);
    }
}

// Truncates; only the kinds whose range ends with the word are limited.
void FromFloat(const float* samples, int stride, void* dest, int first, SampleType kind, int count) {
    const auto store = [&](auto* out, auto convert) {
        for (int i = 0; i < count; ++i) out[first + i] = convert(samples[i * stride]);
    };
    switch (kind) {
        case SampleType::Int16:
            return store(static_cast<int16_t*>(dest),
                         [](float x) { return static_cast<int16_t>(std::clamp(x * 32768.0f, -32768.0f, 32767.0f)); });
        case SampleType::Int16In32:
            return store(static_cast<int32_t*>(dest), [](float x) { return static_cast<int32_t>(x * 32768.0f); });
        case SampleType::Int24In32:
            return store(static_cast<int32_t*>(dest), [](float x) { return static_cast<int32_t>(x * 8388608.0f); });
        case SampleType::Int32:
            return store(static_cast<int32_t*>(dest), [](float x) {
                const double scaled = std::clamp(static_cast<double>(x), -1.0, 1.0) * 2147483648.0;
                return static_cast<int32_t>(std::min(scaled, 2147483647.0));
            });
        case SampleType::Float32:
            return store(static_cast<float*>(dest), [](float x) { return x; });
        default:
            return;
    }
}

}  // namespace

void CFifoResamplerSettings::SetDefaultPll() {
    pllThreshold = 0.2084f;
    pllCoarseThreshold = 10.0f;
    pllStep = 1.0005f;
    pllCoarseStep = 1.002f;
    mpxQuality = false;
}

void CFifoResamplerSettings::SetMpxPll() {
    quality = -1;
    pllThreshold = 0.5f;
    pllCoarseThreshold = 2.0f;
    pllStep = 1.0001053f;
    pllCoarseStep = 1.0005263f;
    mpxQuality = true;
}

struct CFifoResampler::Impl {
    // Changed while it runs.
    std::atomic<double> inputRate{44100.0};
    std::atomic<double> outputRate{48000.0};
    std::atomic<int> targetLatency{4096};
    std::atomic<bool> adaptive{true};
    std::atomic<bool> restartRequested{false};  // for the producer
    std::atomic<bool> resetRequested{false};    // for the consumer
    std::atomic<bool> initialised{false};

    CFifoResamplerSettings settings;  // as given to Init

    // The two sides meet here. balance is what the producer should have delivered on average, less what was taken; its
    // swings are smaller than those of the fill, which jumps by whole blocks.
    std::mutex exchange;
    CFrameFifo fifo;
    int balance = 0;

    // Producer.
    std::unique_ptr<CPolyphaseFilter> filter;
    int outputRoom = 0;
    CFilterStream stream;
    CFilterStream::Rows output;
    bool wasBypassed = false;
    CAverager ratioAverage;  // in 2^-24
    CPeakHoldWindows highHold;
    double creditFraction = 0.0;
    int startBlocks = 0;
    bool firstBlock = true;
    bool writing = true;
    uint32_t noiseSeed = 1;

    // Consumer.
    CAverager fillAverage;
    CAverager fillDeviation;  // hundredths of a sample, as the next
    CAverager balanceDeviation;
    CPeakHoldWindows lowHold;

    // Written by one side, read by the other or by status pages.
    std::atomic<int> averageFillDeviation{0};
    std::atomic<int> averageBalanceDeviation{0};
    std::atomic<bool> producerHasRun{false};
    std::atomic<bool> primeAfterRestart{false};
    std::atomic<bool> primed{false};
    std::atomic<int> underruns{0};
    std::atomic<int> overruns{0};
    std::atomic<double> ratio{1.0};
    std::atomic<double> step{1.0};
    std::atomic<uint32_t> blockCount{0};
    std::atomic<int> highPeak{0};
    std::atomic<int> lowPeak{0};

    uint32_t shownBlockCount = 0;
    std::unique_ptr<CReportConsole> console;  // the last member: its timer reads the others

    Impl() { platform::InheritPriority(exchange); }
    void SetRatioWindow(int frames);
    void PutBlock(const void* const* channels, int offset, int frames, SampleType kind);
    void Restart();
    double ChooseStep() const;
    double ChooseTrim() const;
    void UpdateRatio();
    int TakeCredit(int inputFrames, int outputFrames);
    int Deliver(const float* const* frames, int count, int credit);
    void Measure(int frames, int fill, int balanceNow);
    std::string MakeConsoleLine();
};

CFifoResampler::CFifoResampler() : impl_(std::make_unique<Impl>()) {}

CFifoResampler::~CFifoResampler() = default;

void CFifoResampler::SetQualityOverrides(int quality, int mpxQuality) {
    qualityOverride = quality;
    mpxQualityOverride = mpxQuality;
}

void CFifoResampler::FreeAll() {
    impl_ = std::make_unique<Impl>();
}

void CFifoResampler::Init(const CFifoResamplerSettings& settings) {
    FreeAll();
    Impl& my = *impl_;
    my.settings = settings;
    CFifoResamplerSettings& used = my.settings;
    used.channels = std::clamp(used.channels, 1, CFrameFifo::kMaxChannels);
    used.blockSize = std::max(used.blockSize, 1);
    if (!(used.inputRate > 0.0)) used.inputRate = 48000.0;
    if (!(used.outputRate > 0.0)) used.outputRate = 48000.0;
    if (used.fifoSize <= 0) used.fifoSize = static_cast<int>((used.blockSize + used.targetLatency) * (10.0 / 3.0));
    my.inputRate = used.inputRate;
    my.outputRate = used.outputRate;
    my.targetLatency = used.targetLatency;
    my.adaptive = used.adaptive;

    const FilterChoice choice = ChooseFilter(used);
    const double ratio = used.outputRate / used.inputRate;
    my.filter = std::make_unique<CPolyphaseFilter>(CPolyphaseFilter::Design{choice.windowSamples, choice.rollOff, 8.0},
                                                   choice.historySamples);
    my.filter->SetRatio(ratio);
    my.ratio = ratio;
    my.outputRoom = std::max(2 * used.blockSize, static_cast<int>(used.blockSize * ratio * 1.01) + 16);
    my.stream.Create(used.channels, choice.historySamples, used.blockSize);
    my.output.assign(used.channels, std::vector<float>(my.outputRoom));
    my.fifo.Create(used.channels, used.fifoSize, "FifoResampler");

    my.highHold.Init(4, static_cast<int>(2 * used.inputRate));
    my.lowHold.Init(4, static_cast<int>(2 * used.outputRate));
    my.fillAverage.SetLength(100, 0);
    my.fillDeviation.SetLength(10, 3);
    my.balanceDeviation.SetLength(10, 3);
    // A shorter ring keeps the memory of the longest one, so that the producer never allocates.
    my.ratioAverage.SetLength(static_cast<int>(used.inputRate * kRatioSeconds / kSmallestBlock), 0);
    my.SetRatioWindow(used.blockSize);
    my.initialised = true;
    if (used.console) {
        my.console = std::make_unique<CReportConsole>("FifoResampler_" + used.name, kConsoleMs,
                                                      [&my] { return my.MakeConsoleLine(); });
    }
}

// ---- Producer ----

void CFifoResampler::PutSamples(const int32_t* const* channels, int frames) {
    const void* arrays[CFrameFifo::kMaxChannels];
    std::copy_n(channels, impl_->settings.channels, arrays);
    Put(arrays, frames, SampleType::Int24In32);
}

void CFifoResampler::PutSamples16(const int32_t* const* channels, int frames) {
    const void* arrays[CFrameFifo::kMaxChannels];
    std::copy_n(channels, impl_->settings.channels, arrays);
    Put(arrays, frames, SampleType::Int16In32);
}

void CFifoResampler::Put(const void* const* channels, int frames, SampleType kind) {
    Impl& my = *impl_;
    if (!my.initialised || frames <= 0) return;
    const double ratio = my.outputRate / my.inputRate;
    const int longest = static_cast<int>((my.outputRoom - 8) / (ratio * 1.005));
    CBlockSplit blocks;
    blocks.Init(frames, std::clamp(longest, 1, my.settings.blockSize), 0);
    if (!blocks.IsValid()) return;
    my.SetRatioWindow(frames / blocks.GetCount());
    while (blocks.Next()) my.PutBlock(channels, blocks.offset, blocks.length, kind);
}

// The ratio is averaged over ten seconds of blocks. Blocks that vary a little, as network packets and some devices give
// them, keep the window: a new one forgets the ratio that the loop has found.
void CFifoResampler::Impl::SetRatioWindow(int frames) {
    const int length = std::max(1, static_cast<int>(inputRate * kRatioSeconds / std::max(frames, kSmallestBlock)));
    const int present = ratioAverage.GetLength();
    if (firstBlock || length > present * 5 / 4 || length < present * 4 / 5) ratioAverage.SetLength(length, 0);
}

void CFifoResampler::Impl::PutBlock(const void* const* channels, int offset, int frames, SampleType kind) {
    const bool bypass = !adaptive && inputRate == outputRate;
    if (wasBypassed && !bypass) stream.Rewind();
    wasBypassed = bypass;

    const float* ready[CFrameFifo::kMaxChannels];
    for (int c = 0; c < settings.channels; ++c) {
        const void* source =
            channels[c] ? CSampleTypeConversion::GetSamplePointer(channels[c], kind, 1, offset, 0) : nullptr;
        noiseSeed = NextRandom(noiseSeed);
        ToFloat(source, kind, !bypass, noiseSeed >> 16, bypass ? output[c].data() : stream.GetPlace(c), frames);
        ready[c] = output[c].data();
    }

    bool restarted = firstBlock;
    {
        const std::lock_guard lock(exchange);
        restarted |= restartRequested.exchange(false);
        if (restarted) {
            fifo.Clear();
            balance = 0;
            primeAfterRestart = true;
        }
    }
    if (restarted) Restart();

    step = ChooseStep();
    UpdateRatio();
    int count = frames;  // a restart writes a block of silence first
    if (!bypass && !restarted) count = stream.Filter(*filter, frames, output);
    const int fill = Deliver(ready, count, TakeCredit(frames, count));

    highHold.Update(fill - 2 * targetLatency + kPeakOffset, frames);
    highPeak = highHold.max;
    firstBlock = false;
    producerHasRun = true;
    ++blockCount;
}

void CFifoResampler::Impl::Restart() {
    ratioAverage.Reset();
    highHold.Reset();
    startBlocks = kStartBlocks;
    if (wasBypassed) return;
    stream.Rewind();
    for (auto& samples : output) std::fill(samples.begin(), samples.end(), 0.0f);
}

// How much faster than nominal the output must come, by the average distance of the balance from the target.
double CFifoResampler::Impl::ChooseStep() const {
    if (!adaptive) return 1.0;
    const double rateKhz = outputRate * 0.001;
    const int fine = static_cast<int>(settings.pllThreshold * rateKhz);
    const int coarse = static_cast<int>(settings.pllCoarseThreshold * rateKhz);
    const int deviation = resetRequested ? 0 : averageBalanceDeviation.load();
    float factor = 1.0f;
    if (std::abs(deviation) > 50 * fine) factor = settings.pllStep;
    if (targetLatency > 2 * coarse && std::abs(deviation) > 50 * coarse) factor = settings.pllCoarseStep;
    return deviation >= 0 ? 1.0 / factor : factor;
}

// Lets the real fill follow the balance, from which rounding and lost frames lead it away.
double CFifoResampler::Impl::ChooseTrim() const {
    if (!adaptive || resetRequested) return 1.0;
    const int behind = (averageBalanceDeviation - averageFillDeviation) / 100;
    if (std::abs(behind) <= 5) return 1.0;
    return behind > 0 ? 1.00001 : 1.0 / 1.00001;
}

void CFifoResampler::Impl::UpdateRatio() {
    const double nominal = outputRate / inputRate;
    if (adaptive) {
        constexpr double kScale = 1 << 24;
        ratioAverage.Add(static_cast<int>(std::min(nominal * step * ChooseTrim(), 127.0) * kScale));
        ratio = ratioAverage.GetAverage() / kScale;
    } else {
        ratio = nominal;
    }
    filter->SetRatio(ratio);
}

int CFifoResampler::Impl::TakeCredit(int inputFrames, int outputFrames) {
    if (startBlocks > 0) {
        --startBlocks;
        creditFraction = 0.0;
        return outputFrames;
    }
    const double due = inputFrames * outputRate / inputRate * step + creditFraction;
    const int credit = static_cast<int>(due);
    creditFraction = due - credit;
    return credit;
}

// Writes the block unless the consumer has fallen far behind; then waits until there is room for it below the target.
// Returns the fill.
int CFifoResampler::Impl::Deliver(const float* const* frames, int count, int credit) {
    const int target = targetLatency;
    const std::lock_guard lock(exchange);
    const int fill = fifo.GetFill();
    if (!writing) {
        if (target < count) ++overruns;
        writing = fill <= std::max(target - count, 0);
    } else if (fill > settings.overrunFactor * target) {
        ++overruns;
        writing = false;
    }
    if (!writing) return fill;
    const int written = fifo.Put(frames, count, false);
    if (written < count) ++overruns;
    balance += credit - (count - written);
    return fill + written;
}

// ---- Consumer ----

void CFifoResampler::GetSamples(int32_t* const* channels, int frames) {
    void* arrays[CFrameFifo::kMaxChannels];
    std::copy_n(channels, impl_->settings.channels, arrays);
    Get(arrays, frames, SampleType::Int24In32);
}

void CFifoResampler::GetSamples16(int32_t* const* channels, int frames) {
    void* arrays[CFrameFifo::kMaxChannels];
    std::copy_n(channels, impl_->settings.channels, arrays);
    Get(arrays, frames, SampleType::Int16In32);
}

void CFifoResampler::Get(void* const* channels, int frames, SampleType kind) {
    Impl& my = *impl_;
    if (frames <= 0) return;
    int taken = 0;
    if (my.producerHasRun) {
        const std::lock_guard lock(my.exchange);
        const bool reset = my.resetRequested.exchange(false);
        int fill = my.fifo.GetFill();
        if (reset) {
            my.lowHold.Reset();
            my.fillAverage.Reset();
            my.fillDeviation.Reset();
            my.balanceDeviation.Reset();
        }
        if (reset || my.restartRequested) {
            fill = 0;
            my.primed = false;
            my.underruns = 0;
        }
        my.Measure(frames, fill, my.balance);

        const int target = my.targetLatency;
        const int threshold = my.primeAfterRestart ? static_cast<int>(target * my.settings.primeFactor) : target;
        if (!my.primed && fill >= threshold) {
            my.primed = true;
            my.primeAfterRestart = false;
        }
        if (my.primed) {
            const int stride = my.fifo.GetChannels();
            taken = my.fifo.Get(std::min(frames, fill), [&](int channel, int first, const float* samples, int count) {
                FromFloat(samples, stride, channels[channel], first, kind, count);
            });
            my.balance -= taken;
            fill -= taken;
            if (taken < frames) {
                ++my.underruns;
                my.primed = false;
            }
        }
        my.fillAverage.Add(fill);
    }
    const int sampleBytes = CSampleTypeConversion::GetSampleSize(kind);
    for (int c = 0; c < my.settings.channels && taken < frames; ++c) {
        void* rest = CSampleTypeConversion::GetSamplePointer(channels[c], kind, 1, taken, 0);
        std::memset(rest, 0, static_cast<size_t>(frames - taken) * sampleBytes);
    }
}

void CFifoResampler::Impl::Measure(int frames, int fill, int balanceNow) {
    if (primed) {
        lowHold.Update(kPeakOffset - (fill - frames), frames);
        lowPeak = lowHold.max;
    }
    const int middle = frames / 2 + targetLatency;
    averageFillDeviation = fillDeviation.Add((fill - middle) * 100);
    averageBalanceDeviation = balanceDeviation.Add((balanceNow - middle) * 100);
}

// ---- Control and status ----

void CFifoResampler::RequestRestart() {
    impl_->restartRequested = true;
    impl_->resetRequested = true;
}

void CFifoResampler::SetRates(double inputRate, double outputRate) {
    if (!(inputRate > 0.0) || !(outputRate > 0.0)) return;
    impl_->inputRate = inputRate;
    impl_->outputRate = outputRate;
    RequestRestart();
}

void CFifoResampler::SetTargetLatency(int samples) {
    const int target = std::min(samples, static_cast<int>(impl_->settings.fifoSize * 0.33));
    if (impl_->targetLatency.exchange(target) != target && !impl_->adaptive) RequestRestart();
}

void CFifoResampler::SetAdaptive(bool adaptive) {
    impl_->adaptive = adaptive;
}

void CFifoResampler::ResetCounters() {
    impl_->underruns = 0;
    impl_->overruns = 0;
}

bool CFifoResampler::IsInitialised() const {
    return impl_->initialised;
}
bool CFifoResampler::IsPrimed() const {
    return impl_->primed;
}
int CFifoResampler::GetUnderruns() const {
    return impl_->underruns;
}
int CFifoResampler::GetOverruns() const {
    return impl_->overruns;
}
double CFifoResampler::GetInputRate() const {
    return impl_->inputRate;
}
double CFifoResampler::GetRatio() const {
    return impl_->ratio;
}
int CFifoResampler::GetTargetLatency() const {
    return impl_->targetLatency;
}

double CFifoResampler::GetFillRatio() const {
    const int target = impl_->targetLatency;
    return target == 0 ? 0.0 : static_cast<double>(impl_->fillAverage.GetAverage()) / target;
}

int CFifoResampler::GetMarginHigh() const {
    const int peak = impl_->highPeak;
    return peak == 0 ? 0 : kPeakOffset - peak;
}

int CFifoResampler::GetMarginLow() const {
    const int peak = impl_->lowPeak;
    return peak == 0 ? 0 : kPeakOffset - peak;
}

std::string CFifoResampler::Impl::MakeConsoleLine() {
    const uint32_t count = blockCount;
    if (std::exchange(shownBlockCount, count) == count) return "";
    return platform::FormatText("P=%.05f A=%.05f\n", step.load(), ratio.load());
}

void CFifoResampler::GetStatusText(CStringAbbr& text) const {
    const double percent = GetFillRatio() * 100.0;
    const int underruns = GetUnderruns(), overruns = GetOverruns();
    text.ClearStrings();
    for (const char* format : {"SRC: Buffer %.01f%%, %i underruns, %i overruns",
                               "SRC: Buf %.01f%%, %i underruns, %i overruns", "SRC: Buf %.01f%%, %i unders, %i overs",
                               "SRC: Buf %.01f%%, %i u, %i o", "SRC: %.01f%%, %i u, %i o", "SRC: %.0f%%, %i u, %i o"}) {
        text.Add(platform::FormatText(format, percent, underruns, overruns));
    }
}

void CFifoResampler::GetRatioText(CStringAbbr& text) const {
    text.ClearStrings();
    for (const char* format : {"Ratio %.04f, Margin %i, %i", "Rto %.04f, Margin %i, %i", "Rto %.04f, Mgn %i, %i"}) {
        text.Add(platform::FormatText(format, GetRatio(), GetMarginHigh(), GetMarginLow()));
    }
}
