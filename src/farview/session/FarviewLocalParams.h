#pragma once

#include <functional>
#include <memory>
#include <string_view>

#include "newframeworklib/groups/NfParameterList.h"
#include "newframeworklib/params/NfParameterCallback.h"
#include "nfcommonlib/system/machine/CpuLoad.h"
#include "nfcommonlib/system/machine/PowerStatus.h"
#include "nfcommonlib/timers/GuiTimer.h"

namespace nfgui {
class CVoDivWindowBase;
}

namespace farview {

// What the windows show of the computer that they run on: its processor load and its battery. For the GUI thread; it
// outlives the windows.
class CFarviewLocalParams : private CNfParameterCallback, private CGuiTimer_Handler {
public:
    explicit CFarviewLocalParams(std::string_view options);
    ~CFarviewLocalParams() override;

    // `onRefresh` is called every two seconds, when the values are new.
    void Start(bool withProcessorLoad, bool withPowerStatus, std::function<void()> onRefresh);

    const CNfParameterList& GetParameters() const { return parameters_; }
    bool HasPowerStatus() const { return withPowerStatus_ && power_.HasBattery(); }
    void ReportPowerStatusTo(nfgui::CVoDivWindowBase& window) const;

private:
    void OnGuiTimer(CGuiTimer* timer) override;
    void NfParameterCallback(CNfParameterCallback*, CNfParameter*, int, void*) override {}
    const char* GetCallbackName() override { return "CFarviewLocalParams"; }

    bool withPowerStatus_ = true;
    CPowerStatus power_;
    CCpuUsage usage_;
    std::unique_ptr<CNfParameter> processorLoad_;
    CNfParameterList parameters_;
    std::function<void()> onRefresh_;
    CGuiTimer timer_;
};

}  // namespace farview
