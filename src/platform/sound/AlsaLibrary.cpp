#include "platform/sound/AlsaLibrary.h"

#include <array>
#include <cerrno>

#include <poll.h>

#include "platform/text/TextCodec.h"

namespace platform {
namespace {

constexpr unsigned kMaxDescriptors = 16;

void IgnoreError(const char*, int, const char*, int, const char*, ...) {}

int GetReadiness(snd_pcm_t* pcm, snd_pcm_sframes_t frames) {
    const snd_pcm_sframes_t ready = snd_pcm_avail_update(pcm);
    return ready < 0 ? static_cast<int>(ready) : ready >= frames;
}

// A card that is unplugged or suspended goes on answering with the frames that it had, while poll returns at once.
int GetStateError(snd_pcm_t* pcm) {
    switch (snd_pcm_state(pcm)) {
        case SND_PCM_STATE_XRUN:
            return -EPIPE;
        case SND_PCM_STATE_SUSPENDED:
            return -ESTRPIPE;
        case SND_PCM_STATE_DISCONNECTED:
            return -ENODEV;
        default:
            return 0;
    }
}

}  // namespace

void SilenceAlsa() {
    static const int done = snd_lib_error_set_handler(IgnoreError);
    (void)done;
}

std::vector<AlsaCardDevice> ListAlsaCardDevices() {
    SilenceAlsa();
    snd_ctl_card_info_t* card;
    snd_ctl_card_info_alloca(&card);
    snd_pcm_info_t* info;
    snd_pcm_info_alloca(&info);
    std::vector<AlsaCardDevice> devices;
    for (int cardIndex = -1; snd_card_next(&cardIndex) == 0 && cardIndex >= 0;) {
        snd_ctl_t* control = nullptr;
        if (snd_ctl_open(&control, ("hw:" + std::to_string(cardIndex)).c_str(), 0) < 0) continue;
        const bool hasCard = snd_ctl_card_info(control, card) >= 0;
        for (int device = -1; hasCard && snd_ctl_pcm_next_device(control, &device) == 0 && device >= 0;) {
            const auto describe = [&](snd_pcm_stream_t direction) {
                snd_pcm_info_set_device(info, static_cast<unsigned>(device));
                snd_pcm_info_set_subdevice(info, 0);
                snd_pcm_info_set_stream(info, direction);
                return snd_ctl_pcm_info(control, info) >= 0;
            };
            const bool hasInputs = describe(SND_PCM_STREAM_CAPTURE), hasOutputs = describe(SND_PCM_STREAM_PLAYBACK);
            // The name is that of the last stream that was found.
            if (!hasOutputs && !describe(SND_PCM_STREAM_CAPTURE)) continue;
            devices.push_back(
                {TextFromUtf8(std::string(snd_ctl_card_info_get_name(card)) + ", " + snd_pcm_info_get_name(info)),
                 "hw:CARD=" + TextFromUtf8(snd_ctl_card_info_get_id(card)) + ",DEV=" + std::to_string(device),
                 hasInputs, hasOutputs});
        }
        snd_ctl_close(control);
    }
    return devices;
}

int SetAlsaWakeFrames(snd_pcm_t* pcm, snd_pcm_uframes_t frames) {
    snd_pcm_sw_params_t* parameters;
    snd_pcm_sw_params_alloca(&parameters);
    snd_pcm_uframes_t boundary = 0;
    int error = snd_pcm_sw_params_current(pcm, parameters);
    if (error >= 0) error = snd_pcm_sw_params_get_boundary(parameters, &boundary);
    if (error >= 0) error = snd_pcm_sw_params_set_start_threshold(pcm, parameters, boundary);
    if (error >= 0) error = snd_pcm_sw_params_set_avail_min(pcm, parameters, frames);
    return error < 0 ? error : snd_pcm_sw_params(pcm, parameters);
}

// In place of snd_pcm_wait, which crashes on devices that convert the sample rate (alsa-lib 1.2.8).
int WaitForAlsaFrames(snd_pcm_t* pcm, snd_pcm_sframes_t frames, int timeoutMs) {
    if (const int readiness = GetReadiness(pcm, frames); readiness != 0) return readiness;
    std::array<pollfd, kMaxDescriptors> descriptors;
    const int count = snd_pcm_poll_descriptors(pcm, descriptors.data(), kMaxDescriptors);
    if (count < 0) return count;
    if (poll(descriptors.data(), static_cast<nfds_t>(count), timeoutMs) > 0) {
        // Some devices take the signal back here.
        unsigned short events = 0;
        snd_pcm_poll_descriptors_revents(pcm, descriptors.data(), static_cast<unsigned>(count), &events);
    }
    const int readiness = GetReadiness(pcm, frames);
    return readiness != 0 ? readiness : GetStateError(pcm);
}

}  // namespace platform
