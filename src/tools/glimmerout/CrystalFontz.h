#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "glimmerout/LcdLink.h"
#include "glimmerout/Pictures.h"
#include "nfcommonlib/system/settings/RegistryHandler.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "serialcommdev/lcd/CrystalFontzCtrl.h"

namespace glimmerout {

// Keeps the LCD module up to date, on a thread of its own: with the pictures of a source, and with the levels that
// engine and front panel put into the registry (serialcommdev::LcdKey). A module that is missing or silent is tried
// again for ever. It is left dark at the end.
class CCrystalFontz final : private CSimpleThreadHandler {
public:
    struct Setup {
        std::string portName = "COM6";
        std::function<std::optional<Bytes>()> capture;  // a whole picture, if there is one; ends with the thread
        uint64_t affinityMask = 0;
        uint32_t answerLimitMs = 500, pingMs = 2000, reopenMs = 2000;
    };

    explicit CCrystalFontz(Setup setup);
    ~CCrystalFontz() override { thread_.Stop(); }

private:
    // What has been sent since the port was opened.
    struct Sent {
        std::optional<uint8_t> contrast;
        std::optional<std::array<uint8_t, 2>> lights;
        std::array<std::optional<uint8_t>, serialcommdev::LcdKey::kLedChannels> leds;
        CShownPicture picture;
    };

    void ThreadProc(CSimpleThread& thread) override;
    bool Greet();
    void Serve();
    void ReadLevels();
    bool SendLevels();
    bool SendPictureChange();  // false when there was none
    void LeaveDark();
    void OnPacket(const Packet& packet);

    Setup setup_;
    CLcdLink link_;
    CRegistryHandler key_;
    uint8_t backlight_ = 50, keypad_ = 0, contrast_ = 150;
    std::array<uint8_t, serialcommdev::LcdKey::kLedChannels> leds_ = {};
    Sent sent_;
    CSimpleThread thread_{"CCrystalFontz::thread", this};
};

}  // namespace glimmerout
