#pragma once

#include "platform/sound/SoundStream.h"

namespace platform {

// The sound servers and the user's own devices that have a description (.asoundrc, "hint"), then the cards.
std::vector<SoundStreamDevice> ListAlsaStreamDevices(bool isInput, SoundAccess access);
std::unique_ptr<CSoundStream> CreateAlsaSoundStream(const std::string& device);

}  // namespace platform
