#include "glisseo/equaliser/FftParametricEq.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "glisseo/equaliser/BiQuadDouble.h"
#include "nfcommonlib/threads/DebugPrintf.h"

namespace {

constexpr int kOversampling = 4;
constexpr int kMaxChannels = 8;
constexpr int kSampleBytes = 4;
constexpr int kWorkerWaitMs = 9000;
constexpr int kHighestPriority = 2;

}  // namespace

bool FftEqBand::IsActive() const {
    return enabled && !(kind == kEqPeaking && std::abs(gainDb) <= 0.001f);
}

void CFftParametricEq_Base::SetBandCount(int count) {
    bands.assign(static_cast<size_t>(count), {});
    double frequency = 25;
    for (FftEqBand& band : bands) {
        band.frequency = static_cast<float>(frequency);
        frequency *= 1.25992106;
    }
    appliedBands_ = bands;
}

CFftParametricEq::Channel::Channel(int order, int fifoBytes) : instance(order), input(fifoBytes), output(fifoBytes) {}

CFftParametricEq::~CFftParametricEq() {
    Uninit();
}

void CFftParametricEq::InitSimple(int sampleRate, int channels, int order, bool synchronous) {
    FftEqSettings settings;
    settings.sampleRate = sampleRate;
    settings.channels = channels;
    settings.order = order;
    settings.synchronous = synchronous;
    Init(settings);
}

void CFftParametricEq::Init(const FftEqSettings& settings) {
    Uninit();
    settings_ = settings;
    settings_.channels = std::clamp(settings.channels, 0, kMaxChannels);
    block_ = 1 << settings.order;
    SetBandCount(settings.bandCount);
    if (settings.iirDesign) iirBands_.assign(bands.size(), CBiQuadMC(settings_.channels));
    delay_.SetBase(block_);
    const int fifoBytes = std::max(4 * block_, settings.maximumBlock) * kSampleBytes;
    for (int i = 0; i < settings_.channels; ++i)
        channels_.push_back(std::make_unique<Channel>(settings.order, fifoBytes));
    intBlock_.assign(static_cast<size_t>(block_), 0);
    floatBlock_.assign(static_cast<size_t>(block_), 0);
    response_ = std::vector<std::atomic<float>>(static_cast<size_t>(block_) / 2 + 1);
    designedRate_ = 0;
    restarting_ = true;
    if (settings_.sampleRate != 0) Design();
    if (!settings_.synchronous) {
        thread_ = std::make_unique<CSimpleThread>("CFftParametricEq::pThread", this);
        thread_->SetPriority(kHighestPriority);
        thread_->Start();
    }
    initialised_ = true;
}

void CFftParametricEq::Uninit() {
    initialised_ = false;
    if (thread_) thread_->Stop();
    thread_.reset();
    channels_.clear();
    iirBands_.clear();
    anyIirBandActive_ = false;
    workerMustForget_ = false;
    primed_ = false;
    preRoll_ = 0;
}

void CFftParametricEq::SetSampleRate(int sampleRate) {
    const CGrabSimpleMutex grab(&designMutex_, "SetSampleRate");
    settings_.sampleRate = sampleRate;
}

void CFftParametricEq::SetAntiAliasFilter(double ratio, int order) {
    antiAliasRatio_ = ratio;
    antiAliasOrder_ = order;
}

void CFftParametricEq::Update() {
    const CGrabSimpleMutex grab(&designMutex_, "Update");
    if (initialised_ && settings_.sampleRate != 0 && (settings_.sampleRate != designedRate_ || bands != appliedBands_))
        Design();
}

void CFftParametricEq::Design() {
    const CGrabSimpleMutex grab(&designMutex_, "Design");
    appliedBands_ = bands;
    designedRate_ = settings_.sampleRate;
    DesignIirBands();
    const std::vector<float> taps = DesignTaps();
    StoreResponse(taps);
    CFFT_Filter_Generator* const shared = CFFT_FilterGenMgr::GetGenerator(settings_.order);
    kernel_.Publish(shared ? shared->MakeKernelFromTaps(taps)
                           : CFFT_Filter_Generator(settings_.order).MakeKernelFromTaps(taps));
}

