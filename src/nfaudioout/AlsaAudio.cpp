#include "nfaudioout/AlsaAudio.h"

#include "nfcommonlib/system/settings/ProfileFile.h"
#include "platform/sound/AlsaSoundDriver.h"

namespace {

constexpr char kFile[] = "alsa_audio.ini";

platform::AlsaSoundSettings ReadSettings(const std::string& driverName, const std::string& device) {
    const auto read = [&](const char* key) {
        return ReadProfileInt(kFile, device, key, ReadProfileInt(kFile, driverName, key, 0));
    };
    return {.rateHz = read("rate"), .bufferFrames = read("buffer")};
}

}  // namespace

void InstallAlsaAudio() {
    platform::SetAlsaSettingsReader(ReadSettings);
}
