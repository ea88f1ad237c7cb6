#include "nfguipages/pages/presets/VoDivPage_Load.h"

#include <algorithm>

#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/controls/buttons/PushButton.h"
#include "nfguilib/dialogs/FilePicker.h"
#include "nfguilib/layout/SpaceEvenly.h"
#include "nfguilib/windows/VirtualWindowManager.h"
#include "nfguipages/items/ParameterTexts.h"

namespace nfgui {
namespace {

std::string TextOf(const CNfParameter* parameter) {
    return parameter && !parameter->IsProtected() ? parameter->GetValueText() : "";
}

std::string Describe(const char* kind, const CNfPresetEntry& entry) {
    const std::vector<std::string> tags = SplitString(entry.tags, ',');
    std::string tagText = tags.empty() ? "None" : "";
    for (const std::string& tag : tags) tagText += (tagText.empty() ? "" : ", ") + tag;
    return FormatString("%s Preset: %s\r\n\r\nTags: %s\r\n\r\nAuthor: %s\r\n\r\n", kind, entry.name.c_str(),
                        tagText.c_str(), entry.author.empty() ? "Unavailable" : entry.author.c_str()) +
           (entry.description.empty() ? "No description available." : ToEditText(entry.description));
}

}  // namespace

void CVoDivPage_Load::AddControls() {
    AddCurrentPresetText("current_preset");
    AddControl(ItemKind::PushButton, "recall_preset").GetParams()->highlightDifferent = true;
    AddControl(ItemKind::PushButton, "load_preset");
    const struct {
        const char* name;
        const char* titles;
        bool isShown;
    } buttons[] = {
        {"preset_description", "Description|Descr|Desc|Dsc",
         (GetCore()->flags & CNfCoreDescriptor::HasDescriptions) != 0},
        {"diff_preset", "Diff Preset|Diff\nPreset|Diff|Dif|Df",
         (GetCore()->flags & CNfCoreDescriptor::DiffAllowed) != 0},
        {"delete_preset", "Delete Preset|Delete\nPreset|Delete|Del|X", true},
        {"load_from", "Load From...|Load\nFrom...|Load\nFrom|Ld From|Ld Fr", GetHost().MayUseLocalFiles()},
    };
    for (const auto& button : buttons) {
        if (!button.isShown) continue;
        AddControl(ItemKind::PushButton, button.name, button.titles);
        sideButtons_.push_back(button.name);
    }
    AddPresetList();
}

CNfParameter* CVoDivPage_Load::GetTagFilter() const {
    return GetCore()->flags & CNfCoreDescriptor::TagFilter ? GetCore()->tagFilter : nullptr;
}

// --- Showing ---------------------------------------------------------------------------------------------------------

void CVoDivPage_Load::ShowPresetNames() {
    CStringAbbr current = TitleOf(GetNameParameter());
    current.AppendToAll(": " + GetNameParameter().GetValueText());
    ShowCurrentPreset("current_preset", current);

    const std::string backup = GetNameParameter().GetStoredValueText();
    FindControl("recall_preset")->GetPushButtonParams()->referenceToggle = PresetNameHasModifiedMark(backup);
    CStringAbbr recall = backup.empty() ? MakeTitle("Recall Backup") : WithName("Recall Backup:|Recall:|Rcl:", backup);
    recall.Add("Backup");
    SetControlText("recall_preset", recall);
}

void CVoDivPage_Load::FillPresetList() {
    std::vector<CNfPresetEntry> entries = GetCore()->GetPresetList();
    std::erase_if(entries, [this](const CNfPresetEntry& entry) { return !GetCore()->PresetMatchesTagFilter(entry); });
    // The selection stays, whatever presets others save or delete.
    const std::string selected = GetSelectedPresetName();
    const bool isListed = std::ranges::count(entries, selected, &CNfPresetEntry::name) > 0;
    ShowInList(entries, isListed ? selected : GetCurrentName());
    UpdateLoadButton();
}

void CVoDivPage_Load::UpdateLoadButton() {
    const std::string name = GetSelectedPresetName();
    CStringAbbr text = MakeTitle(name.empty() ? "Load Preset|Load|Ld" : "Load Selected Preset|Load Selected|Load");
    if (!name.empty()) text.Variants.insert(text.Variants.begin(), "Load: " + name);
    SetControlText("load_preset", text);
}

// --- Layout ----------------------------------------------------------------------------------------------------------

void CVoDivPage_Load::Arrange(const Rect& area, bool first) {
    const Rect inner = WithoutMargin(area);
    const int width = inner.width;
    int textSize = 0;
    Rect filterRect;
    if (width <= inner.height) {
        textSize = TallTextSize(inner.GetSize());
        filterRect = ArrangeTall(inner);
    } else if (width >= 1.5 * inner.height) {
        textSize = TextSizeFor(width, {{260, 10}, {400, 14}, {550, 18}, {600, 40}}, inner.height / 4);
        filterRect = ArrangeWide(inner);
    } else {
        textSize = TextSizeFor(width, {{240, 10}, {280, 14}, {320, 18}, {360, 40}}, inner.height / 7);
        filterRect = ArrangeNormal(inner);
    }
    SetTextSize(GetSettings().touch ? std::max(textSize, 40) : textSize);
    CreateOrPlaceItem(first, filter_, GetTagFilter(), filterRect);
}

void CVoDivPage_Load::PlaceNames(const Rect& current, const Rect& backup) {
    PlaceControl("current_preset", current, Element::Well);
    PlaceControl("recall_preset", backup);
}

void CVoDivPage_Load::PlaceSideButtons(const Rect& area, int gap, float aspect) {
    CLayout_SpaceEvenly_Grid grid;
    if (!area.IsEmpty()) grid.Init(area, static_cast<int>(sideButtons_.size()), gap, aspect);
    for (const char* const name : sideButtons_) PlaceControl(name, grid.NextCell());
}

// A band of three rows; below it the list, with a column of buttons at its right.
Rect CVoDivPage_Load::ArrangeNormal(const Rect& area) {
    const int gap = static_cast<int>(area.height * 0.01) + CDPI::Scaled(4);
    int bandHeight = std::clamp(static_cast<int>(area.height * 0.35), CDPI::Scaled(75), CDPI::Scaled(160));
    if (area.height < CDPI::Scaled(140)) bandHeight = CDPI::Scaled(area.height < CDPI::Scaled(120) ? 32 : 40);
    const auto [band, below] = SplitRectDown(area, bandHeight, gap);
    const CLayout_SpaceEvenly_Down rows(band, 3, gap);
    PlaceNames(rows.GetCell(0), rows.GetCell(1));
    const RectPair loadRow =
        GetTagFilter() ? SplitRectAcrossRatio(rows.GetCell(2), 0.5f, gap) : RectPair{{}, rows.GetCell(2)};
    PlaceControl("load_preset", loadRow.second);

    const int listWidth = std::min(below.width - CDPI::Scaled(60), static_cast<int>(0.75 * below.width));
    auto [list, column] = SplitRectAcross(below, listWidth, CDPI::Scaled(10));
    PlaceControl("preset_list", list, Element::Default);
    const int count = static_cast<int>(sideButtons_.size());
    column.height = std::min(column.height, count * CDPI::Scaled(80) - gap);
    CLayout_SpaceEvenly_Down cells(column, count, gap);
    for (const char* const name : sideButtons_) PlaceControl(name, cells.NextCell());
    return loadRow.first;
}

// Everything in rows above the list.
Rect CVoDivPage_Load::ArrangeTall(const Rect& area) {
    const int buttonRows = area.height < CDPI::Scaled(550) ? 1 : 2;
    const int wanted = std::max(static_cast<int>(area.height * 0.4), CDPI::Scaled(240));
    const int topHeight = std::min(wanted, static_cast<int>(1.5 * area.width));
    const int gap = static_cast<int>(topHeight * 0.03 + 4);
    const auto [top, list] = SplitRectDown(area, topHeight, gap);
    const CLayout_SpaceEvenly_Down rows(top, 3 + buttonRows + (GetTagFilter() ? 1 : 0), gap);
    PlaceNames(rows.GetCell(0), rows.GetCell(1));
    PlaceControl("load_preset", rows.GetCell(2));
    PlaceSideButtons(rows.GetCells(3, 2 + buttonRows), gap, 4);
    PlaceControl("preset_list", list, Element::Default);
    return rows.GetCell(3 + buttonRows);
}

// Names and buttons at the left, the list at the right.
Rect CVoDivPage_Load::ArrangeWide(const Rect& area) {
    const int gap = static_cast<int>(area.height * 0.015 + 4);
    const int rowHeight = GetSettings().minRowHeight;
    const bool isLow = area.height < CDPI::Scaled(130);
    const auto [controls, rest] = SplitRectAcrossRatio(area, isLow ? 0.4f : 0.5f, 10);

    const int barHeight = static_cast<int>(std::clamp(0.15 * area.height, 1.2 * rowHeight, 1.7 * rowHeight));
    const auto [bar, list] = isLow ? SplitRectAcrossRatio(rest, 0.3f, 10) : SplitRectDown(rest, barHeight, gap);
    RectPair filterAndLoad = {{}, bar};
    if (GetTagFilter())
        filterAndLoad = isLow ? SplitRectDownRatio(bar, 0.5f, gap) : SplitRectAcrossRatio(bar, 0.75f, gap);
    PlaceControl("load_preset", filterAndLoad.second);
    PlaceControl("preset_list", list, Element::Default);

    const auto [names, buttons] = controls.height < 5 * rowHeight ? SplitRectAcrossRatio(controls, 0.6f, gap)
                                                                  : SplitRectDownRatio(controls, 0.55f, gap);
    const RectPair nameRows = SplitRectDownRatio(names, 0.5f, gap);
    PlaceNames(nameRows.first, nameRows.second);
    PlaceSideButtons(buttons, gap, 3);
    return filterAndLoad.first;
}

// --- Acts ------------------------------------------------------------------------------------------------------------

void CVoDivPage_Load::OnNamedNotify(const std::string& name, CControlNotify& notify) {
    if (notify.kind == CN_ITEMSELECT || notify.kind == CN_ITEMDBLCLICK) UpdateLoadButton();
    if (notify.kind == CN_ITEMDBLCLICK) return LoadSelectedPreset();
    if (notify.kind == CN_PRESSED && name == "current_preset") FindControl(name)->GetControl()->SetFocus();
    if (notify.kind != CN_CLICKED) return;
    if (name == "load_preset") return LoadSelectedPreset();
    if (name == "preset_description") return ShowPresetDescription();
    if (name == "diff_preset") return DiffWithBackup();
    if (name == "load_from") return LoadPresetFromFile();
    if (name == "recall_preset") return RecallBackup();
    if (name == "delete_preset") return DeletePreset(GetSelectedPresetName());
}

void CVoDivPage_Load::LoadSelectedPreset() {
    if (const std::string name = GetSelectedPresetName(); !name.empty()) LoadPreset(name);
}

void CVoDivPage_Load::ShowPresetDescription() {
    const CNfCoreDescriptor& core = *GetCore();
    const std::vector<CNfPresetEntry> entries = GetCore()->GetPresetList();
    const auto selected = std::ranges::find(entries, GetSelectedPresetName(), &CNfPresetEntry::name);
    const std::string text = selected != entries.end()
                                 ? Describe(selected->isFactory ? "Factory" : "User", *selected)
                                 : Describe("Current ", {.name = GetNameParameter().GetValueText(),
                                                         .tags = TextOf(core.tags),
                                                         .author = TextOf(core.author),
                                                         .description = TextOf(core.description)});
    GetHost().ShowTextPopup(MakeTitle("Preset Description|Preset Descr|Pst Descr|Descr|Desc"), text);
}

void CVoDivPage_Load::DiffWithBackup() {
    if (IsProtected()) return Tell("diff_preset", "Cannot diff a protected preset.");
    // Without the mark, the next change would make the present settings the backup, and the difference would be lost.
    std::string name = GetNameParameter().GetValueText();
    SetPresetNameModifiedMark(name, true);
    GetNameParameter().SetValueText(nullptr, name, NF_CLIENT);
    GetCore()->ShowDiff();
    Tell("diff_preset",
         FormatString("Diff complete! The difference between \"%s\"\nand \"%s\" is now shown on each parameter.\n\n"
                      "For your convenience, the \"Modified\" (M) flag has been set on your preset,\n"
                      "if it was not already set, so that you will not lose the diff when you make changes.",
                      name.c_str(), GetNameParameter().GetStoredValueText().c_str()));
}

void CVoDivPage_Load::LoadPresetFromFile() {
    if (GetCore()->IsPresetLocked())
        return Tell("load_from", "Unlock the protected preset first, or load another one.");
    CNfParameterList list;
    GetCore()->GatherPresetParameters(list);
    if (std::ranges::none_of(list, &CNfParameter::IsEditable))
        return Tell("load_from", "Your access level may change none of these settings.");
    const Watched self(this);
    const std::string path = CFilePicker{.title = "Select Preset file to load",
                                         .defaultExtension = "amx",
                                         .filter = "Presets;*.amx",
                                         .owner = GetManager().GetPhysicalWindow()}
                                 .Pick();
    std::string error;
    if (!self || path.empty() || !ConfirmReplacing()) return;
    if (!GetCore()->LoadPresetFile(path.c_str(), error)) Warn(error, "Error loading preset");
}

}  // namespace nfgui