void CFftParametricEq::DesignIirBands() {
    const double rate = settings_.iirSampleRate;
    anyIirBandActive_ = false;
    for (size_t i = 0; i < std::min(iirBands_.size(), appliedBands_.size()); ++i) {
        const FftEqBand& band = appliedBands_[i];
        const float gainDb = band.enabled ? band.gainDb : 0;
        iirBands_[i].Design(band.kind, gainDb, std::min<double>(band.frequency, 0.48 * rate), rate, band.bandwidth);
        anyIirBandActive_ |= gainDb != 0;
    }
}

// Runs the response through all active bands and returns their number.
int CFftParametricEq::ApplyBands(std::span<double> response) const {
    const double rate = designedRate_;
    int count = 0;
    CBiQuadDouble section;
    for (const FftEqBand& band : appliedBands_) {
        if (!band.IsActive()) continue;
        const bool zeroPhase = band.direction == FftEqBand::kZeroPhase;
        const double frequency = std::min<double>(band.frequency, (zeroPhase ? 0.48 : 0.41667) * rate);
        section.Design(band.kind, zeroPhase ? band.gainDb / 2 : band.gainDb, frequency, kOversampling * rate,
                       band.bandwidth);
        section.Reset();
        if (band.direction != FftEqBand::kBackward) section.ProcessForward(response);
        section.Reset();
        if (band.direction != FftEqBand::kForward) section.ProcessBackward(response);
        ++count;
    }
    return count;
}

std::vector<float> CFftParametricEq::DesignTaps() {
    CFftParametricEq_Callback none;
    CFftParametricEq_Callback& callback = callback_ ? *callback_ : none;

    const auto length = static_cast<size_t>(kOversampling) * static_cast<size_t>(block_) + 4;
    std::vector<double> response(length);
    response[length / 2] = kOversampling;
    activeBands_ = ApplyBands(response);
    callback.OnImpulseResponse(*this, response);

    // The low-pass delays by half its block.
    CFFT_Instance lowPass(antiAliasOrder_);
    const auto step = static_cast<size_t>(lowPass.GetBlockLength());
    std::vector<float> filtered(response.begin(), response.end());
    callback.OnFloatResponse(*this, filtered);
    filtered.resize((length + step / 2 + step - 1) / step * step);
    CFFT_Filter_Generator generator(antiAliasOrder_);
    const FftKernel kernel = generator.DesignLowPass(antiAliasRatio_ / 2, kOversampling);
    for (size_t start = 0; start < filtered.size(); start += step) {
        lowPass.FeedFloat(&filtered[start]);
        lowPass.Multiply(kernel.get());
        lowPass.OutputFloat(&filtered[start]);
    }
    callback.OnLowPassedResponse(*this, filtered);

    std::vector<float> taps(static_cast<size_t>(block_) + 1);
    for (size_t i = 0; i < taps.size(); ++i) taps[i] = filtered[step / 2 + kOversampling * i];
    callback.OnTaps(*this, taps);
    return taps;
}

void CFftParametricEq::StoreResponse(std::span<const float> taps) {
    const platform::CRealFft fft(block_);
    std::vector<float> spectrum(static_cast<size_t>(block_) + 2);
    fft.Forward(taps.data(), spectrum.data());
    for (size_t i = 0; i + 1 < response_.size(); ++i)
        response_[i].store(std::hypot(spectrum[2 * i], spectrum[2 * i + 1]), std::memory_order_relaxed);
}

void CFftParametricEq::GetMagnitudeResponse(std::span<float> magnitudes) const {
    const size_t count = std::min(magnitudes.size(), response_.size());
    for (size_t i = 0; i < count; ++i) magnitudes[i] = response_[i].load(std::memory_order_relaxed);
}

template <class Sample>
void CFftParametricEq::FilterBlock(Sample* samples, size_t channel, const float* kernel) {
    CFFT_Instance& instance = channels_[channel]->instance;
    if constexpr (std::is_same_v<Sample, float>) {
        instance.FeedFloat(samples);
        instance.Multiply(kernel);
        instance.OutputFloat(samples);
    } else {
        instance.FeedInt(samples);
        instance.Multiply(kernel);
        instance.OutputInt(samples);
    }
}

void CFftParametricEq::ClearHistory() {
    for (const auto& channel : channels_) channel->instance.ClearHistory();
}

void CFftParametricEq::Reset() {
    resetRequested_ = true;
}

void CFftParametricEq::Wake() {
    if (thread_) thread_->Wake();
}

void CFftParametricEq::ProcessChannelInt(int32_t* samples, int channel, int count) {
    ProcessChannel(samples, channel, count);
}

void CFftParametricEq::ProcessChannelFloat(float* samples, int channel, int count) {
    ProcessChannel(samples, channel, count);
}

