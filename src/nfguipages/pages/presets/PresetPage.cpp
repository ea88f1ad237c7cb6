#include "nfguipages/pages/presets/PresetPage.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/controls/edit/EditBox.h"
#include "nfguilib/controls/list/ListControl.h"
#include "nfguilib/controls/pictures/StaticTextControl.h"
#include "nfguilib/dialogs/GlMessageBox.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/windows/VirtualWindowManager.h"

namespace nfgui {
namespace {

constexpr float kColumnShare = 0.2f;  // of a wide page, beside the description's items

std::string WithoutMark(std::string name) {
    SetPresetNameModifiedMark(name, false);
    return name;
}

bool IsWide(const Rect& area) {
    return area.width >= area.height;
}

}  // namespace

CPresetPage::CPresetPage()
    : nameWatch_([this](CNfParameter&, int kind) { OnNameNotice(kind); }, "CPresetPage"), coreWatch_([this](int kind) {
          if (kind != CNfCoreDescriptorCallback::PresetApplied) FillPresetList();
      }) {}

void CPresetPage::Create(const CVoDivPageCreateParams& params) {
    CVoDivPage::Create(params);
    if (!HasPresets()) return;
    nameWatch_.Watch(&GetNameParameter());
    coreWatch_.Watch(GetCore());
}

void CPresetPage::Layout(const Rect& area, bool first) {
    RectPair parts = {area, {}};
    if (UsesBuilderItems()) {
        parts =
            IsWide(area) ? SplitRectAcrossRatio(area, kColumnShare, 0) : SplitRectDownRatio(area, GetStripShare(), 0);
    }
    if (HasPresets()) {
        if (first) {
            AddControls();
            ShowPresetNames();
            FillPresetList();
            SetAllDisabled(GetNameParameter().IsGrayed());
        }
        Arrange(parts.first, first);
        ShowControls(first);
        if (CPageLayoutItem* const list = FindControl("preset_list")) {
            list->GetListControl()->Relayout();  // now that it has a size, the selection can be brought into view
            list->GetListControl()->Refresh(false);
        }
    }
    CVoDivPage::Layout(parts.second, first);
}

void CPresetPage::OnNameNotice(int kind) {
    if (kind == NfKind::GrayChanged) return SetAllDisabled(GetNameParameter().IsGrayed());
    ShowPresetNames();
    const std::string name = GetCurrentName();
    if (!IsValueChange(kind) || name == kNfPresetNotSaved || !FindControl("preset_name")) return;
    // What somebody types or has chosen stays, whatever others do.
    const std::string former = std::exchange(currentName_, name), entered = GetEnteredPresetName();
    if (entered == former || entered == name) SetEnteredPresetName(name);
}

// --- Controls --------------------------------------------------------------------------------------------------------

void CPresetPage::AddCurrentPresetText(const char* name) {
    CStaticTextControlParams& params = *AddControl(ItemKind::StaticText, name).GetStaticTextParams();
    params.onButton = true;
    params.textBuffer.fit = TextFit::ShrinkThenShorten;
}

void CPresetPage::AddNameEntry() {
    const bool isTouch = GetSettings().touch;
    CPageLayoutItem& entry = AddControl(isTouch ? ItemKind::StaticText : ItemKind::EditBox, "preset_name");
    const std::string typed = isTouch ? GetHost().TakeEditText() : "";
    currentName_ = GetCurrentName();
    entry.SetText(typed.empty() ? currentName_ : WithoutMark(typed));
    if (isTouch) {
        entry.GetStaticTextParams()->onButton = true;
    } else {
        entry.GetEditBoxParams()->maxLength = GetNameParameter().maxTextLength - kNfNameMarkLetters;
    }
}

void CPresetPage::PlaceNameEntry(const Rect& rect) {
    PlaceControl("preset_name", rect, Element::EditBox);
}

void CPresetPage::OpenNameEntryPage(const char* captions) {
    GetHost().SetEditText(GetEnteredPresetName());
    GetHost().SetEditTitle(MakeTitle(captions));
    GetHost().OnItemAdjust(&GetNameParameter());
}

void CPresetPage::AddPresetList() {
    CListControlParams& params = *AddControl(ItemKind::List, "preset_list", "Preset List|List").GetListControlParams();
    params.frameElement = Element::Well;
    params.columnDefs.front().indent = CDPI::Scaled(8);
    params.scrollBarMinThumb = 0.15f;
    if (!GetSettings().touch) return;
    params.vScrollBarWidth = CDPI::Scaled(50);
    params.rowScale = 1.8f;
    params.scrollBarMinThumb = 0.3f;
    params.releaseLookBack = 40;
}

void CPresetPage::ShowCurrentPreset(const char* name, const CStringAbbr& text) {
    FindControl(name)->GetStaticTextParams()->pressedLook =
        PresetNameHasModifiedMark(GetNameParameter().GetValueText());
    SetControlText(name, text);
}

void CPresetPage::ShowInList(const std::vector<CNfPresetEntry>& entries, const std::string& selectedName) {
    CListControl& list = *FindControl("preset_list")->GetListControl();
    list.DeleteAllItems();
    for (const CNfPresetEntry& entry : entries) {
        CListControlItem& row = list.AddItem(std::make_unique<CListControlItem>(entry.name));
        row.ownColours = !entry.isFactory;
        row.ownTextColour = GetUserPresetColour(entry);
    }
    list.SetSelection(list.FindItemByText(selectedName), true);
    if (list.IsCreated()) list.InvalidateAndRefresh(true);
}

void CPresetPage::SetTextSize(int size) {
    SetAllTypeFaces(GetSkin().GetTypeFace(TypeFaceKind::kCaption, std::max(size, 1)));
}

int CPresetPage::TextSizeFor(int width, std::initializer_list<TextStep> steps, int otherwise) {
    const auto step = std::ranges::find_if(steps, [width](const TextStep& each) { return width < each.widthBelow; });
    return step == steps.end() ? otherwise : step->size;
}

int CPresetPage::TallTextSize(Size size) {
    return std::min(size.height / 16, TextSizeFor(size.width, {{140, 14}, {280, 18}}, size.height));
}

CStringAbbr CPresetPage::WithName(const char* prefixes, const std::string& name) {
    CStringAbbr text;
    for (const std::string& prefix : SplitString(prefixes, '|', {.keepEmpty = true})) {
        text.Add(prefix.empty() ? name : prefix + " " + name);
    }
    return text;
}

// None is kept towards the description's items, which have their own.
Rect CPresetPage::WithoutMargin(const Rect& area) const {
    Insets margins = Insets::All(static_cast<int>(std::min(area.width, area.height) * 0.04 + 2));
    if (UsesBuilderItems()) (IsWide(GetRect()) ? margins.right : margins.bottom) = 0;
    return area.Shrunk(margins);
}

// --- Presets ---------------------------------------------------------------------------------------------------------

std::string CPresetPage::GetCurrentName() const {
    return GetCurrentPresetName(*GetCore());
}

std::string CPresetPage::GetEnteredPresetName() const {
    return TrimmedCopy(WithoutMark(TrimmedCopy(FindControl("preset_name")->GetTextString())));
}

void CPresetPage::SetEnteredPresetName(const std::string& name) {
    CStringAbbr text;
    text = name;
    SetControlText("preset_name", text);
}

std::string CPresetPage::GetSelectedPresetName() const {
    const CListControlItem* const row = FindControl("preset_list")->GetListControl()->GetSelectedItem();
    return row ? row->GetColumnText(0).GetLongestText() : "";
}

bool CPresetPage::IsProtected() const {
    return GetCore()->IsPresetProtected() || GetCore()->IsPresetLocked();
}

void CPresetPage::LoadPreset(const std::string& name) {
    if (!ConfirmReplacing()) return;
    const std::optional<CNfPresetEntry> entry = FindPresetEntry(*GetCore(), name);
    GetCore()->LoadPreset(name);
    if (entry && entry->accessDenied) Tell("load_preset", kNfPresetDenied);
}

void CPresetPage::RecallBackup() {
    if (ConfirmReplacing()) GetCore()->RecallBackup();
}

void CPresetPage::SavePreset(const std::string& name, bool asksForNewName) {
    if (name.empty()) return Warn("Please enter a name for the preset", "Save Preset");
    const bool isFactoryMode = GetHost().IsFactoryMode();
    if (const std::optional<CNfPresetEntry> entry = FindPresetEntry(*GetCore(), name)) {
        if (entry->isFactory && !isFactoryMode) return Warn("Cannot overwrite factory preset", "Factory Preset");
        const char* const kind = entry->isFactory ? "Factory " : "";
        if (!Ask(FormatString("Overwrite %sPreset: \"%s\"?", kind, name.c_str()), "Confirm Save", kBoxWarning)) return;
    } else if (asksForNewName && !Ask("Save Preset: \"" + name + "\"?", "Confirm Save", 0)) {
        return;
    }
    if (GetCore()->SavePresetWithFlag(name, isFactoryMode)) {
        outcome_.AwaitSaved(*GetCore(), name, TellOutcome("save_preset", "\"" + name + "\" saved!"));
    }
    if (!IsProtected()) GetHost().KeepLocalPresetCopy(*GetCore(), name);
}

void CPresetPage::DeletePreset(const std::string& name) {
    const std::optional<CNfPresetEntry> entry = FindPresetEntry(*GetCore(), name);
    if (!entry) return;
    const bool isFactoryMode = GetHost().IsFactoryMode();
    if (entry->isFactory && !isFactoryMode) return Warn("Cannot delete factory preset", "Factory Preset");
    const char* const kind = entry->isFactory ? "Factory " : "";
    const std::string question = FormatString("\nDelete %sPreset: \"%s\"?\n", kind, entry->name.c_str());
    if (!Ask(question, "Confirm Delete", kBoxWarning) || !GetCore()->DeletePreset(entry->name, isFactoryMode)) return;
    outcome_.AwaitDeleted(*GetCore(), entry->name, TellOutcome("delete_preset", "\"" + entry->name + "\" deleted!"));
}

// --- Questions and answers -------------------------------------------------------------------------------------------

bool CPresetPage::Ask(const std::string& text, const char* caption, unsigned flags) {
    const Watched self(this);
    return GlMessageBox(text, caption, kBoxYesNo | flags, GetManager().GetPhysicalWindow()) == kResultYes && self;
}

// Presets of a sound load at a click, so that they can be compared. Where the name parameter asks for a confirmation,
// presets hold more than a sound.
bool CPresetPage::ConfirmReplacing() {
    const CNfParameter& name = GetNameParameter();
    if (name.confirmMode != kNfConfirmAlways) return true;
    return Ask(name.confirmText + "\n\nAre you sure?", "Confirmation Required", kBoxWarning | kBoxDefaultSecond);
}

void CPresetPage::Warn(const std::string& text, const char* caption) {
    GlMessageBox(text, caption, kBoxWarning, GetManager().GetPhysicalWindow());
}

void CPresetPage::Tell(const char* controlName, const std::string& text) {
    const CUiControlBase* const control = FindControl(controlName)->GetControl();
    const Rect rect = control->GetScreenRect();
    GetManager().ShowToolTipText(control, text, {rect.Centre().x, rect.y}, ToolTipAnchor::Bottom);
}

// A failure stands in the name of the current preset.
CPresetOutcome::Handler CPresetPage::TellOutcome(const char* controlName, std::string doneText) {
    return [this, controlName, doneText = std::move(doneText)](CPresetOutcome::Result result) {
        if (result == CPresetOutcome::Result::Done) Tell(controlName, doneText);
        if (result == CPresetOutcome::Result::NoAnswer) Tell(controlName, CPresetOutcome::kNoAnswerText);
    };
}

}  // namespace nfgui
