#include "platform/sound/SimulatedSoundDriver.h"

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <limits>

#include "platform/threads/Clock.h"

namespace platform {
namespace {

constexpr int kMinSimulatedFrames = 8, kMaxSimulatedFrames = 8192;
constexpr int kMaxSimulatedChannels = 256;
constexpr double kMinRate = 8000, kMaxRate = 768000;
constexpr double kMaxClockErrorPpm = 100000;
constexpr double kNsPerSecond = 1e9;
constexpr int64_t kNsPerMs = 1'000'000;

std::atomic<ISimulatedSoundSetup*> installedSetup{nullptr};

int GetSampleBytes(SoundSampleType type) {
    return type == SoundSampleType::Int16 ? 2 : 4;
}

template <class Sample, class Convert>
void ConvertRow(const void* source, void* dest, int count, Convert convert) {
    const auto* const from = static_cast<const Sample*>(source);
    auto* const to = static_cast<decltype(convert(Sample{}))*>(dest);
    std::transform(from, from + count, to, convert);
}

void FromSignal(const int32_t* row, void* half, SoundSampleType type, int count) {
    switch (type) {
        case SoundSampleType::Int16:
            return ConvertRow<int32_t>(row, half, count, [](int32_t x) { return static_cast<int16_t>(x >> 16); });
        case SoundSampleType::Int32:
            return ConvertRow<int32_t>(row, half, count, [](int32_t x) { return x; });
        case SoundSampleType::Int32With24:
            return ConvertRow<int32_t>(row, half, count, [](int32_t x) { return x >> 8; });
    }
}

void ToSignal(const void* half, int32_t* row, SoundSampleType type, int count) {
    switch (type) {
        case SoundSampleType::Int16:
            return ConvertRow<int16_t>(half, row, count, [](int16_t x) { return int32_t{x} * 65536; });
        case SoundSampleType::Int32:
            return ConvertRow<int32_t>(half, row, count, [](int32_t x) { return x; });
        case SoundSampleType::Int32With24:
            return ConvertRow<uint32_t>(half, row, count, [](uint32_t x) { return static_cast<int32_t>(x << 8); });
    }
}

}  // namespace

void SetSimulatedSoundSetup(ISimulatedSoundSetup* setup) {
    installedSetup = setup;
}

ISimulatedSoundSetup* GetSimulatedSoundSetup() {
    return installedSetup;
}

SimulatedSoundTrouble& GetSimulatedSoundTrouble() {
    static SimulatedSoundTrouble trouble;
    return trouble;
}

CSimulatedSoundDriver::Block::Block(int channels, int frames)
    : samples(static_cast<size_t>(channels), std::vector<int32_t>(static_cast<size_t>(frames))) {
    for (auto& row : samples) rows.push_back(row.data());
}

bool CSimulatedSoundDriver::Init() {
    ISimulatedSoundSetup* const setup = installedSetup;
    settings_ = setup ? setup->ReadSettings() : SimulatedSoundSettings();
    settings_.sampleRate = std::clamp(settings_.sampleRate, kMinRate, kMaxRate);
    settings_.bufferFrames = std::clamp(settings_.bufferFrames, kMinSimulatedFrames, kMaxSimulatedFrames);
    settings_.inputCount = std::clamp(settings_.inputCount, 0, kMaxSimulatedChannels);
    settings_.outputCount = std::clamp(settings_.outputCount, 0, kMaxSimulatedChannels);
    settings_.clockErrorPpm = std::clamp(settings_.clockErrorPpm, -kMaxClockErrorPpm, kMaxClockErrorPpm);
    return true;
}

SoundChannelInfo CSimulatedSoundDriver::GetChannelInfo(bool isInput, int channel) const {
    return {(isInput ? "Input " : "Output ") + std::to_string(channel + 1), settings_.sampleType};
}

SoundBufferSizes CSimulatedSoundDriver::GetBufferSizes() const {
    return {.minimum = kMinSimulatedFrames,
            .maximum = kMaxSimulatedFrames,
            .preferred = settings_.bufferFrames,
            .granularity = 1};
}

bool CSimulatedSoundDriver::SetSampleRate(double rate) {
    if (!(rate >= kMinRate && rate <= kMaxRate)) {
        errorText_ = "Sample rate not supported";
        return false;
    }
    const bool changed = rate != settings_.sampleRate;
    if (changed && callback_) {
        callback_->OnSampleRateChanged(rate);
    } else {
        settings_.sampleRate = rate;
    }
    return true;
}

bool CSimulatedSoundDriver::CreateBuffers(std::span<SoundBuffer> buffers, int frames, ISoundDriverCallback& callback) {
    DisposeBuffers();
    if (frames < kMinSimulatedFrames || frames > kMaxSimulatedFrames) {
        errorText_ = "Buffer size not supported";
        return false;
    }
    const size_t halfBytes = static_cast<size_t>(frames * GetSampleBytes(settings_.sampleType));
    memory_.assign(buffers.size() * 2 * halfBytes, std::byte{0});
    std::byte* next = memory_.data();
    for (SoundBuffer& buffer : buffers) {
        buffer.type = settings_.sampleType;
        for (void*& half : buffer.halves) {
            half = next;
            next += halfBytes;
        }
    }
    buffers_.assign(buffers.begin(), buffers.end());
    input_ = Block(settings_.inputCount, frames);
    frames_ = frames;
    depth_.Begin(frames, settings_.sampleRate);
    callback_ = &callback;
    return true;
}

void CSimulatedSoundDriver::DisposeBuffers() {
    Stop();
    buffers_.clear();
    memory_.clear();
    callback_ = nullptr;
    frames_ = 0;
}

bool CSimulatedSoundDriver::Start() {
    if (!callback_) return false;
    Stop();
    if (ISimulatedSoundSetup* const setup = installedSetup) {
        signals_ = setup->Connect(settings_, errorText_);
        if (!signals_) return false;
    }
    index_ = 0;
    position_ = 0;
    nextStall_ = settings_.stallEverySeconds * settings_.sampleRate;
    nextReset_ = settings_.resetEverySeconds * settings_.sampleRate;
    random_.seed();
    FillOutputs();
    const auto run = [this] {
        dueNs_ = MonotonicNs();
        BeginBlock();
        return RunSoundLoop(thread_, {.stallNs = std::numeric_limits<int64_t>::max()}, *this);
    };
    if (thread_.Start("Simulated Audio", !settings_.freeRunning, run, [this] { callback_->OnResetRequest(); })) {
        return true;
    }
    errorText_ = "No thread for the simulated device";
    return false;
}

void CSimulatedSoundDriver::Stop() {
    thread_.Stop();
    signals_.reset();
}

int CSimulatedSoundDriver::WaitForBlock(int timeoutMs) {
    if (!settings_.freeRunning) {
        if (timeoutMs > 0) SleepUntilNs(std::min(readyNs_, MonotonicNs() + timeoutMs * kNsPerMs));
        lateNs_ = MonotonicNs() - dueNs_;
    }
    if (static_cast<double>(lateNs_) > (depth_.GetBlocks() - 1) * GetBlockNs()) return -EPIPE;
    return settings_.freeRunning || dueNs_ + lateNs_ >= readyNs_;
}

int CSimulatedSoundDriver::MoveBlock() {
    if (signals_) signals_->ReadInputs(input_.rows.data(), frames_);
    for (const SoundBuffer& buffer : buffers_) {
        if (!buffer.isInput) continue;
        FromSignal(input_.rows[static_cast<size_t>(buffer.channel)], buffer.halves[index_], settings_.sampleType,
                   frames_);
    }
    outputsTaken_ = false;
    callback_->OnBufferSwitch(
        index_, {.samplePosition = position_, .systemTimeNs = readyNs_, .sampleRate = settings_.sampleRate});
    OutputReady();
    index_ ^= 1;
    position_ += frames_;
    BeginBlock();
    return MakeTrouble() ? 0 : -ENODEV;
}

void CSimulatedSoundDriver::OutputReady() {
    if (outputsTaken_ || !signals_) return;
    for (const SoundBuffer& buffer : buffers_) {
        if (buffer.isInput) continue;
        ToSignal(buffer.halves[index_], outputs_.back().rows[static_cast<size_t>(buffer.channel)], settings_.sampleType,
                 frames_);
    }
    signals_->WriteOutputs(outputs_.front().rows.data(), frames_);
    std::rotate(outputs_.begin(), outputs_.begin() + 1, outputs_.end());
    outputsTaken_ = true;
}

int CSimulatedSoundDriver::Restart() {
    const auto lost = static_cast<int64_t>(static_cast<double>(lateNs_) / GetBlockNs());
    AdvanceClock(static_cast<double>(lost) * GetBlockNs());
    readyNs_ = dueNs_;
    lateNs_ = 0;
    position_ += lost * frames_;
    callback_->OnResyncRequest();
    if (!settings_.freeRunning && depth_.OnDropout(MonotonicNs())) {
        FillOutputs();
        callback_->OnLatenciesChanged();
    }
    return 0;
}

void CSimulatedSoundDriver::FillOutputs() {
    outputs_.clear();
    for (int i = 0; i < (settings_.freeRunning ? 1 : depth_.GetBlocks()); ++i) {
        outputs_.emplace_back(settings_.outputCount, frames_);
    }
}

void CSimulatedSoundDriver::BeginBlock() {
    const int jitterUs = settings_.jitterUs + GetSimulatedSoundTrouble().jitterUs;
    AdvanceClock(GetBlockNs());
    readyNs_ = dueNs_ + std::uniform_int_distribution<int64_t>(0, std::max(jitterUs, 0) * int64_t{1000})(random_);
    lateNs_ = 0;
}

bool CSimulatedSoundDriver::MakeTrouble() {
    SimulatedSoundTrouble& trouble = GetSimulatedSoundTrouble();
    const auto position = static_cast<double>(position_);
    if (trouble.resetRequest.exchange(false) || (nextReset_ > 0 && position >= nextReset_)) return false;
    int stallMs = trouble.stallMs.exchange(0);
    if (nextStall_ > 0 && position >= nextStall_) {
        nextStall_ += settings_.stallEverySeconds * settings_.sampleRate;
        stallMs = settings_.stallMs;
    }
    if (stallMs == 0) return true;
    if (stallMs > 0 && settings_.freeRunning) {
        lateNs_ = stallMs * kNsPerMs;
    } else {
        thread_.WaitForStop(stallMs < 0 ? kForever : static_cast<uint32_t>(stallMs));
    }
    return true;
}

double CSimulatedSoundDriver::GetBlockNs() const {
    const double errorPpm = settings_.clockErrorPpm + GetSimulatedSoundTrouble().clockErrorPpm;
    return frames_ / (settings_.sampleRate * (1 + errorPpm * 1e-6)) * kNsPerSecond;
}

void CSimulatedSoundDriver::AdvanceClock(double ns) {
    dueRemainderNs_ += ns;
    const double whole = std::floor(dueRemainderNs_);
    dueNs_ += static_cast<int64_t>(whole);
    dueRemainderNs_ -= whole;
}

}  // namespace platform