template <class Sample>
void CFftParametricEq::ProcessChannel(Sample* samples, int channel, int count) {
    if (count != block_) {
        DebugPrintf("CFftParametricEq numsamples mismatch: Got %i, must have %i\n", count, block_);
        return;
    }
    if (resetRequested_.exchange(false)) ClearHistory();
    if (const FftKernel& kernel = kernel_.Take()) FilterBlock(samples, static_cast<size_t>(channel), kernel.get());
}

// The FIFOs of all channels hold the same, except while somebody walks along them: the last one tells how much is
// there for all, and how much room.
void CFftParametricEq::Process(const void* const* in, void* const* out, int samples) {
    if (channels_.empty() || samples <= 0) return;
    const bool isNewLength = delay_.SetBlockSize(samples), isReset = resetRequested_.exchange(false);
    if (isNewLength || isReset) restarting_ = true;
    if (skipWhenFlat_ && activeBands_ == 0) {
        restarting_ = true;  // what the FIFOs hold will be old when they are needed again
        return;
    }

    const auto bytes = samples * kSampleBytes;
    bool isReady = false;
    if (!restarting_ || Restart()) {
        if (channels_.back()->input.GetFree() >= bytes)
            for (size_t i = 0; i < channels_.size(); ++i) channels_[i]->input.Put(in[i], bytes);
        else
            ++drops_;
        if (thread_)
            thread_->Wake();
        else
            RunBlocks();
        isReady = IsOutputReady(samples);
    }
    for (size_t i = 0; i < channels_.size(); ++i) {
        if (isReady)
            channels_[i]->output.Get(out[i], bytes);
        else
            std::memset(out[i], 0, static_cast<size_t>(bytes));
    }
}

// Empties everything and fills in the silence that calls of this length need. False while the worker still holds
// something of the old stream.
bool CFftParametricEq::Restart() {
    if (thread_) {
        if (!workerWasAsked_) workerMustForget_ = workerWasAsked_ = true;
        thread_->Wake();
        if (workerMustForget_) return false;
        workerWasAsked_ = false;
    } else {
        ClearHistory();
        for (const auto& channel : channels_) channel->input.Skip(channel->input.GetUsed());
    }
    for (const auto& channel : channels_) {
        channel->output.Skip(channel->output.GetUsed());
        channel->input.PutZeros(delay_.GetDelay() * kSampleBytes);
    }
    primed_ = false;
    preRoll_ = 0;
    restarting_ = false;
    return true;
}

// A worker gets a head start, so that it may be late now and then.
bool CFftParametricEq::IsOutputReady(int samples) {
    const int available = channels_.back()->output.GetUsed() / kSampleBytes;
    if (!thread_) return available >= samples;
    if (primed_ && available < samples) {
        ++drops_;
        primed_ = false;
    }
    if (primed_) return true;
    if (preRoll_ == 0 && available >= block_) preRoll_ = std::min(5 * samples, block_ / 2);
    if (preRoll_ > 0) {
        preRoll_ = std::max(0, preRoll_ - samples);
        primed_ = preRoll_ == 0;
    }
    return false;
}

void CFftParametricEq::RunBlocks() {
    const int bytes = block_ * kSampleBytes;
    while (channels_.back()->input.GetUsed() >= bytes) {
        const FftKernel& kernel = kernel_.Take();
        const bool hasRoom = channels_.back()->output.GetFree() >= bytes;
        if (!hasRoom) ++drops_;
        for (size_t i = 0; i < channels_.size(); ++i) {
            void* const block =
                settings_.floatSamples ? static_cast<void*>(floatBlock_.data()) : static_cast<void*>(intBlock_.data());
            channels_[i]->input.Get(block, bytes);
            if (kernel) {
                if (settings_.floatSamples)
                    FilterBlock(floatBlock_.data(), i, kernel.get());
                else
                    FilterBlock(intBlock_.data(), i, kernel.get());
            }
            if (hasRoom) channels_[i]->output.Put(block, bytes);
        }
    }
}

void CFftParametricEq::ThreadProc(CSimpleThread& thread) {
    platform::SetFlushToZero();
    while (thread.WaitForStop(kWorkerWaitMs)) {
        if (workerMustForget_) {
            for (const auto& channel : channels_) channel->input.Skip(channel->input.GetUsed());
            ClearHistory();
            workerMustForget_ = false;
        }
        RunBlocks();
    }
}
