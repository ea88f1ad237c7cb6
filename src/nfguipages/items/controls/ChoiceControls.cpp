#include <algorithm>
#include <vector>

#include "nfguilib/controls/menus/DropList.h"
#include "nfguilib/controls/selector/Selector.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguipages/items/ParameterTexts.h"
#include "nfguipages/items/controls/ItemControl.h"
#include "nfguipages/items/controls/ItemControls.h"

namespace nfgui {
namespace {

constexpr int kMenuRows = 16;
constexpr uint32_t kWheelMenuMs = 1500;

std::vector<CNfParameterMultistringItem> ChoicesOf(const CNfParameter& parameter) {
    std::vector<CNfParameterMultistringItem> choices(parameter.GetMultistringItemCount());
    for (size_t i = 0; i < choices.size(); ++i) parameter.GetMultiString(static_cast<int>(i), choices[i]);
    return choices;
}

// For a value that is none of the choices.
CStringAbbr InvalidCaptionOf(const CNfParameter& parameter) {
    CStringAbbr caption = TitleOf(parameter);
    if (parameter.IsProtected()) return caption;
    const std::string shortest = caption.GetShortest();
    caption.AppendToAll(": Invalid");
    caption.Add(shortest + ": Inv");
    caption.SearchReplace("\n: ", ":\n");
    return caption;
}

class CDropListControl final : public CItemControl {
public:
    explicit CDropListControl(CVoDivItem& item) : CItemControl(item, Element::Button) {}

    CUiControlBase& GetControl() const override { return *list_; }

    void Create() override {
        for (const CNfParameterMultistringItem& choice : ChoicesOf(GetParameter())) {
            list_->GetEntries().AddItem("", choice.Value1);
        }
        TakeValue();
        CDropListParams params = list_->GetControlParams();
        FillParams(params);
        params.menuRows = kMenuRows;
        params.indicatorSize = GetArrowRoom();
        params.noOpenOnPress = GetParams().listShowsReason;
        list_->Create(params);
    }

    void Place() override {
        list_->GetControlParams().indicatorSize = GetArrowRoom();
        CItemControl::Place();
    }

    bool OnNotify(CControlNotify& notify) override {
        if (notify.kind == CN_SELECTED) {
            const CDropListItem& entry = *notify.data.As<CDropListItem>();
            if (entry.grayed || item_.IsDisabled() || SetValue(entry.value)) Update();
        } else if (notify.kind == CN_CLICKED && GetParams().listShowsReason) {
            OnTap();
        }
        return true;
    }

    bool HandleWheel(int steps) override {
        if (item_.IsEditable() && !item_.IsDisabled()) list_->ScrollAutoOpen(steps, kWheelMenuMs);
        return true;
    }

private:
    bool TellsReason() const override { return GetParams().listShowsReason; }
    bool DependsOnList() const override { return true; }
    int GetArrowRoom() const { return std::clamp(item_.GetRect().width / 7, CDPI::Scaled(16), CDPI::Scaled(40)); }

    void TakeValue() override {
        CDropListItemList& entries = list_->GetEntries();
        for (int index = 0; const CNfParameterMultistringItem& choice : ChoicesOf(GetParameter())) {
            CDropListItem* const entry = entries.GetItem(index++);
            if (!entry || entry->value != choice.Value1) continue;  // the notice of a new list is on its way
            entry->text = choice;
            entry->grayed = choice.grayed;
            // A menu may cut a long name.
            entry->toolTip = choice.grayed ? GrayReasonOf(choice) : choice.GetLongestText();
        }
        if (CDropListItem* const current = entries.SelectByValue(GetShownValue())) {
            current->closedText = TitleWithValueOf(GetParameter());
            // Where no title fits beside it, the choice alone says more than half a title.
            if (!GetParameter().IsProtected()) current->closedText.Add(current->text.GetShortest());
        }
        list_->GetControlParams().placeholder = InvalidCaptionOf(GetParameter());
        list_->SetHighlightDifferent(IsShownModified());
        list_->SetReferenceValue(GetShownReference());
    }

