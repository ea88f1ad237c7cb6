#include "nfguipages/items/VoDivPrioritySelector.h"

#include <algorithm>

#include "newframeworklib/groups/NfParameterList.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/controls/ControlFrame.h"
#include "nfguilib/controls/buttons/PushButton.h"
#include "nfguilib/layout/SplitRect.h"

namespace nfgui {
namespace {

constexpr const char* kChoiceKey = "userselection";
constexpr float kButtonAspect = 0.7f;
constexpr double kLargestButtonShare = 0.22;

}  // namespace

void CVoDivPrioritySelector::Init(const CVoDivPrioritySelectorSetup& setup) {
    setup_ = setup;
    item_.reset();
    shownIndex_ = -1;
    const CNfParameterList& list = *setup.parameters;
    selectedIndex_ = setup.index % std::max(list.GetCount(), 1);

    const std::string key =
        CVirtualPreset_item::GetValueText(setup.section ? setup.section->FindItem(kChoiceKey) : nullptr);
    const auto chosen =
        std::ranges::find_if(list, [&](const CNfParameter* each) { return EqualNoCase(each->key, key); });
    if (!key.empty() && chosen != list.end()) selectedIndex_ = static_cast<int>(chosen - list.begin());
}

void CVoDivPrioritySelector::AddLayoutItems() {
    const auto add = [this](ItemKind kind, const char* name) {
        return setup_.layout->AddItem(kind, setup_.tag, FormatString("%s%i_%i", name, setup_.listNumber, setup_.index));
    };
    item_.reset();
    shownIndex_ = -1;
    frame_ = add(ItemKind::Frame, "pl_prioframe");
    frame_->GetParams()->elementId = Element::Panel;
    button_ = add(ItemKind::PushButton, "pl_priosel");
    button_->parentItem = frame_;
    CPushButtonParams& button = *button_->GetPushButtonParams();
    button.hasImage = true;
    button.bitmapId = SkinPicture::TriangleDown;
    button.drawOnCreate = false;
}

void CVoDivPrioritySelector::Place(const Rect& rect, bool hasMoreThanShown) {
    if (!frame_) AddLayoutItems();
    frame_->SetRect(rect.IsEmpty() ? Rect{} : rect);
    if (!frame_->IsCreated()) shownIndex_ = -1;  // the item's control has gone with its parent
    frame_->CreateControl();

    const Rect inside = frame_->GetControlFrame()->GetClientRect().Shrunk(Insets::All(1));
    RectPair parts = {{}, inside};
    if (hasMoreThanShown) {
        const double width = std::min<double>(inside.height * kButtonAspect, inside.width * kLargestButtonShare);
        parts = SplitRectAcross(inside, static_cast<int>(width), 1);
    }
    if (inside.IsEmpty()) parts = {};
    button_->SetRect(parts.first);
    button_->CreateControl();
    button_->SendRect();
    itemRect_ = parts.second;
    Show(hasMoreThanShown ? selectedIndex_ : setup_.index);
    Reapply();
}

void CVoDivPrioritySelector::Show(int index) {
    if (index == shownIndex_) return;
    item_.reset();
    CNfParameter* const parameter = setup_.parameters->GetItem(index);
    shownIndex_ = parameter ? index : -1;
    if (!parameter) return;
    CVirtualWindow* const frame = frame_->GetControl();
    CVoDivItemParams params{.parameter = parameter, .manager = frame->GetManager(), .parent = frame};
    params.callback = setup_.callback;
    params.visible = isEnabled_;
    params.ApplySettings(*setup_.settings);
    item_ = std::make_unique<CVoDivItem>(params);
}

void CVoDivPrioritySelector::Select(int index) {
    const CNfParameter* const parameter = setup_.parameters->GetItem(index);
    if (index == selectedIndex_ || !parameter) return;
    selectedIndex_ = index;
    if (setup_.section) CVirtualPreset_item::SetValue(setup_.section->FindOrAddItem(kChoiceKey), parameter->key);
    if (!frame_ || !frame_->IsCreated()) return;
    Show(index);
    Reapply();
    frame_->GetControl()->Present();
}

void CVoDivPrioritySelector::SetEnabled(bool enabled) {
    isEnabled_ = enabled;
    if (item_) item_->SetVisible(enabled);
}

void CVoDivPrioritySelector::Reapply() {
    if (!frame_ || !frame_->IsCreated()) return;
    if (item_) {
        item_->SetRect(itemRect_);
        item_->Build();
    }
    frame_->Redraw(false);  // and with it the button and the item, each on a fresh background
}

}  // namespace nfgui
