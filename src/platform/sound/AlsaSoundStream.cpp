#include "platform/sound/AlsaSoundStream.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <string_view>

#include "platform/sound/AlsaLibrary.h"
#include "platform/sound/SoundLoop.h"
#include "platform/text/TextCodec.h"

namespace platform {
namespace {

constexpr int64_t kStreamStallNs = 3'000'000'000;  // wireless headphones take a while to wake

// Listed by the library, but converters or leftovers that nobody listens to.
constexpr std::string_view kNoDevices[] = {"null",  "default", "sysdefault", "lavrate",  "samplerate", "speexrate",
                                           "speex", "oss",     "upmix",      "vdownmix", "usbstream"};
constexpr std::string_view kResamplingServers[] = {"pulse", "pipewire"};

// For each of ALSA's surround channels, ours.
constexpr std::array<uint8_t, 8> kOrder51 = {0, 1, 4, 5, 2, 3}, kOrder71 = {0, 1, 6, 7, 2, 3, 4, 5};

std::string TakeHint(const void* hint, const char* field) {
    const std::unique_ptr<char, decltype(&free)> text(snd_device_name_get_hint(hint, field), free);
    return text ? TextFromUtf8(text.get()) : "";
}

class CAlsaSoundStream : public CSoundStream, private ISoundLoopDevice {
public:
    explicit CAlsaSoundStream(std::string device) : device_(std::move(device)) {}
    ~CAlsaSoundStream() override;

    bool Start(const SoundStreamFormat& format, ISoundStreamCallback& callback) override;
    bool IsMapped() const override { return isMapped_; }

private:
    // These answer ALSA's negative error number when they fail.
    int Configure();
    int StartDevice(int filledBuffers);
    int WaitForBlock(int timeoutMs) override { return WaitForAlsaFrames(pcm_, format_.bufferFrames, timeoutMs); }
    int MoveBlock() override;
    int GetHeldBlocks() const override { return heldBuffers_; }
    int Resume() override { return snd_pcm_resume(pcm_); }
    int Restart() override { return StartDevice(0); }
    int Transfer();

    void Fill();

