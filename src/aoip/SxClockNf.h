#pragma once

#include <span>

#include "aoip/clock/SxClock.h"
#include "newframeworklib/params/NfParameterCallback.h"

class CNfBuilder;

namespace aoip {

// The page "Clock": the clock's status, and the settings that concern the whole network interface.
class CSxClockNf final : private CNfParameterCallback {
public:
    struct Options {  // idle: no program sets them
        bool isVisible = true;
        bool offersRetakeOption = false;
    };

    explicit CSxClockNf(CSxClock& clock) : clock_(clock) {}

    void AddClockPage(CNfBuilder& tree, const Options& options);
    void UpdateClockStatus();  // every 250 ms
    void ShowSwitchedOff();

    std::span<CNfParameter* const> GetStatusParameters() const { return labels_; }  // the status, then its sources
    CNfParameter* GetHostnameParameter() const { return hostname_; }

private:
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CSxClockNf"; }
    void LogPresence(const CSxClockStatus& status);

    CSxClock& clock_;
    std::vector<CNfParameter*> labels_;  // like all parameters, the tree's
    CNfParameter* hostname_ = nullptr;
    bool wasPresent_ = false;
    CSxLog log_;
    CLogThrottle throttle_{"SXSend clock", 10, 60000};  // a poor master comes and goes all day
};

}  // namespace aoip
