#pragma once

#include <string>

#include "nfcommonlib/system/settings/RegistryHandler.h"

namespace serialcommdev {

// The volatile registry key (of the local machine) through which programs reach the front panel's LCD module.
// Glimmerout sends the levels to the module, and writes the module's two texts.
namespace LcdKey {
inline constexpr char kPath[] = "SOFTWARE\\CrystalFontz-Volatile";
inline constexpr char kBacklight[] = "backlight", kKeypad[] = "keypad", kContrast[] = "contrast";
inline constexpr char kFirmware[] = "firmware", kSerialNumber[] = "serno";
inline constexpr int kLedChannels = 8;  // channels 2k and 2k + 1 are green and red of LED k
std::string LedName(int channel);
}  // namespace LcdKey

// That key as the engine and the remote GUI use it. Until it is open, writes do nothing and texts are empty.
// It belongs to one thread at a time.
class CCrystalFontzCtrl {
public:
    bool Open();

    std::string GetFirmware() const { return ReadText(LcdKey::kFirmware); }
    std::string GetSerialNumber() const { return ReadText(LcdKey::kSerialNumber); }

    void SetLed(int channel, int level);
    void ClearLeds();
    void SetBacklight(int percent) { key_.WriteDword(LcdKey::kBacklight, percent); }
    void SetKeypad(int percent) { key_.WriteDword(LcdKey::kKeypad, percent); }
    void SetContrast(int level) { key_.WriteDword(LcdKey::kContrast, level); }

private:
    std::string ReadText(const char* name) const;

    CRegistryHandler key_;
};

}  // namespace serialcommdev
