#include "platform/sound/AlsaPcm.h"

#include <algorithm>
#include <cerrno>
#include <cstring>

#include "platform/sound/AlsaLibrary.h"

namespace platform {
namespace {

constexpr unsigned kMaxChannels = 256;  // more means that the device converts, and takes any number
constexpr unsigned kUsualChannels = 2;
constexpr snd_pcm_uframes_t kMinBlocksInBuffer = 2;

constexpr snd_pcm_access_t kAccesses[] = {SND_PCM_ACCESS_MMAP_INTERLEAVED, SND_PCM_ACCESS_MMAP_NONINTERLEAVED,
                                          SND_PCM_ACCESS_MMAP_COMPLEX};

// In order of preference. Packed 24-bit samples, as USB cards have them, travel as Int32.
struct Format {
    snd_pcm_format_t format;
    SoundSampleType type;
};
constexpr Format kFormats[] = {{SND_PCM_FORMAT_S32_LE, SoundSampleType::Int32},
                               {SND_PCM_FORMAT_S24_3LE, SoundSampleType::Int32},
                               {SND_PCM_FORMAT_S24_LE, SoundSampleType::Int32With24},
                               {SND_PCM_FORMAT_S16_LE, SoundSampleType::Int16}};

// A channel's samples in the device's memory.
struct Area {
    Area(const snd_pcm_channel_area_t& area, snd_pcm_uframes_t offset)
        : first(static_cast<uint8_t*>(area.addr) + (area.first + offset * area.step) / 8), step(area.step / 8) {}
    uint8_t* first;
    size_t step;
};

template <class Sample>
void CopyFromArea(const Area& area, void* half, int start, int count) {
    auto* const dest = static_cast<Sample*>(half) + start;
    for (int i = 0; i < count; ++i) memcpy(&dest[i], area.first + static_cast<size_t>(i) * area.step, sizeof(Sample));
}

template <class Sample>
void CopyToArea(const Area& area, const void* half, int start, int count) {
    const auto* const source = static_cast<const Sample*>(half) + start;
    for (int i = 0; i < count; ++i) memcpy(area.first + static_cast<size_t>(i) * area.step, &source[i], sizeof(Sample));
}

void CopyFromPacked24(const Area& area, void* half, int start, int count) {
    auto* const dest = static_cast<uint8_t*>(half) + start * 4;
    for (int i = 0; i < count; ++i) {
        dest[i * 4] = 0;
        memcpy(dest + i * 4 + 1, area.first + static_cast<size_t>(i) * area.step, 3);
    }
}

void CopyToPacked24(const Area& area, const void* half, int start, int count) {
    const auto* const source = static_cast<const uint8_t*>(half) + start * 4;
    for (int i = 0; i < count; ++i) memcpy(area.first + static_cast<size_t>(i) * area.step, source + i * 4 + 1, 3);
}

}  // namespace

int CAlsaPcm::Open(const std::string& device) {
    Close();
    int error = snd_pcm_open(&pcm_, device.c_str(), direction_, SND_PCM_NONBLOCK);
    if (error < 0) {
        pcm_ = nullptr;
        return error;
    }
    snd_pcm_hw_params_t* parameters;
    snd_pcm_hw_params_alloca(&parameters);
    error = snd_pcm_hw_params_any(pcm_, parameters);
    if (error >= 0) error = ChooseFormat(parameters);
    if (error < 0) Close();
    return error;
}

void CAlsaPcm::Close() {
    if (pcm_) snd_pcm_close(pcm_);
    pcm_ = nullptr;
    channels_ = 0;
}

int CAlsaPcm::ChooseFormat(snd_pcm_hw_params_t* parameters) {
    const auto* const access = std::find_if(
        std::begin(kAccesses), std::end(kAccesses),
        [&](snd_pcm_access_t candidate) { return snd_pcm_hw_params_set_access(pcm_, parameters, candidate) == 0; });
    const auto* const format = std::find_if(std::begin(kFormats), std::end(kFormats), [&](const Format& candidate) {
        return snd_pcm_hw_params_set_format(pcm_, parameters, candidate.format) == 0;
    });
    if (access == std::end(kAccesses) || format == std::end(kFormats)) return -EINVAL;
    access_ = *access;
    format_ = format->format;
    return 0;
}

SoundSampleType CAlsaPcm::GetSampleType() const {
    const auto* const format = std::find_if(std::begin(kFormats), std::end(kFormats),
                                            [this](const Format& candidate) { return candidate.format == format_; });
    return format == std::end(kFormats) ? SoundSampleType::Int32 : format->type;
}

int CAlsaPcm::SetFormat(snd_pcm_hw_params_t* parameters) const {
    int error = snd_pcm_hw_params_any(pcm_, parameters);
    // Only the device's own rates: ALSA's converters are poor, and lose blocks between 44.1 and 48 kHz.
    if (error >= 0) error = snd_pcm_hw_params_set_rate_resample(pcm_, parameters, 0);
    if (error >= 0) error = snd_pcm_hw_params_set_access(pcm_, parameters, access_);
    if (error >= 0) error = snd_pcm_hw_params_set_format(pcm_, parameters, format_);
    return error;
}

int CAlsaPcm::SetStream(snd_pcm_hw_params_t* parameters, double rate) const {
    int error = SetFormat(parameters);
    if (error >= 0) error = snd_pcm_hw_params_set_rate(pcm_, parameters, static_cast<unsigned>(rate), 0);
    if (error >= 0) error = snd_pcm_hw_params_set_channels(pcm_, parameters, channels_);
    return error;
}

bool CAlsaPcm::IsRateSupported(double rate) const {
    snd_pcm_hw_params_t* parameters;
    snd_pcm_hw_params_alloca(&parameters);
    return SetFormat(parameters) >= 0 &&
           snd_pcm_hw_params_test_rate(pcm_, parameters, static_cast<unsigned>(rate), 0) == 0;
}

double CAlsaPcm::GetNearestRate(double rate) const {
    snd_pcm_hw_params_t* parameters;
    snd_pcm_hw_params_alloca(&parameters);
    auto nearest = static_cast<unsigned>(rate);
    if (SetFormat(parameters) >= 0) snd_pcm_hw_params_set_rate_near(pcm_, parameters, &nearest, nullptr);
    return nearest;
}

void CAlsaPcm::ChooseChannels(double rate) {
    snd_pcm_hw_params_t* parameters;
    snd_pcm_hw_params_alloca(&parameters);
    if (SetFormat(parameters) < 0) return;
    snd_pcm_hw_params_set_rate(pcm_, parameters, static_cast<unsigned>(rate), 0);
    if (snd_pcm_hw_params_get_channels_max(parameters, &channels_) < 0 || channels_ <= kMaxChannels) return;
    channels_ = kUsualChannels;
    snd_pcm_hw_params_set_channels_near(pcm_, parameters, &channels_);
}

std::pair<int, int> CAlsaPcm::GetBlockRange(double rate) const {
    snd_pcm_hw_params_t* parameters;
    snd_pcm_hw_params_alloca(&parameters);
    snd_pcm_uframes_t smallest = 0, largest = 0, buffer = 0;
    if (SetStream(parameters, rate) < 0 || snd_pcm_hw_params_get_period_size_min(parameters, &smallest, nullptr) < 0 ||
        snd_pcm_hw_params_get_period_size_max(parameters, &largest, nullptr) < 0 ||
        snd_pcm_hw_params_get_buffer_size_max(parameters, &buffer) < 0) {
        return {0, 0};
    }
    constexpr snd_pcm_uframes_t kLimit = 1 << 20;
    largest = std::min({largest, buffer / kMinBlocksInBuffer, kLimit});
    return {static_cast<int>(std::min(smallest, kLimit)), static_cast<int>(largest)};
}

int CAlsaPcm::Configure(double rate, int blockFrames, int blocksAhead) {
    snd_pcm_hw_params_t* parameters;
    snd_pcm_hw_params_alloca(&parameters);
    const auto block = static_cast<snd_pcm_uframes_t>(blockFrames);
    snd_pcm_uframes_t period = block;
    const auto wanted = static_cast<snd_pcm_uframes_t>(blocksAhead);
    snd_pcm_uframes_t buffer = block * (wanted + 1);  // late reads find their input

    int error = SetStream(parameters, rate);
    if (error >= 0) error = snd_pcm_hw_params_set_period_size_near(pcm_, parameters, &period, nullptr);
    if (error >= 0) error = snd_pcm_hw_params_set_buffer_size_near(pcm_, parameters, &buffer);
    if (error >= 0) error = snd_pcm_hw_params(pcm_, parameters);
    if (error < 0) return error;
    // A longer period would bring blocks in bursts.
    if (period > block || buffer < block * kMinBlocksInBuffer) return -EINVAL;

    const snd_pcm_uframes_t filled = std::min(buffer / block, wanted);
    blocksAhead_ = static_cast<int>(filled);
    const snd_pcm_uframes_t wakeFrames = IsInput() ? block : buffer - (filled - 1) * block;
    wakeFrames_ = static_cast<snd_pcm_sframes_t>(wakeFrames);
    return SetAlsaWakeFrames(pcm_, wakeFrames);
}

int CAlsaPcm::Wait(int timeoutMs) {
    return WaitForAlsaFrames(pcm_, wakeFrames_, timeoutMs);
}

// copy(areas, offset in the device's memory, offset in the block, frames) for each piece that lies in one place.
template <class Copy>
int CAlsaPcm::Transfer(int frames, Copy copy) {
    snd_pcm_sframes_t ready = snd_pcm_avail_update(pcm_);
    // That is as of the card's last interrupt, which inputs may have before outputs. So ask the card itself.
    if (ready >= 0 && ready < frames) ready = snd_pcm_avail(pcm_);
    if (ready < 0) return static_cast<int>(ready);
    for (int done = 0; done < frames;) {
        const snd_pcm_channel_area_t* areas = nullptr;
        snd_pcm_uframes_t offset = 0;
        auto count = static_cast<snd_pcm_uframes_t>(frames - done);
        const int error = snd_pcm_mmap_begin(pcm_, &areas, &offset, &count);
        if (error < 0) return error;
        if (count == 0) return -EPIPE;
        copy(areas, offset, done, static_cast<int>(count));
        const snd_pcm_sframes_t committed = snd_pcm_mmap_commit(pcm_, offset, count);
        if (committed < 0) return static_cast<int>(committed);
        if (static_cast<snd_pcm_uframes_t>(committed) != count) return -EPIPE;
        done += static_cast<int>(count);
    }
    return 0;
}

int CAlsaPcm::Read(std::span<void* const> channels, int frames) {
    return Transfer(frames, [&](const snd_pcm_channel_area_t* areas, snd_pcm_uframes_t offset, int start, int count) {
        for (size_t i = 0; i < channels.size(); ++i) {
            if (!channels[i]) continue;
            const Area area(areas[i], offset);
            if (format_ == SND_PCM_FORMAT_S24_3LE) {
                CopyFromPacked24(area, channels[i], start, count);
            } else if (format_ == SND_PCM_FORMAT_S16_LE) {
                CopyFromArea<int16_t>(area, channels[i], start, count);
            } else {
                CopyFromArea<int32_t>(area, channels[i], start, count);
            }
        }
    });
}

int CAlsaPcm::Write(std::span<void* const> channels, int frames) {
    return Transfer(frames, [&](const snd_pcm_channel_area_t* areas, snd_pcm_uframes_t offset, int start, int count) {
        for (size_t i = 0; i < channels_; ++i) {
            const Area area(areas[i], offset);
            if (i >= channels.size() || !channels[i]) {
                snd_pcm_area_silence(&areas[i], offset, static_cast<unsigned>(count), format_);
            } else if (format_ == SND_PCM_FORMAT_S24_3LE) {
                CopyToPacked24(area, channels[i], start, count);
            } else if (format_ == SND_PCM_FORMAT_S16_LE) {
                CopyToArea<int16_t>(area, channels[i], start, count);
            } else {
                CopyToArea<int32_t>(area, channels[i], start, count);
            }
        }
    });
}

}  // namespace platform
