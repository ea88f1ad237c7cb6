#pragma once

#include <functional>

#include "nfcommonlib/timers/NfMenuBrennFP_Button.h"
#include "platform/system/VolumeKeys.h"

class CNfParameter;

namespace speakercomp {

// Lets the keyboard's volume keys move a volume, whichever window has the focus. For one thread.
class CVolumeKeyPoller : private CNfMenuBrennFP_Button {
public:
    static constexpr int kPollMs = 10;

    // An empty function reads the system's keyboards.
    void Begin(std::function<platform::VolumeKeyState()> readKeys);
    void Poll(CNfParameter& volume);
    void End() { keyboards_.Close(); }

private:
    int GetRepeatInterval() override { return 4; }
    platform::VolumeKeyState ReadKeyboards();

    std::function<platform::VolumeKeyState()> readKeys_;
    platform::CVolumeKeys keyboards_;
    int pollsUntilSearch_ = 0;
    Record up_, down_, mute_;
};

}  // namespace speakercomp
