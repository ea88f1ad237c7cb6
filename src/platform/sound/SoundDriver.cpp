#include "platform/sound/SoundDriver.h"

#include "platform/sound/AlsaSoundDriver.h"
#include "platform/sound/SimulatedSound.h"
#include "platform/sound/SimulatedSoundDriver.h"

namespace platform {

std::vector<std::string> ListSoundDrivers() {
    std::vector<std::string> names = ListAlsaSoundDrivers();
    names.emplace_back(kSimulatedSoundName);
    return names;
}

std::unique_ptr<ISoundDriver> CreateSoundDriver(const std::string& name) {
    if (name == kSimulatedSoundName) return std::make_unique<CSimulatedSoundDriver>();
    return CreateAlsaSoundDriver(name);
}

}  // namespace platform
