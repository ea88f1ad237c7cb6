#include "farview/session/FarviewLocalParams.h"

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfguipages/base/VoDivWindowParams.h"

namespace farview {
namespace {

constexpr int kRefreshMs = 2000;
constexpr NfRow kProcessorLoad = {
    .key = "local_cpu",
    .title =
        "Client CPU Usage: %.0f%%|Client CPU: %.0f%%|Client CPU:\n%.0f%%|Clnt CPU: %.0f%%|Clnt CPU:\n%.0f%%|"
        "Clnt CPU: %.0f",
    .control = nftext,
    .type = nfint,
    .max = 100};

}  // namespace

CFarviewLocalParams::CFarviewLocalParams(std::string_view options) : power_(options) {}
CFarviewLocalParams::~CFarviewLocalParams() = default;

void CFarviewLocalParams::Start(bool withProcessorLoad, bool withPowerStatus, std::function<void()> onRefresh) {
    withPowerStatus_ = withPowerStatus;
    onRefresh_ = std::move(onRefresh);
    if (withProcessorLoad) {
        processorLoad_ = NfMakeParameter(kProcessorLoad, this);
        processorLoad_->Finalize();
        parameters_.Add(processorLoad_.get());
        usage_.GetCpuUsage();  // the first interval begins
    }
    timer_.SetHandler(this);
    timer_.Start(kRefreshMs);
}

void CFarviewLocalParams::ReportPowerStatusTo(nfgui::CVoDivWindowBase& window) const {
    if (HasPowerStatus()) window.SetBatteryState(power_.GetBatteryPercent(), power_.IsCharging(), power_.IsOnMains());
}

void CFarviewLocalParams::OnGuiTimer(CGuiTimer*) {
    if (processorLoad_) processorLoad_->SetValue(this, usage_.GetCpuUsage());
    if (HasPowerStatus()) power_.Refresh();
    onRefresh_();
}

}  // namespace farview
