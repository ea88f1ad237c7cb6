#include "nfguipages/pages/VoDivPage.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/params/NfParameter.h"
#include "nfguilib/controls/OnlineHelpContent.h"
#include "nfguilib/controls/UiControlBase.h"
#include "nfguilib/windows/VirtualWindowManager.h"

namespace nfgui {
namespace {

constexpr int kItemsPerProgress = 8;

int MarginOf(const Rect& area, int beyondPixels, int least, int most) {
    return std::clamp(static_cast<int>((std::min(area.width, area.height) - beyondPixels) * 0.05), least, most);
}

}  // namespace

CVoDivPage::~CVoDivPage() {
    DeleteItems();
}

void CVoDivPage::Create(const CVoDivPageCreateParams& params) {
    builder_ = params.builder;
    rect_ = params.rect;
}

void CVoDivPage::Layout(const Rect& area, bool /*first*/) {
    builder_->LayoutPage(*this, area);
}

void CVoDivPage::Move(const Rect& area) {
    rect_ = area;
    Layout(area, false);
}

void CVoDivPage::SetVisible(bool visible) {
    isVisible_ = visible;
    OnSetVisible(visible);
    for (size_t i = 0; i < items_.size(); ++i) {
        if (visible && i % kItemsPerProgress == 0) builder_->ReportProgress();
        items_[i]->SetVisible(visible);
    }
}

int CVoDivPage::GetMargin(const Rect& area) const {
    return MarginOf(area, 30, 6, 15);
}

int CVoDivPage::GetSmallMargin(const Rect& area) {
    return MarginOf(area, 50, 2, 8);
}

const CSkinBase& CVoDivPage::GetSkin() const {
    return *GetManager().GetSkin();
}

void CVoDivPage::SetupControlParams(CUiControlParams& params) {
    params.manager = &GetManager();
    params.notifyTarget = this;
    params.drawOnCreate = false;
    params.tooltipsEnabled = GetSettings().toolTips;
    params.mouseSwipe = GetSettings().touch;
    params.popupCursor = GetSettings().cursor;
}

bool CVoDivPage::OnControlNotify(CControlNotify& notify) {
    COnlineHelpContent* const answer = notify.kind == CN_HELP ? notify.data.As<COnlineHelpContent>() : nullptr;
    CVoDivHelpSource* const help = answer && !answer->answered ? GetHost().GetHelpSource() : nullptr;
    if (help && help->GetPageHelp(*this, notify, *answer)) notify.handled = true;
    return notify.handled;
}

// --- Items -----------------------------------------------------------------------------------------------------------

CVoDivItemParams CVoDivPage::MakeItemParams(CNfParameter* parameter) {
    CVoDivItemParams params{.parameter = parameter,
                            .manager = &GetManager(),
                            .callback = &GetHost(),
                            .page = this,
                            .pageCallback = this,
                            .visible = isVisible_};
    params.ApplySettings(GetSettings());
    return params;
}

CVoDivItem& CVoDivPage::RegisterItem(const CVoDivItemParams& params) {
    return *items_.emplace_back(std::make_unique<CVoDivItem>(params));
}

CVoDivItem& CVoDivPage::CreateItem(CNfParameter* parameter, const Rect& rect, int tag) {
    CVoDivItemParams params = MakeItemParams(parameter);
    params.tag = tag;
    CVoDivItem& item = RegisterItem(params);
    PlaceItem(&item, rect);
    return item;
}

void CVoDivPage::CreateOrPlaceItem(bool create, CVoDivItem*& slot, CNfParameter* parameter, const Rect& rect, int tag) {
    if (!create) return PlaceItem(slot, rect);
    slot = parameter ? &CreateItem(parameter, rect, tag) : nullptr;
}

void CVoDivPage::PlaceItem(CVoDivItem* item, const Rect& rect) {
    if (!item) return;
    item->SetRect(rect);
    item->Build();
}

// Taken out first: the window hears when a control with the focus goes.
void CVoDivPage::DeleteItems() {
    for (auto& item : std::exchange(items_, {})) item.reset();
}

CVoDivItem* CVoDivPage::GetItem(int index) const {
    return index >= 0 && index < GetItemCount() ? items_[index].get() : nullptr;
}

// Passes over what takes no keys.
void CVoDivPage::FocusStep(const CVoDivItem& from, int step) {
    const int count = GetItemCount();
    auto index = std::ranges::find(items_, &from, &std::unique_ptr<CVoDivItem>::get) - items_.begin();
    for (int tried = 1; tried < count; ++tried) {
        index = (index + step + count) % count;
        CUiControlBase* const control = items_[index]->GetMainControl();
        const CNfParameter* const parameter = items_[index]->GetParameter();
        if (control && !control->IsDisabled() && parameter && parameter->controlType != nftext) {
            return control->SetFocus();
        }
    }
}

}  // namespace nfgui
