#include "nfguipages/pages/presets/VoDivPage_Presets.h"

#include <algorithm>

#include "newframeworklib/params/NfParameter.h"
#include "nfguilib/controls/UiControlBase.h"
#include "nfguilib/layout/SpaceEvenly.h"
#include "nfguilib/skins/SkinBase.h"

namespace nfgui {
namespace {

constexpr int kPanelInset = 15;
constexpr int kPanelGap = 20;
constexpr int kColumnGap = 10;
constexpr int kLargestRowPitch = 80;

constexpr struct {
    const char* name;
    const char* titles;
} kButtons[] = {{"load_preset", "Load Preset|Load|Ld"},
                {"save_preset", "Save Preset|Save|Sav|Sv"},
                {"diff_preset", "Diff Preset|Diff|Dif|Df"},
                {"delete_preset", "Delete Preset|Delete|Del|X"}};

int GapFor(const Rect& area) {
    return static_cast<int>(area.height * 0.015 + 4);
}

}  // namespace

// --- The window's panels ---------------------------------------------------------------------------------------------

void CVoDivPage_Presets::Create(const CVoDivPageCreateParams& params) {
    CPresetPage::Create(params);
    if (!UsesBuilderItems()) return;
    for (const PageKind kind : {PageKind::AudioMonitor, PageKind::Display}) {
        std::unique_ptr<CVoDivPage> panel = GetHost().MakePage(kind);
        if (!panel) continue;
        panel->isInset = false;
        panel->Create(params);
        panels_.push_back(std::move(panel));
    }
}

void CVoDivPage_Presets::OnSetVisible(bool visible) {
    for (const auto& panel : panels_) panel->SetVisible(visible);
}

void CVoDivPage_Presets::OnDisplaysChanged() {
    for (const auto& panel : panels_) panel->OnDisplaysChanged();
}

void CVoDivPage_Presets::OnLocalAudioChanged() {
    for (const auto& panel : panels_) panel->OnLocalAudioChanged();
}

Rect CVoDivPage_Presets::ArrangePanels(const Rect& area, bool first) {
    if (!UsesBuilderItems()) return area;
    const bool isColumn = GetRect().width >= GetRect().height;
    const Rect inner = area.Shrunk({kPanelInset, kPanelInset, isColumn ? 0 : kPanelInset, isColumn ? kPanelInset : 0});
    const CLayout_SpaceEvenly_Across cells(isColumn ? Transposed(inner) : inner, 1 + std::ssize(panels_), kPanelGap);
    const auto cellAt = [&](int i) { return isColumn ? Transposed(cells.GetCell(i)) : cells.GetCell(i); };
    for (int i = 0; i < std::ssize(panels_); ++i) {
        first ? panels_[i]->Layout(cellAt(i + 1), true) : panels_[i]->Move(cellAt(i + 1));
    }
    return cellAt(0);
}

// --- The presets -----------------------------------------------------------------------------------------------------

void CVoDivPage_Presets::AddControls() {
    AddNameEntry();
    AddCurrentPresetText("current_preset");
    AddControl(ItemKind::PushButton, "recall_preset");
    for (const auto& button : kButtons) AddControl(ItemKind::PushButton, button.name, button.titles);
    AddPresetList();
}

void CVoDivPage_Presets::ShowPresetNames() {
    ShowCurrentPreset("current_preset", WithName("Current Preset:|Cur:|", GetNameParameter().GetValueText()));
    const std::string backup = GetNameParameter().GetStoredValueText();
    SetControlText("recall_preset", GetCore()->IsBackupAvailable() ? WithName("Backup Preset:|Backup:|Bkp:|", backup)
                                                                   : MakeTitle("Backup Preset|Backup"));
}

void CVoDivPage_Presets::FillPresetList() {
    ShowInList(GetCore()->GetPresetList(), GetEnteredPresetName());
}

void CVoDivPage_Presets::OnNamedNotify(const std::string& name, CControlNotify& notify) {
    if (notify.kind == CN_ITEMSELECT || notify.kind == CN_ITEMDBLCLICK) {
        SetEnteredPresetName(GetSelectedPresetName());
    }
    if (notify.kind == CN_PRESSED && name == "current_preset") FindControl(name)->GetControl()->SetFocus();
    if (notify.kind == CN_RELEASED && name == "preset_name") return OpenNameEntryPage("Preset name:|Pst name:");
    if (notify.kind != CN_CLICKED && notify.kind != CN_ITEMDBLCLICK) return;
    if (name == "load_preset" || name == "preset_list") return LoadPreset(GetEnteredPresetName());
    if (name == "diff_preset") return GetCore()->ShowDiff();
    if (name == "recall_preset") return RecallBackup();
    if (name == "save_preset") return SavePreset(GetEnteredPresetName(), true);
    if (name == "delete_preset") return DeletePreset(GetEnteredPresetName());
}

// --- Layout ----------------------------------------------------------------------------------------------------------

void CVoDivPage_Presets::Arrange(const Rect& area, bool first) {
    const Rect cell = ArrangePanels(area, first);
    const auto [width, height] = cell.GetSize();
    if (width <= height) {
        ChooseTypeFaces(TallTextSize(cell.GetSize()));
        ArrangeTall(cell);
    } else if (width >= (height < 150 ? 2 : 2.5) * height) {
        ChooseTypeFaces(TextSizeFor(width, {{400, 10}, {550, 14}}, height / 4));
        ArrangeWide(cell);
    } else {
        ChooseTypeFaces(TextSizeFor(width, {{240, 10}, {320, 14}, {420, 18}}, height / 7));
        ArrangeNormal(cell);
    }
}

// The name's typeface goes with the captions': larger beside the large ones, smaller beside the smallest.
void CVoDivPage_Presets::ChooseTypeFaces(int textSize) {
    SetTextSize(textSize);
    const CTypeFace* const caption = GetSkin().GetTypeFace(TypeFaceKind::kCaption, std::max(textSize, 1));
    const int kind = caption ? caption->GetKind() : 0;
    const int nameKind = kind == 3 || kind == 5 ? 31 : kind == 8 || kind == 9 ? 32 : TypeFaceKind::kFixedPitch;
    const CTypeFace* const nameFace = GetSkin().GetTypeFace(nameKind);
    FindControl("preset_name")->SetTypeFace(nameFace);
    nameHeight_ = static_cast<int>(1.4 * GetTypeFaceHeight(nameFace) + 5);
}

// A finger needs the name as high as the rows below it.
Rect CVoDivPage_Presets::PlaceNameAbove(const Rect& area, int rowsBelow, int gap) {
    const int evenHeight = (area.height - rowsBelow * gap) / (rowsBelow + 1);
    const auto [name, rest] = SplitRectDown(area, GetSettings().touch && rowsBelow ? evenHeight : nameHeight_, gap);
    PlaceNameEntry(name);
    return rest;
}

void CVoDivPage_Presets::PlaceNames(const Rect& area, int gap) {
    const RectPair rows = SplitRectDownRatio(area, 0.5f, gap);
    PlaceControl("current_preset", rows.first, Element::Well);
    PlaceControl("recall_preset", rows.second);
}

void CVoDivPage_Presets::PlaceButtonRows(const Rect& area, int gap) {
    const CLayout_SpaceEvenly_Down rows(area, 3, gap);
    PlaceControl("load_preset", rows.GetCell(0));
    PlaceControl("save_preset", rows.GetCell(1));
    const RectPair halves = SplitRectAcrossRatio(rows.GetCell(2), 0.5f, gap);
    PlaceControl("diff_preset", halves.first);
    PlaceControl("delete_preset", halves.second);
}

void CVoDivPage_Presets::ArrangeNormal(const Rect& area) {
    const int gap = GapFor(area);
    int bandHeight = std::clamp(static_cast<int>(area.height * 0.3), 50, 160);
    if (area.height < 140) bandHeight = area.height < 120 ? 32 : 40;
    const auto [band, below] = SplitRectDown(area, bandHeight, gap);
    PlaceNames(band, gap);
    const auto [list, column] = SplitRectAcross(below, std::max(100, below.width / 2), kColumnGap);
    PlaceControl("preset_list", list, Element::Default);
    Rect buttons = PlaceNameAbove(column, 3, gap);
    buttons.height = std::min(buttons.height, 3 * kLargestRowPitch - gap);
    PlaceButtonRows(buttons, gap);
}

void CVoDivPage_Presets::ArrangeTall(const Rect& area) {
    const bool isShort = area.height < 400;
    const int topHeight = isShort ? std::max(85, area.height / 4)
                                  : std::min(std::max(170, static_cast<int>(area.height * 0.4)), area.width * 3 / 2);
    const int gap = static_cast<int>(topHeight * 0.03 + 4);
    const auto [top, below] = SplitRectDown(area, topHeight, gap);
    CLayout_SpaceEvenly_Down rows(top, isShort ? 3 : 6, gap);
    PlaceNames(rows.NextTwoCells(), gap);
    CLayout_SpaceEvenly_Across cells(rows.GetCell(2), std::size(kButtons), 5);
    for (const auto& button : kButtons) PlaceControl(button.name, isShort ? cells.NextCell() : rows.NextCell());
    PlaceControl("preset_list", PlaceNameAbove(below, 0, gap), Element::Default);
}

void CVoDivPage_Presets::ArrangeWide(const Rect& area) {
    const int gap = GapFor(area);
    const auto [list, rest] = SplitRectAcrossRatio(area, 0.4f, kColumnGap);
    const auto [names, buttons] = SplitRectAcrossRatio(rest, 0.6f, kColumnGap);
    PlaceControl("preset_list", list, Element::Default);
    PlaceNames(PlaceNameAbove(names, 2, gap), gap);
    PlaceButtonRows(buttons, gap);
}

}  // namespace nfgui
