#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/sound/SoundDriver.h"

namespace platform {

// What the operator has set for one device; 0 leaves it to the driver.
struct AlsaSoundSettings {
    int rateHz = 0;
    int bufferFrames = 0;
};
// Asked whenever a driver is initialised. Null: no device has settings.
using AlsaSettingsReader = AlsaSoundSettings (*)(const std::string& driverName, const std::string& device);
void SetAlsaSettingsReader(AlsaSettingsReader reader);

// "HDA Intel PCH, ALC269 Analog (hw:CARD=PCH,DEV=0)": the part in brackets is what ALSA opens.
std::vector<std::string> ListAlsaSoundDrivers();

// Null when the name has no device in brackets. Whether the device is there shows in Init.
std::unique_ptr<ISoundDriver> CreateAlsaSoundDriver(const std::string& name);

}  // namespace platform
