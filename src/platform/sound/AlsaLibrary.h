#pragma once

#include <string>
#include <vector>

#include <alsa/asoundlib.h>

// What the sound driver and the sound streams both need of ALSA. Failures are its negative error numbers.
namespace platform {

// The library writes its errors to the terminal, again and again while a missing device is looked for.
void SilenceAlsa();

struct AlsaCardDevice {
    std::string title;   // "HDA Intel PCH, ALC269 Analog"
    std::string device;  // "hw:CARD=PCH,DEV=0": card numbers change when cards come and go, their ids hardly do
    bool hasInputs = false, hasOutputs = false;
};
std::vector<AlsaCardDevice> ListAlsaCardDevices();

// The device wakes its thread when so many frames can be moved, and starts only when it is told to.
int SetAlsaWakeFrames(snd_pcm_t* pcm, snd_pcm_uframes_t frames);
// 1 when so many frames can be moved; 0 after the time, or at a wake-up with fewer. -EPIPE after lost buffers,
// -ESTRPIPE after a suspend, -ENODEV when the card is gone.
int WaitForAlsaFrames(snd_pcm_t* pcm, snd_pcm_sframes_t frames, int timeoutMs);

}  // namespace platform
