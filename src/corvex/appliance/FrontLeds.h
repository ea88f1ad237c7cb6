#pragma once

#include <array>
#include <cstdint>
#include <mutex>

#include "platform/threads/Clock.h"
#include "serialcommdev/lcd/CrystalFontzCtrl.h"

class CNfBuilder;
class CNfParameter;

// The four lamps beside the front panel's LCD: system, input, composite, local processor. Their levels go into the
// registry, where only an appliance has a program that looks. Any thread but an audio thread.
class CFrontLeds {
public:
    struct Figures {
        int64_t frames = 0;            // of programme that went through
        int64_t compositeSamples = 0;  // that the generator has delivered
        bool isOnMainInput = true, isProcessorInUse = false;
    };

    void DeclareStatus(CNfBuilder& tree);  // what the LCD module tells of itself
    void Start(CNfBuilder& tree);          // when all alarms are declared

    void UpdateLeds(const Figures& figures, platform::TickMs now);  // every 500 ms, which is half a blink
    void UpdateStatus();
    void ClearLeds();

private:
    using Channels = std::array<bool, serialcommdev::LcdKey::kLedChannels>;

    // Whether a count has moved lately.
    struct Activity {
        bool Follow(int64_t newCount, platform::TickMs now);

        int64_t count = 0;
        platform::TickMs time = 0;
    };

    std::mutex lock_;
    serialcommdev::CCrystalFontzCtrl lcd_;
    Channels lit_{};
    bool isBlinkOn_ = false;
    Activity programme_, composite_;
    // Owned by the tree.
    CNfParameter* status_ = nullptr;
    const CNfParameter *tally_ = nullptr, *inputAlarm_ = nullptr, *compositeAlarm_ = nullptr;
};