    const std::string device_;
    SoundStreamFormat format_;
    ISoundStreamCallback* callback_ = nullptr;
    snd_pcm_t* pcm_ = nullptr;
    bool isMapped_ = false;
    int heldBuffers_ = 0;  // that the device has room for
    std::vector<uint8_t> buffer_;
};

CAlsaSoundStream::~CAlsaSoundStream() {
    thread_.Stop();
    if (pcm_) snd_pcm_close(pcm_);
}

bool CAlsaSoundStream::Start(const SoundStreamFormat& format, ISoundStreamCallback& callback) {
    SilenceAlsa();
    format_ = format;
    callback_ = &callback;
    buffer_.resize(static_cast<size_t>(format.GetBufferBytes()));
    int error = snd_pcm_open(&pcm_, device_.c_str(), format.isInput ? SND_PCM_STREAM_CAPTURE : SND_PCM_STREAM_PLAYBACK,
                             SND_PCM_NONBLOCK);
    if (error < 0) pcm_ = nullptr;
    if (error >= 0) error = Configure();
    if (error >= 0) error = StartDevice(format.filledBuffers);
    const SoundLoopSetup loop = {
        .blockFrames = format_.bufferFrames, .rateHz = static_cast<double>(format_.rateHz), .stallNs = kStreamStallNs};
    if (error >= 0) return StartThread(format.priority, [this, loop] { return RunSoundLoop(thread_, loop, *this); });
    errorText_ = error == -ENOENT ? "no such sound device" : TextFromUtf8(snd_strerror(error));
    return false;
}

int CAlsaSoundStream::Configure() {
    snd_pcm_hw_params_t* parameters;
    snd_pcm_hw_params_alloca(&parameters);
    const bool isDirect = format_.access == SoundAccess::Direct;
    const snd_pcm_format_t sampleFormat = format_.sampleBytes == 2   ? SND_PCM_FORMAT_S16_LE
                                          : format_.sampleBytes == 3 ? SND_PCM_FORMAT_S24_3LE
                                                                     : SND_PCM_FORMAT_S32_LE;
    const auto frames = static_cast<snd_pcm_uframes_t>(format_.bufferFrames);
    snd_pcm_uframes_t period = frames, ring = frames * static_cast<unsigned>(format_.bufferCount);

    int error = snd_pcm_hw_params_any(pcm_, parameters);
    if (error >= 0) error = snd_pcm_hw_params_set_rate_resample(pcm_, parameters, !isDirect);
    isMapped_ =
        error >= 0 && isDirect && snd_pcm_hw_params_set_access(pcm_, parameters, SND_PCM_ACCESS_MMAP_INTERLEAVED) == 0;
    if (error >= 0 && !isMapped_) error = snd_pcm_hw_params_set_access(pcm_, parameters, SND_PCM_ACCESS_RW_INTERLEAVED);
    if (error >= 0) error = snd_pcm_hw_params_set_format(pcm_, parameters, sampleFormat);
    if (error >= 0) error = snd_pcm_hw_params_set_channels(pcm_, parameters, static_cast<unsigned>(format_.channels));
    if (error >= 0) error = snd_pcm_hw_params_set_rate(pcm_, parameters, static_cast<unsigned>(format_.rateHz), 0);
    if (error >= 0) error = snd_pcm_hw_params_set_period_size_near(pcm_, parameters, &period, nullptr);
    ring = std::max(ring, 2 * period);  // a mixer's periods may be longer than our buffers
    if (error >= 0) error = snd_pcm_hw_params_set_buffer_size_near(pcm_, parameters, &ring);
    if (error >= 0) error = snd_pcm_hw_params(pcm_, parameters);
    if (error < 0) return error;
    heldBuffers_ = static_cast<int>(ring / frames);
    return heldBuffers_ < 2 ? -EINVAL : SetAlsaWakeFrames(pcm_, frames);
}

int CAlsaSoundStream::StartDevice(int filledBuffers) {
    snd_pcm_drop(pcm_);
    int error = snd_pcm_prepare(pcm_);
    std::ranges::fill(buffer_, 0);
    for (int left = heldBuffers_; error >= 0 && !format_.isInput && left > 0; --left) {
        if (left <= filledBuffers) Fill();
        error = Transfer();
    }
    if (error < 0 || snd_pcm_state(pcm_) == SND_PCM_STATE_RUNNING) return error;
    return snd_pcm_start(pcm_);
}

int CAlsaSoundStream::MoveBlock() {
    if (snd_pcm_sframes_t delay = 0; snd_pcm_delay(pcm_, &delay) == 0) delayFrames_ = static_cast<int>(delay);
    if (!format_.isInput) Fill();
    const int error = Transfer();
    if (format_.isInput && error >= 0) callback_->OnStreamBuffer(buffer_);
    return error;
}

void CAlsaSoundStream::Fill() {
    callback_->OnStreamBuffer(buffer_);
    if (format_.access == SoundAccess::Direct || (format_.channels != 6 && format_.channels != 8)) return;
    const auto& order = format_.channels == 6 ? kOrder51 : kOrder71;
    const auto channels = static_cast<size_t>(format_.channels), bytes = static_cast<size_t>(format_.sampleBytes);
    std::array<uint8_t, 8 * sizeof(int32_t)> frame;
    for (size_t at = 0; at < buffer_.size(); at += channels * bytes) {
        memcpy(frame.data(), &buffer_[at], channels * bytes);
        for (size_t c = 0; c < channels; ++c) memcpy(&buffer_[at + c * bytes], &frame[order[c] * bytes], bytes);
    }
}

int CAlsaSoundStream::Transfer() {
    const auto read = isMapped_ ? snd_pcm_mmap_readi : snd_pcm_readi;
    const auto write = isMapped_ ? snd_pcm_mmap_writei : snd_pcm_writei;
    for (snd_pcm_sframes_t done = 0; done < format_.bufferFrames;) {
        uint8_t* const rest = buffer_.data() + done * format_.channels * format_.sampleBytes;
        const auto frames = static_cast<snd_pcm_uframes_t>(format_.bufferFrames - done);
        const snd_pcm_sframes_t moved = format_.isInput ? read(pcm_, rest, frames) : write(pcm_, rest, frames);
        if (moved > 0) {
            done += moved;
        } else if (moved != 0 && moved != -EAGAIN) {
            return static_cast<int>(moved);
        } else if (WaitForAlsaFrames(pcm_, 1, kSoundWaitMs) <= 0) {
            return -EPIPE;
        }
    }
    return 0;
}

}  // namespace

std::vector<SoundStreamDevice> ListAlsaStreamDevices(bool isInput, SoundAccess access) {
    SilenceAlsa();
    std::vector<SoundStreamDevice> devices;
    void** hints = nullptr;
    if (snd_device_name_hint(-1, "pcm", &hints) < 0) hints = nullptr;
    for (void** hint = hints; hint && *hint; ++hint) {
        const std::string id = TakeHint(*hint, "NAME"), description = TakeHint(*hint, "DESC");
        const bool isOfCard = id.find(':') != std::string::npos;
        if (isOfCard || std::ranges::count(kNoDevices, id) > 0) continue;
        if (TakeHint(*hint, "IOID") == (isInput ? "Output" : "Input")) continue;
        if (access == SoundAccess::Direct && std::ranges::count(kResamplingServers, id) > 0) continue;
        devices.push_back({description.empty() ? id : description.substr(0, description.find('\n')), id});
    }
    if (hints) snd_device_name_free_hint(hints);

    // "plug" widens samples and adds channels for a card that wants that.
    for (const AlsaCardDevice& card : ListAlsaCardDevices()) {
        if (isInput ? card.hasInputs : card.hasOutputs) devices.push_back({card.title, "plug" + card.device});
    }
    return devices;
}

std::unique_ptr<CSoundStream> CreateAlsaSoundStream(const std::string& device) {
    return std::make_unique<CAlsaSoundStream>(Utf8FromText(device));
}

}  // namespace platform
