#include "nfguipages/items/VoDivItem.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/controls/OnlineHelpContent.h"
#include "nfguilib/controls/menus/PopupMenu.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguipages/items/ParameterTexts.h"
#include "nfguipages/items/controls/ItemControl.h"
#include "nfguipages/items/controls/ItemControls.h"

namespace nfgui {
namespace {

// Empty where there is nothing to offer.
std::string TextToCopy(const CNfParameter& parameter, int command) {
    const std::string title = TrimmedCopy(TitleWithValueOf(parameter).GetLongestText());
    if (command == kCopyTitle) return title;
    if (command == kCopyPathWithValue) return PathWithValueOf(parameter);
    const bool isOpenText = parameter.HoldsText() && !IsPassword(parameter) && !parameter.IsProtected();
    return isOpenText && parameter.GetValueText() != title ? parameter.GetValueText() : "";
}

}  // namespace

void CVoDivItemParams::ApplySettings(const CVoDivPageSettings& pageSettings) {
    settings = &pageSettings;
    touchAdjust = pageSettings.touch || pageSettings.remoteDesktop;
    editAsText = pressShowsReason = listShowsReason = pageSettings.touch;
}

CVoDivItem::CVoDivItem(const CVoDivItemParams& params)
    : params_(params), watch_([this](CNfParameter&, int kind) { UpdateFromParameter(kind); }, "CVoDivItem") {
    watch_.Watch(params.parameter);
}

CVoDivItem::~CVoDivItem() = default;

// --- The control -----------------------------------------------------------------------------------------------------

void CVoDivItem::Build() {
    if (!std::exchange(isBuilt_, true)) {
        CreateControls();
    } else if (control_) {
        control_->Place();
    }
}

void CVoDivItem::CreateControls() {
    control_.reset();
    if (params_.parent) params_.parent->Send({GM_REDRAW});  // a child takes what lies under it as its background
    control_ = CItemControl::Make(*this);
    if (control_) control_->Create();
}

// An edit box may set timers and take the focus as it is made.
bool CVoDivItem::CanBuildOnWorker() const {
    return !params_.parameter || params_.parameter->controlType != nfedit;
}

void CVoDivItem::SetVisible(bool visible) {
    params_.visible = visible;
    if (control_) control_->SetVisible(visible);
}

void CVoDivItem::Present() {
    if (control_) control_->Present();
}

bool CVoDivItem::HandleWheel(int steps) {
    return control_ && control_->HandleWheel(steps);
}

void CVoDivItem::MoveBy(int change) {
    if (control_) control_->MoveBy(change);
}

CUiControlBase* CVoDivItem::GetMainControl() const {
    return control_ ? &control_->GetControl() : nullptr;
}

int CVoDivItem::GetTextSize() const {
    const CVoDivPageSettings& settings = *params_.settings;
    const int byWidth = (rect_.width - settings.textOffset) / std::max(settings.textDivisor, 1);
    const int size = std::max(std::min(byWidth, rect_.height), settings.textMinimum);
    return size != 0 ? size : rect_.height;
}

bool CVoDivItem::IsEditable() const {
    return params_.parameter && params_.parameter->IsEditable();
}

bool CVoDivItem::IsDisabled() const {
    return params_.parameter && (params_.parameter->IsGrayed() || params_.parameter->IsProtected());
}

void CVoDivItem::UpdateFromParameter(int kind) {
    if (!control_ || kind == NfKind::Command || kind == NfKind::ClientsChanged) return;
    if (kind == NfKind::ListChanged && control_->DependsOnList()) {
        CreateControls();
        Present();
    } else {
        control_->Update();
    }
}

// --- Input -----------------------------------------------------------------------------------------------------------

bool CVoDivItem::OnControlNotify(CControlNotify& notify) {
    CVoDivItemCallback* const callback = params_.callback;
    if (notify.kindCode == ControlKind::PopupMenu) {
        const CDropListItem* const entry = notify.kind == CN_SELECTED ? notify.data.As<CDropListItem>() : nullptr;
        if (entry) SetClipboardText(TextToCopy(*params_.parameter, entry->value));
        return true;
    }
    switch (notify.kind) {
        case CN_WHEEL:
            if (callback) callback->OnItemWheel(*this, static_cast<int>(notify.value));
            return true;
        case CN_HELP: {
            CVoDivHelpSource* const help = callback ? callback->GetHelpSource() : nullptr;
            return help && help->GetItemHelp(*this, *notify.data.As<COnlineHelpContent>());
        }
        case CN_RCLICK:
            if (params_.parameter) OpenContextMenu();
            return true;
        default:
            return control_ && control_->OnNotify(notify);
    }
}

void CVoDivItem::OpenContextMenu() {
    constexpr std::pair<const char*, int> kEntries[] = {
        {"Copy", kCopyTitle}, {"Copy Value", kCopyValue}, {"Copy Path", kCopyPathWithValue}};
    if (!contextMenu_) contextMenu_ = std::make_unique<CPopupMenu>();
    contextMenu_->Close();
    CDropListItemList& entries = contextMenu_->GetEntries();
    entries.DeleteAllItems();
    for (const auto& [text, command] : kEntries) {
        if (!TextToCopy(*params_.parameter, command).empty()) entries.AddItem(text, command);
    }
    contextMenu_->Open({.manager = params_.manager,
                        .target = this,
                        .position = GetCursorPos(),
                        .width = CDPI::Scaled(130),
                        .rowHeight = CDPI::Scaled(30),
                        .cursor = params_.settings->cursor});
}

}  // namespace nfgui
