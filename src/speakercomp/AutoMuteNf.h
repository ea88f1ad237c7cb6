#pragma once

#include "newframeworklib/params/NfParameterCallback.h"
#include "nfcommonlib/timers/DraggedTimestamp.h"

class CNfBuilder;

namespace speakercomp {

// Fades the loudspeakers out, a step at each tick, when nobody has touched their volume for a chosen time.
class CAutoMuteNf : private CNfParameterCallback {
public:
    static constexpr int kTickMs = 500;

    ~CAutoMuteNf() override { Detach(); }

    void Init(CNfParameter& volume, CNfBuilder& tree);  // declares "auto_mute"
    bool IsInUse() const { return volume_ != nullptr; }
    void Tick();
    void Detach();  // after the last tick

private:
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CAutoMuteNf"; }

    CNfParameter* volume_ = nullptr;
    CNfParameter* delaySeconds_ = nullptr;
    CDraggedTimestamp lastActivity_;
};

}  // namespace speakercomp
