#include "nfguipages/window/PageHost.h"

#include <utility>

#include "newframeworklib/params/NfParameter.h"
#include "nfguipages/audio/VoDivPage_FwkAudio.h"
#include "nfguipages/audio/listening/VoDivPage_AudioMon.h"
#include "nfguipages/audio/recording/VoDivPage_FileRec.h"
#include "nfguipages/base/VoDivWindowHelp.h"
#include "nfguipages/displays/settings_page/VoDivPage_Display.h"
#include "nfguipages/items/VoDivItem.h"
#include "nfguipages/pages/password/VoDivPage_Password.h"
#include "nfguipages/window/WindowParts.h"

namespace nfgui {

CPageHost::CPageHost(WindowParts& parts) : parts_(parts) {
    parts.context.pageHost = this;
    wheelGear_.SetStrict(false);
}

std::unique_ptr<CVoDivPage> CPageHost::MakePage(PageKind kind) {
    switch (kind) {
        case PageKind::Display:
            return std::make_unique<CVoDivPage_Display>(parts_.displays.GetArea());
        case PageKind::AudioMonitor:
            if (!parts_.context.HasLocalAudioOut()) return nullptr;
            return std::make_unique<CVoDivPage_AudioMon>([this](int output) { return parts_.audio.GetPost(output); },
                                                         parts_.context.GetTree(), parts_.context.displayHelp);
        case PageKind::FrameworkAudio:
            return std::make_unique<CVoDivPage_FwkAudio>(parts_.context.displayHelp);
        case PageKind::FileRecorder:
            return std::make_unique<CVoDivPage_FileRec>(parts_.context.displayHelp);
        case PageKind::Password:
            return std::make_unique<CVoDivPage_Password>();
        default:
            return nullptr;
    }
}

void CPageHost::OnItemAdjust(CNfParameter* parameter) {
    parts_.pages.OpenAdjustPage(parameter);
}

CNfParameter* CPageHost::GetAdjustParameter() {
    return parts_.pages.GetAdjustParameter();
}

void CPageHost::CloseAdjustPage() {
    parts_.pages.LeaveAdjustPage();
}

std::string CPageHost::TakeEditText() {
    return std::exchange(editText_, {});
}

void CPageHost::ShowTextPopup(const CStringAbbr& title, const std::string& text) {
    parts_.textWindow.Show(title, text);
}

void CPageHost::OnItemWheel(CVoDivItem& item, int steps) {
    const WindowOptions& options = parts_.context.options;
    CNfParameter* const parameter = item.GetParameter();
    if (!options.wheelAdjust || !parameter || !item.IsEditable() || item.IsDisabled()) return;
    if (item.HandleWheel(steps)) return;
    if (parameter->controlType != nfslider && parameter->controlType != nfcoupler) return;
    const int change = wheelGear_.Step(steps * item.GetWheelStep(), options.wheelDivisor);
    if (change != 0) item.MoveBy(change);
}

bool CPageHost::OnBeforeCommand(CNfParameter& command) {
    if (command.key == "pb_user_save_config") parts_.files.ExportGuiSettings(command.GetOptionText());
    return true;
}

CVoDivHelpSource* CPageHost::GetHelpSource() {
    return parts_.context.help;
}

bool CPageHost::MayAccess(const CNfParameter& parameter) const {
    return parts_.context.MayAccess(parameter);
}

void CPageHost::OnBuilderProgress(CVoDivPageBuilder& /*builder*/) {
    parts_.displays.GetArea().RefreshDisplays();
}

CVirtualWindowManager& CPageHost::GetPageManager() {
    return parts_.context.GetManager();
}

CVoDivNavigation& CPageHost::GetNavigation() {
    return parts_.navigation;
}

void CPageHost::SetPendingPage(CVoDivPageBuilder* builder) {
    parts_.pages.SetPendingPage(builder);
}

bool CPageHost::IsFactoryMode() const {
    return parts_.context.options.factoryMode;
}

bool CPageHost::MayUseLocalFiles() const {
    return !parts_.context.params.IsAnyFrontPanel();
}

void CPageHost::KeepLocalPresetCopy(CNfCoreDescriptor& core, const std::string& presetName) {
    parts_.files.KeepLocalPresetCopy(core, presetName);
}

}  // namespace nfgui
