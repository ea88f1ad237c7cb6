#include "platform/sound/AlsaSoundDriver.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <cerrno>
#include <iterator>

#include <unistd.h>

#include "platform/sound/AlsaLibrary.h"
#include "platform/sound/AlsaPcm.h"
#include "platform/sound/SoundDepth.h"
#include "platform/sound/SoundLoop.h"
#include "platform/sound/SoundThread.h"
#include "platform/text/TextCodec.h"
#include "platform/threads/Clock.h"

namespace platform {
namespace {

constexpr double kUsualRate = 48000;
// In order of preference: only the first two carry stereo and RDS.
constexpr double kRates[] = {192000, 176400, kUsualRate, 44100, 96000, 88200};
constexpr uint32_t kClockChangeMs = 200;
constexpr int kUsualFrames = 256;  // at up to 48 kHz, more at higher rates
constexpr int kMinFrames = 16, kMaxFrames = 8192;
constexpr int64_t kStallNs = 1'000'000'000;

std::atomic<AlsaSettingsReader> settingsReader{nullptr};

bool IsMissingDirection(int error) {
    return error == -ENOENT || error == -ENXIO || error == -EINVAL || error == -ENODEV;
}

// ALSA says the same of a card that is missing and of one that this user may not open.
bool IsAnyCardLocked() {
    constexpr int kMaxCards = 32;
    for (int card = 0; card < kMaxCards; ++card) {
        const std::string control = "/dev/snd/controlC" + std::to_string(card);
        if (access(control.c_str(), R_OK | W_OK) != 0 && errno == EACCES) return true;
    }
    return false;
}

// A sound card, or whatever ALSA makes of a device name. Inputs set the pace; a device without inputs is paced by its
// outputs.
class CAlsaSoundDriver : public ISoundDriver, private ISoundLoopDevice {
public:
    CAlsaSoundDriver(std::string name, std::string device) : name_(std::move(name)), device_(std::move(device)) {}
    ~CAlsaSoundDriver() override { DisposeBuffers(); }

    bool Init() override;
    std::string GetName() const override { return name_; }
    int GetVersion() const override { return SND_LIB_VERSION; }
    std::string GetErrorText() const override { return errorText_; }

    int GetInputCount() const override { return input_.GetChannelCount(); }
    int GetOutputCount() const override { return output_.GetChannelCount(); }
    SoundChannelInfo GetChannelInfo(bool isInput, int channel) const override;
    SoundBufferSizes GetBufferSizes() const override;
    double GetSampleRate() const override { return rate_; }
    bool SetSampleRate(double rate) override;
    std::vector<SoundClockSource> GetClockSources() const override { return {}; }
    bool SetClockSource(int) override { return false; }

    bool CreateBuffers(std::span<SoundBuffer> buffers, int frames, ISoundDriverCallback& callback) override;
    void DisposeBuffers() override;
    bool Start() override;
    void Stop() override;
    void OutputReady() override;

    int GetInputLatency() const override { return frames_; }
    int GetOutputLatency() const override { return std::max(output_.GetBlocksAhead() - 1, 0) * frames_; }

private:
    // One pointer for each channel of the device and direction, for either buffer half.
    using Halves = std::array<std::vector<void*>, 2>;

    CAlsaPcm& GetPacemaker() { return input_.IsOpen() ? input_ : output_; }
    bool Fail(const char* action, int error);
    bool IsRateSupported(double rate) const;
    void ChooseRate();
    int TryRate(double rate);
    void TakeRate(double rate);
    int ConfigureDevice(int frames);
    int StartDevice();
    void StopDevice();

    // On the audio thread.
    int WaitForBlock(int timeoutMs) override { return GetPacemaker().Wait(timeoutMs); }
    int MoveBlock() override;
    int GetHeldBlocks() const override { return depth_.GetBlocks(); }
    int Resume() override { return snd_pcm_resume(GetPacemaker().GetHandle()); }
    int Restart() override;

    const std::string name_, device_;
    std::string errorText_;
    CAlsaPcm input_{SND_PCM_STREAM_CAPTURE}, output_{SND_PCM_STREAM_PLAYBACK};
    CSoundDepth depth_;
    AlsaSoundSettings settings_;
    double rate_ = kUsualRate;
    bool linked_ = false;  // one start starts both directions in the same instant

    ISoundDriverCallback* callback_ = nullptr;
    int frames_ = 0;
    std::vector<std::byte> memory_;
    Halves inputHalves_, outputHalves_;

