#pragma once

#include <atomic>
#include <span>
#include <string>
#include <utility>

#include <alsa/asoundlib.h>

#include "platform/sound/SoundDriver.h"

namespace platform {

// One direction of an ALSA device, moved in whole blocks between its own memory and one buffer for each channel.
// Operations answer 0 or ALSA's negative error number.
class CAlsaPcm {
public:
    explicit CAlsaPcm(snd_pcm_stream_t direction) : direction_(direction) {}
    ~CAlsaPcm() { Close(); }
    CAlsaPcm(const CAlsaPcm&) = delete;
    CAlsaPcm& operator=(const CAlsaPcm&) = delete;

    // Also finds out the sample format.
    int Open(const std::string& device);
    void Close();
    bool IsOpen() const { return pcm_ != nullptr; }
    bool IsInput() const { return direction_ == SND_PCM_STREAM_CAPTURE; }
    snd_pcm_t* GetHandle() const { return pcm_; }

    SoundSampleType GetSampleType() const;
    bool IsRateSupported(double rate) const;
    double GetNearestRate(double rate) const;

    // For the next two and Configure, which come after it at the same rate. All that the device has: a digital link
    // carries fewer at a high rate.
    void ChooseChannels(double rate);
    int GetChannelCount() const { return static_cast<int>(channels_); }
    std::pair<int, int> GetBlockRange(double rate) const;  // frames; 0 when the device doesn't say

    // The blocks ahead are those that an output is kept filled. A device with less room takes what it can.
    int Configure(double rate, int blockFrames, int blocksAhead);
    int GetBlocksAhead() const { return blocksAhead_; }  // after that, any thread

    // 1 when an input has a whole block, or an output needs one; 0 after the time.
    int Wait(int timeoutMs);

    // One pointer for each channel of the device, null for those not in use. Outputs without one are silent.
    int Read(std::span<void* const> channels, int frames);
    int Write(std::span<void* const> channels, int frames);

private:
    int ChooseFormat(snd_pcm_hw_params_t* parameters);
    int SetFormat(snd_pcm_hw_params_t* parameters) const;
    int SetStream(snd_pcm_hw_params_t* parameters, double rate) const;  // format, rate and channels
    template <class Copy>
    int Transfer(int frames, Copy copy);

    const snd_pcm_stream_t direction_;
    snd_pcm_t* pcm_ = nullptr;
    snd_pcm_access_t access_ = SND_PCM_ACCESS_MMAP_INTERLEAVED;
    snd_pcm_format_t format_ = SND_PCM_FORMAT_UNKNOWN;
    unsigned channels_ = 0;
    std::atomic<int> blocksAhead_{0};
    snd_pcm_sframes_t wakeFrames_ = 0;
};

}  // namespace platform