    void OnTap() {
        if (item_.IsDisabled()) return ShowGrayReason();
        if (!list_->GetMenu().IsOpen() && GetParams().callback) GetParams().callback->OnItemAdjust(&GetParameter());
    }

    const std::unique_ptr<CDropList> list_ = std::make_unique<CDropList>();
};

class CSelectorControl final : public CItemControl {
public:
    explicit CSelectorControl(CVoDivItem& item) : CItemControl(item, Element::Plain) { choices_.params = &params_; }

    CUiControlBase& GetControl() const override { return *selector_; }
    void Create() override { Show(false); }
    void Place() override { Show(false); }
    void SetVisible(bool /*visible*/) override { Show(false); }
    void Present() override { Show(true); }
    void Update() override { Show(true); }

    bool OnNotify(CControlNotify& notify) override {
        const CSelectorItem* const choice = choices_.GetItem(static_cast<int>(notify.secondValue));
        if (!choice) return false;
        if (notify.kind == CN_ITEMCLICK) selector_->ShowToolTip(choice->name, true);
        if (notify.kind == CN_SELECTIONMADE && (choice->disabled || SetValue(choice->value))) Update();
        return true;
    }

    bool HandleWheel(int steps) override {
        if (item_.IsEditable() && !item_.IsDisabled()) selector_->Step(steps, true);
        return true;
    }

private:
    void Show(bool present) {
        TakeChoices();
        TakePlace();
        selector_->Update(choices_, present);
    }

    void TakeChoices() {
        const CNfParameter& parameter = GetParameter();
        choices_.title = InvalidCaptionOf(parameter);
        choices_.items.clear();
        for (const CNfParameterMultistringItem& choice : ChoicesOf(parameter)) {
            choices_.items.push_back({choice, GrayReasonOf(choice), choice.grayed, choice.Value1});
        }
        CSelectorState& state = choices_.states.front();
        state.index = parameter.IsProtected() ? -1 : parameter.FindMultistringIndex(GetShownValue());
        state.referenceValue = parameter.FindMultistringIndex(GetShownReference());
        state.highlightDifferent = IsShownModified();
    }

    void TakePlace() {
        const CNfParameter& parameter = GetParameter();
        params_ = {};
        FillParams(params_);
        params_.elementId = Element::LargeButton;
        params_.textSize = 0;
        params_.toolTipText.clear();
        GetSettings().SetupChoiceParams(params_);
        params_.listTypeFace = GetSelectorTypeFace();

        const auto sizeHint = static_cast<float>(parameter.sizeHint);
        params_.minGridAspect = std::max(params_.minGridAspect, sizeHint * 0.0125f);
        params_.listAspect = std::max(params_.listAspect, sizeHint * 0.01f);
        for (Size* const cell : {&params_.minGridCell, &params_.minListCell}) {
            *cell = {std::max<int>(cell->width, parameter.minWidth), std::max<int>(cell->height, parameter.minHeight)};
        }
    }

    const CTypeFace* GetSelectorTypeFace() const {
        constexpr struct {
            int areaBelow;
            int kind;
        } kSteps[] = {{1800, 9}, {2500, 8}, {4500, 2}, {7000, 5}};
        const int area = params_.rect.width * params_.rect.height / std::max<int>(std::ssize(choices_.items), 1);
        const auto step = std::ranges::find_if(kSteps, [area](const auto& each) { return area < each.areaBelow; });
        return GetSkin().GetTypeFace(step == std::end(kSteps) ? 3 : step->kind);
    }

    CSelectorParams params_;
    CSelectorItemList choices_;
    const std::unique_ptr<CSelector> selector_ = std::make_unique<CSelector>();
};

}  // namespace

std::unique_ptr<CItemControl> MakeChoiceControl(CVoDivItem& item) {
    if (item.GetParams().useSelector) return std::make_unique<CSelectorControl>(item);
    return std::make_unique<CDropListControl>(item);
}

}  // namespace nfgui
