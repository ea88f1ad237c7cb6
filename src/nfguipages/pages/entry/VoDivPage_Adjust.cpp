#include "nfguipages/pages/entry/VoDivPage_Adjust.h"

#include <algorithm>
#include <cmath>

#include "newframeworklib/params/NfParameter.h"
#include "nfguilib/controls/pictures/StaticTextControl.h"
#include "nfguilib/layout/SpaceEvenly.h"
#include "nfguilib/layout/SplitRect.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguipages/items/ParameterTexts.h"

namespace nfgui {
namespace {

constexpr int kLabelTypeFace = 5;
constexpr int64_t kThreeSpeedRange = 1000;
constexpr int kStripAspect = 6;

struct WheelSteps {
    int64_t upToRange;
    int coarse;
    int medium;
};
constexpr WheelSteps kWheelSteps[] = {{999, 10, 0}, {10000, 100, 10}, {100000, 1000, 50}, {INT64_MAX, 10000, 100}};

}  // namespace

CVoDivPage_Adjust::CVoDivPage_Adjust() : watch_([this](CNfParameter&, int) { UpdateLabel(); }, "CVoDivPage_Adjust") {}

void CVoDivPage_Adjust::Create(const CVoDivPageCreateParams& params) {
    CVoDivPage::Create(params);
    parameter_ = GetHost().GetAdjustParameter();
    if (!parameter_) return;
    parameter_ = parameter_->GetTopMaster();
    CreateAdjustItems();
}

CStringAbbr CVoDivPage_Adjust::GetTitle() const {
    return parameter_ ? TitleOf(*parameter_) : CVoDivPage::GetTitle();
}

bool CVoDivPage_Adjust::IsSliderPage() const {
    return parameter_ && parameter_->controlType == nfslider;
}

// --- Controls --------------------------------------------------------------------------------------------------------

void CVoDivPage_Adjust::CreateAdjustItems() {
    CVoDivItemParams params = MakeItemParams(parameter_);
    params.touchAdjust = params.listShowsReason = false;
    params.useSelector = true;
    if (IsSliderPage()) {
        AddSpeeds(params);
    } else {
        RegisterItem(params);
    }
    CPageLayoutItem& label = AddControl(ItemKind::StaticText, "label_text");
    label.SetTypeFace(GetSkin().GetTypeFace(kLabelTypeFace));
    label.GetStaticTextBuffer()->lines = TextLines::AsGiven;
    AddControl(ItemKind::PushButton, "button_done", "Done");
    UpdateLabel();
    watch_.Watch(parameter_);
}

void CVoDivPage_Adjust::AddSpeeds(CVoDivItemParams params) {
    const int64_t range = std::abs(int64_t{parameter_->maxValue} - parameter_->minValue);
    const int direction = parameter_->maxValue < parameter_->minValue ? -1 : 1;
    const auto add = [&](const std::string& name, const char* titles, int signFace, DirectScale scale, int wheelStep,
                         int buttonStep) {
        params.directScale = scale;
        params.wheelStep = wheelStep;
        speeds_.push_back({name, direction * buttonStep, &RegisterItem(params)});
        AddControl(ItemKind::StaticText, name, titles).SetTypeFace(GetSkin().GetTypeFace(kLabelTypeFace));
        AddControl(ItemKind::PushButton, name + "_minus", "-").SetTypeFace(GetSkin().GetTypeFace(signFace));
        AddControl(ItemKind::PushButton, name + "_plus", "+").SetTypeFace(GetSkin().GetTypeFace(signFace));
    };
    const WheelSteps& wheel =
        *std::ranges::find_if(kWheelSteps, [&](const auto& each) { return range <= each.upToRange; });
    const int coarseStep = std::max(1, static_cast<int>(range / 20));
    const int mediumStep =
        static_cast<int>(std::pow((1 + std::pow(coarseStep, 0.1)) / 2, 10));  // near the geometric mean

    add("adjust_normal", "Coarse", 23, DirectScale::Width, wheel.coarse, coarseStep);
    if (range >= kThreeSpeedRange) add("adjust_medium", "Medium", 24, DirectScale::Medium, wheel.medium, mediumStep);
    add("adjust_fine", "Fine tune|Fine", 3, DirectScale::Fine, 1, 1);
}

void CVoDivPage_Adjust::UpdateLabel() {
    const CNfParameter& parameter = *parameter_;
    const bool differs = parameter.IsModified() && parameter.GetValue() != parameter.GetStoredValue();
    CStringAbbr text;
    if (parameter.IsGrayed() || parameter.IsProtected()) {
        text = "Grayed out because: " + parameter.GetGrayExplanation();
    } else if (parameter.controlType == nfmultistring) {
        text = TitleOf(parameter);
        if (differs) text.AppendToAll(" - Backup setting: " + BackupTextOf(parameter));
    } else if (IsSliderPage() && differs) {
        text = "Backup setting: " + BackupTextOf(parameter);
    }
    SetControlText("label_text", text);
}

void CVoDivPage_Adjust::OnNamedNotify(const std::string& name, CControlNotify& notify) {
    if (notify.kind != CN_CLICKED) return;
    if (name == "button_done") return GetHost().CloseAdjustPage();
    const auto speed = std::ranges::find_if(speeds_, [&](const Speed& each) { return name.starts_with(each.name); });
    if (speed == speeds_.end() || speed->bar->IsDisabled() || !speed->bar->IsEditable()) return;
    const int64_t raw = int64_t{parameter_->GetValue()} + (name.ends_with("_plus") ? 1 : -1) * speed->buttonStep;
    parameter_->SetValue(nullptr, static_cast<int32_t>(std::clamp<int64_t>(raw, INT32_MIN, INT32_MAX)), NF_CLIENT);
}

// --- Layout ----------------------------------------------------------------------------------------------------------

void CVoDivPage_Adjust::Layout(const Rect& area, bool first) {
    if (!parameter_) return;
    const int margin = GetMargin(area);
    const Rect inner = area.Shrunk(Insets::All(margin));
    const int gap = std::clamp(static_cast<int>((std::min(inner.width / 2, inner.height) - 50) * 0.05), 2, 20);
    inner.width > kStripAspect* inner.height ? ArrangeStrip(inner, gap) : ArrangeRows(inner, gap, margin);
    ShowControls(first);
}

void CVoDivPage_Adjust::PlaceSpeed(const Speed& speed, const Rect& row, int gap, int largestButton) {
    const int width = std::min({row.width / 5, row.height, largestButton});
    const auto [minus, rest] = SplitRectAcross(row, width, gap);
    const auto [plus, bar] = SplitRectAcross(rest, width, gap);
    PlaceControl(speed.name + "_minus", minus);
    PlaceControl(speed.name + "_plus", plus);
    PlaceItem(speed.bar, bar);
}

// There is no room for any label.
void CVoDivPage_Adjust::ArrangeStrip(const Rect& area, int gap) {
    const auto [controls, done] = SplitRectAcrossRatio(area, 0.8f, GetSmallMargin(area));
    PlaceControl("button_done", done);
    PlaceControl("label_text", {});
    if (speeds_.empty()) return PlaceItem(GetItem(0), controls);
    CLayout_SpaceEvenly_Grid cells;
    if (!controls.IsEmpty()) cells.Init(controls, static_cast<int>(speeds_.size()), gap, 16);
    for (const Speed& speed : speeds_) {
        PlaceControl(speed.name, {});
        PlaceSpeed(speed, cells.NextCell(), gap, controls.height);
    }
}

void CVoDivPage_Adjust::ArrangeRows(const Rect& area, int gap, int margin) {
    const auto [left, right] = SplitRectAcrossRight(area, std::max(static_cast<int>(0.15 * area.width), 100), 0);
    const int rowCount = IsThreeSpeed() ? 4 : 3;
    CLayout_SpaceEvenly_Down rows(left, rowCount, gap);
    CLayout_SpaceEvenly_Down sideRows(right, rowCount, gap);
    for (const Speed& speed : speeds_) {
        PlaceSpeed(speed, rows.NextCell(), gap, CDPI::Scaled(80));
        PlaceControl(speed.name, sideRows.NextCell(), Element::Plain);
    }
    if (speeds_.empty()) PlaceItem(GetItem(0), rows.NextTwoCells());
    PlaceControl("label_text", rows.NextCell(), Element::Plain);
    PlaceControl("button_done", sideRows.GetCell(rowCount - 1).Shrunk({margin / 2, 0, margin / 2, 0}));
}

}  // namespace nfgui
