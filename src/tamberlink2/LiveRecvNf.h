#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <string>

#include "newframeworklib/tree/NfBoundRecord.h"
#include "nfcommonlib/timers/UtilityTimer.h"
#include "tamberlink2/live/LiveRecvMgr.h"

class CNfBuilder;

namespace tamberlink2 {

// A Tamberlink input with its page: gain, buffers, and four lines of status.
class CLiveRecvNf : private CNfParameterCallback, private CUtilityTimerCallback {
public:
    struct Settings {
        LiveInputSetup input;
        std::string keySuffix;

        // --- Idle: no program switches these on ---
        std::function<void(CLiveRecvNf&)> afterGain{};  // may add parameters of the owner
    };

    ~CLiveRecvNf() override { Stop(); }

    void Setup(CNfBuilder& tree, const Settings& settings);  // on the current page; opens the port
    void RequestStop();
    void Stop();
    int GetPort() const { return receiver_.GetPort(); }

    // The audio thread; see CLiveRecvMgr.
    bool Read(int32_t* const* channels, int frames) { return receiver_.Read(channels, frames); }
    bool IsDelivering() const { return receiver_.IsDelivering(); }

private:
    struct Values {  // as the sliders stand
        int32_t gain = 100, packetBuffers = 10, fifo = 49;
    };

    void DeclareControls(CNfBuilder& tree, const Settings& settings);
    void Apply(const Values& values);
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CLiveRecvNf"; }
    void OnTimer(CUtilityTimer*) override;
    CStringAbbr DescribeLosses() const;
    CStringAbbr DescribeStream();

    int outputRate_ = 0;
    CLiveRecvMgr receiver_;
    CNfBoundRecord<Values> values_{"CLiveRecvNf", [this](const Values& values) { Apply(values); }};
    std::array<CNfParameter*, 4> statusLines_{};  // of the tree
    CUtilityTimer statusTimer_;
};

}  // namespace tamberlink2
