#include "serialcommdev/lcd/CrystalFontzCtrl.h"

namespace serialcommdev {

std::string LcdKey::LedName(int channel) {
    return "led" + std::to_string(channel);
}

bool CCrystalFontzCtrl::Open() {
    key_.SetVolatile(true);
    key_.SetRootKey(platform::RegistryRoot::LocalMachine);
    return key_.OpenKey(nullptr, LcdKey::kPath);
}

void CCrystalFontzCtrl::SetLed(int channel, int level) {
    if (channel >= 0 && channel < LcdKey::kLedChannels) key_.WriteDword(LcdKey::LedName(channel), level);
}

void CCrystalFontzCtrl::ClearLeds() {
    for (int channel = 0; channel < LcdKey::kLedChannels; ++channel) SetLed(channel, 0);
}

std::string CCrystalFontzCtrl::ReadText(const char* name) const {
    std::string text;
    return key_.ReadString(name, text) ? text : std::string();
}

}  // namespace serialcommdev
