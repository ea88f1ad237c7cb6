#include "nfguipages/window/WindowServices.h"

#include <utility>

#include "newframeworklib/settings/VirtualPreset.h"
#include "nfguilib/dialogs/DialogWindow.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguipages/services/files/VoDivFileTransfer.h"
#include "nfguipages/services/files/VoDivRemoteBackup.h"
#include "nfguipages/services/picker/VoDivSxChPicker.h"
#include "nfguipages/services/power/VoDivMonitorPower.h"
#include "nfguipages/services/update/VoDivSoftwareUpdate.h"
#include "nfguipages/services/update/VoDivUploader.h"
#include "nfguipages/window/WindowParts.h"
#include "nftcp/client/NfTcpClient.h"

namespace nfgui {
namespace {

constexpr char kBackupPlaceholders[] = "placeholder_remote_backup_*";
constexpr int kPowerCheckMs = 500;

template <class Service, class... Arguments>
CNfParameter* AddService(CPlaceholders& placeholders, Arguments&&... arguments) {
    return placeholders.Keep(std::make_unique<Service>(std::forward<Arguments>(arguments)...)).GetParameter();
}

}  // namespace

CWindowServices::CWindowServices(WindowParts& parts) : parts_(parts) {
    CWindowContext& context = parts.context;
    CPlaceholders& placeholders = parts.placeholders;
    placeholders.AddItemRule("placeholder_software_update", [&](CNfParameter& placeholder) {
        return AddService<CVoDivSoftwareUpdate>(placeholders, context.GetPhysicalWindow(), context.params.watchdog,
                                                placeholder);
    });
    placeholders.AddItemRule("sxchpicker_*", [&, this](CNfParameter& placeholder) {
        return AddService<CVoDivSxChPicker>(placeholders, context.GetTree(), placeholder,
                                            [this](CVoDivSxChPicker& button) { OpenChannelPicker(button); });
    });
    if (!context.params.frontPanel) {
        AddFileRules();
        return;
    }
    // A front panel has no files. The engine's own backup commands use its removable medium.
    placeholders.AddItemRule(kBackupPlaceholders, [](CNfParameter& placeholder) { return &placeholder; });
    if (CNfParameter* const idleTime = context.GetTree().FindParameterByName("panel_monitor_power")) {
        StartMonitorPower(*idleTime);
    }
}

CWindowServices::~CWindowServices() {
    parts_.ticks.UnsubscribeTicks(*this);
}

ServiceSite CWindowServices::GetSite() const {
    return {parts_.context.GetTree(), *parts_.context.params.client, parts_.context.GetPhysicalWindow()};
}

void CWindowServices::AddFileRules() {
    CPlaceholders& placeholders = parts_.placeholders;
    placeholders.AddItemRule("placeholder_filetransfer_*", [&, this](CNfParameter& placeholder) {
        return AddService<CVoDivFileTransfer>(placeholders, *GetSite().tree.GetFileTransfer(), parts_.files,
                                              placeholder, parts_.context.params.windowIndex);
    });
    placeholders.AddItemRule("placeholder_remote_update_upload", [&, this](CNfParameter& placeholder) {
        return AddService<CVoDivUploader>(placeholders, GetSite(), placeholder);
    });
    placeholders.AddItemRule(kBackupPlaceholders, [this](CNfParameter& placeholder) {
        if (!backup_) backup_ = std::make_unique<CVoDivRemoteBackup>(GetSite());
        return backup_->MakeItem(placeholder.key.back() - '0', placeholder);
    });
}

void CWindowServices::OpenChannelPicker(CVoDivSxChPicker& button) {
    const CWindowContext& context = parts_.context;
    CSxChPickerParams params = button.MakePickerParams();
    params.parentWindow = &context.GetPhysicalWindow();
    params.cursor = context.pageSettings.cursor;
    params.touchMode = context.pageSettings.touch;
    params.stateStore = context.params.settings;
    if (!channelPicker_) channelPicker_ = std::make_unique<CSxChPicker>();
    channelPicker_->Open(params);
}

// --- The screen of a front panel -------------------------------------------------------------------------------------

void CWindowServices::StartMonitorPower(CNfParameter& idleTime) {
    CNfObjectServer& tree = parts_.context.GetTree();
    monitorPower_ = std::make_unique<CVoDivMonitorPower>(
        CVoDivMonitorPowerParams{.idleTime = &idleTime,
                                 .mute = tree.FindParameterByName("panel_monitor_power_mute"),
                                 .wake = tree.FindParameterByName("panel_monitor_power_wake"),
                                 .onMonitorPower = [this](bool on) { OnMonitorPower(on); }});
    parts_.ticks.SubscribeTicks(*this);
}

// What stands in front of the window would take the touch that wakes the panel, unseen, and work on before the lock.
void CWindowServices::OnMonitorPower(bool on) {
    parts_.context.isScreenOff = monitorPower_->IsScreenOff();
    if (on) return;
    CDialogWindow::CancelAll();
    if (channelPicker_) channelPicker_->Destroy();
    if (!parts_.lock.CanLock()) return;
    parts_.pages.LeaveAdjustPage();
    parts_.lock.SetLocked(true);  // again, if need be: a password that was typed and not used is forgotten
}

// The desktop knows of the input to dialogs too.
void CWindowServices::OnWindowTick(int periodMs) {
    if (periodMs != kPowerCheckMs) return;
    const uint32_t inputTick = GetLastInputTime();
    if (std::exchange(lastInputTick_, inputTick) != inputTick) monitorPower_->Activity();
    monitorPower_->Check();
}

bool CWindowServices::Filter(const WindowMessage& message) {
    return monitorPower_ && message.IsMouseButton() && monitorPower_->WokeRecently();
}

}  // namespace nfgui