    CSoundThread thread_;
    int index_ = 0;
    int64_t position_ = 0;
    bool outputsTaken_ = false;
    int outputError_ = 0;
};

bool CAlsaSoundDriver::Fail(const char* action, int error) {
    errorText_ = std::string(action) + ": " + TextFromUtf8(snd_strerror(error));
    return false;
}

bool CAlsaSoundDriver::Init() {
    SilenceAlsa();
    const int inputError = input_.Open(device_);
    if (inputError < 0 && !IsMissingDirection(inputError)) return Fail("Cannot open the inputs", inputError);
    const int outputError = output_.Open(device_);
    if (outputError < 0 && !IsMissingDirection(outputError)) return Fail("Cannot open the outputs", outputError);
    if (!input_.IsOpen() && !output_.IsOpen()) {
        if (inputError == -EINVAL || outputError == -EINVAL) return Fail("Cannot open the device", outputError);
        errorText_ = IsAnyCardLocked() ? "Not found, or open to the group \"audio\" only" : "Not found";
        return false;
    }
    if (const AlsaSettingsReader read = settingsReader) settings_ = read(name_, TextFromUtf8(device_));
    ChooseRate();
    return true;
}

// Inputs and outputs share one clock; many cards play faster than they record.
bool CAlsaSoundDriver::IsRateSupported(double rate) const {
    return (!input_.IsOpen() || input_.IsRateSupported(rate)) && (!output_.IsOpen() || output_.IsRateSupported(rate));
}

void CAlsaSoundDriver::ChooseRate() {
    std::vector<double> rates;
    if (settings_.rateHz > 0) rates.push_back(GetPacemaker().GetNearestRate(settings_.rateHz));
    std::ranges::copy_if(kRates, std::back_inserter(rates), [this](double rate) { return IsRateSupported(rate); });
    if (rates.empty()) rates.push_back(GetPacemaker().GetNearestRate(kUsualRate));
    const bool isAnyTaken = std::ranges::any_of(rates, [this](double rate) { return TryRate(rate) >= 0; });
    if (!isAnyTaken) TakeRate(rates.front());  // its clock may be missing, and CreateBuffers fails until that is there
}

// Cards that follow the studio's clock list rates that they refuse once they are configured. Others refuse one for a
// moment, while their own clock changes to it, and must not be left at a lower one for that.
int CAlsaSoundDriver::TryRate(double rate) {
    TakeRate(rate);
    const int frames = GetBufferSizes().preferred;
    depth_.Begin(frames, rate);
    int error = -EINVAL;
    for (int attempt = 0; attempt < 2 && error < 0; ++attempt) {
        if (attempt > 0) SleepMs(kClockChangeMs);
        error = ConfigureDevice(frames);
        for (CAlsaPcm* const pcm : {&input_, &output_}) {
            if (pcm->IsOpen()) snd_pcm_hw_free(pcm->GetHandle());  // or it would tie the other one to this rate
        }
    }
    return error;
}

void CAlsaSoundDriver::TakeRate(double rate) {
    rate_ = rate;
    for (CAlsaPcm* const pcm : {&input_, &output_}) {
        if (pcm->IsOpen()) pcm->ChooseChannels(rate);
    }
}

SoundChannelInfo CAlsaSoundDriver::GetChannelInfo(bool isInput, int channel) const {
    return {(isInput ? "Input " : "Output ") + std::to_string(channel + 1),
            (isInput ? input_ : output_).GetSampleType()};
}

SoundBufferSizes CAlsaSoundDriver::GetBufferSizes() const {
    int smallest = kMinFrames, largest = kMaxFrames;
    for (const CAlsaPcm* const pcm : {&input_, &output_}) {
        if (!pcm->IsOpen()) continue;
        const auto [minimum, maximum] = pcm->GetBlockRange(rate_);
        smallest = std::max(smallest, minimum);
        largest = std::min(largest, maximum);
    }
    smallest = static_cast<int>(std::bit_ceil(static_cast<unsigned>(smallest)));
    largest = std::max(smallest, static_cast<int>(std::bit_floor(static_cast<unsigned>(std::max(largest, 1)))));
    int preferred = kUsualFrames;
    for (double rate = kUsualRate; rate < rate_; rate *= 2) preferred *= 2;
    if (settings_.bufferFrames > 0) {
        preferred = static_cast<int>(std::bit_floor(static_cast<unsigned>(settings_.bufferFrames)));
    }
    return {.minimum = smallest,
            .maximum = largest,
            .preferred = std::clamp(preferred, smallest, largest),
            .granularity = -1};
}

bool CAlsaSoundDriver::SetSampleRate(double rate) {
    if (!IsRateSupported(rate)) return Fail("Sample rate", -EINVAL);
    if (rate == rate_) return true;
    if (callback_) {
        callback_->OnSampleRateChanged(rate);
        return true;
    }
    const double former = rate_;
    const int error = TryRate(rate);
    if (error >= 0) return true;
    TakeRate(former);
    return Fail("Sample rate", error);
}

bool CAlsaSoundDriver::CreateBuffers(std::span<SoundBuffer> buffers, int frames, ISoundDriverCallback& callback) {
    DisposeBuffers();
    depth_.Begin(frames, rate_);
    const int error = ConfigureDevice(frames);
    if (error < 0) return Fail("Rate or buffer size refused, or no clock", error);
    linked_ = input_.IsOpen() && output_.IsOpen() && snd_pcm_link(input_.GetHandle(), output_.GetHandle()) == 0;

    const size_t halfBytes = static_cast<size_t>(frames) * sizeof(int32_t);
    memory_.assign(buffers.size() * 2 * halfBytes, std::byte{0});
    std::byte* next = memory_.data();
    for (size_t half = 0; half < 2; ++half) {
        inputHalves_[half].assign(static_cast<size_t>(GetInputCount()), nullptr);
        outputHalves_[half].assign(static_cast<size_t>(GetOutputCount()), nullptr);
        for (SoundBuffer& buffer : buffers) {
            Halves& halves = buffer.isInput ? inputHalves_ : outputHalves_;
            halves[half].at(static_cast<size_t>(buffer.channel)) = next;
            buffer.type = (buffer.isInput ? input_ : output_).GetSampleType();
            buffer.halves[half] = next;
            next += halfBytes;
        }
    }
    frames_ = frames;
    callback_ = &callback;
    return true;
}

void CAlsaSoundDriver::DisposeBuffers() {
    Stop();
    if (linked_) snd_pcm_unlink(input_.GetHandle());
    linked_ = false;
    callback_ = nullptr;
    memory_.clear();
    frames_ = 0;
}

bool CAlsaSoundDriver::Start() {
    if (!callback_) return false;
    Stop();
    index_ = 0;
    position_ = 0;
    const int error = StartDevice();
    if (error < 0) {
        StopDevice();
        return Fail("Cannot start the device", error);
    }
    const SoundLoopSetup loop = {.blockFrames = frames_, .rateHz = rate_, .stallNs = kStallNs};
    const auto run = [this, loop] { return RunSoundLoop(thread_, loop, *this); };
    if (thread_.Start("ALSA audio", true, run, [this] { callback_->OnResetRequest(); })) return true;
    StopDevice();
    errorText_ = "No thread for the device";
    return false;
}

void CAlsaSoundDriver::Stop() {
    thread_.Stop();
    StopDevice();
}

int CAlsaSoundDriver::ConfigureDevice(int frames) {
    int error = 0;
    for (CAlsaPcm* const pcm : {&input_, &output_}) {
        if (error < 0 || !pcm->IsOpen()) continue;
        error = pcm->Configure(rate_, frames, depth_.GetBlocks());
        if (error < 0) error = pcm->Configure(rate_, frames, CSoundDepth::kUsualBlocks);  // no memory for more
    }
    return error;
}

int CAlsaSoundDriver::StartDevice() {
    StopDevice();
    int error = 0;
    for (CAlsaPcm* const pcm : {&input_, &output_}) {
        if (error >= 0 && pcm->IsOpen()) error = snd_pcm_prepare(pcm->GetHandle());
    }
    for (int i = output_.GetBlocksAhead(); error >= 0 && output_.IsOpen() && i > 0; --i) {
        error = output_.Write({}, frames_);  // silence
    }
    if (error >= 0 && output_.IsOpen()) error = snd_pcm_start(output_.GetHandle());
    if (error >= 0 && input_.IsOpen() && !linked_) error = snd_pcm_start(input_.GetHandle());
    return error;
}

void CAlsaSoundDriver::StopDevice() {
    if (output_.IsOpen()) snd_pcm_drop(output_.GetHandle());
    if (input_.IsOpen()) snd_pcm_drop(input_.GetHandle());
}

int CAlsaSoundDriver::MoveBlock() {
    const auto half = static_cast<size_t>(index_);
    const SoundTimeInfo time = {.samplePosition = position_, .systemTimeNs = MonotonicNs(), .sampleRate = rate_};
    if (input_.IsOpen()) {
        const int error = input_.Read(inputHalves_[half], frames_);
        if (error < 0) return error;
    }
    outputsTaken_ = false;
    callback_->OnBufferSwitch(index_, time);
    OutputReady();
    index_ ^= 1;
    position_ += frames_;
    return outputError_;
}

void CAlsaSoundDriver::OutputReady() {
    if (!outputsTaken_) {
        outputError_ = output_.IsOpen() ? output_.Write(outputHalves_[static_cast<size_t>(index_)], frames_) : 0;
    }
    outputsTaken_ = true;
}

int CAlsaSoundDriver::Restart() {
    const int latency = GetOutputLatency();
    int error = 0;
    if (depth_.OnDropout(MonotonicNs())) {
        StopDevice();
        error = ConfigureDevice(frames_);
    }
    if (error >= 0) error = StartDevice();
    if (error >= 0) callback_->OnResyncRequest();
    if (GetOutputLatency() != latency) callback_->OnLatenciesChanged();
    return error;
}

}  // namespace

void SetAlsaSettingsReader(AlsaSettingsReader reader) {
    settingsReader = reader;
}

std::vector<std::string> ListAlsaSoundDrivers() {
    std::vector<std::string> names;
    for (const AlsaCardDevice& card : ListAlsaCardDevices()) names.push_back(card.title + " (" + card.device + ")");
    return names;
}

std::unique_ptr<ISoundDriver> CreateAlsaSoundDriver(const std::string& name) {
    const size_t start = name.rfind(" (");
    if (start == std::string::npos || name.back() != ')') return nullptr;
    const std::string device = name.substr(start + 2, name.size() - start - 3);
    return std::make_unique<CAlsaSoundDriver>(name, Utf8FromText(device));
}

}  // namespace platform
