#include "nfmenuguilib/menus/presets/NfMenuLoad.h"

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfmenuguilib/tree/NfMenu.h"

namespace nfgui {
namespace {

CNfMenuLineContent DescribeName(const std::string& name, bool isSingledOut) {
    return {.text = SingleText(name),
            .kind = isSingledOut ? MenuLineKind::Bar : MenuLineKind::Plain,
            .modified = PresetNameHasModifiedMark(name),
            .hintWhenCut = true};
}

}  // namespace

// The presets that pass the core's tag filter, with the focus on the current one.
class CNfMenuLoad::CPresetList : public CNfMenuFolder {
public:
    using MakeRow = std::unique_ptr<CNfMenuBase> (CNfMenuLoad::*)(const CNfPresetEntry&);

    CPresetList(const char* line, const char* title, CNfMenuLoad& menu, MakeRow makeRow)
        : CNfMenuFolder(MakeTitle(line), MakeTitle(title)), menu_(menu), makeRow_(makeRow) {}

    void OnEnter() override {
        for (const CNfPresetEntry& preset : menu_.core_.GetPresetList()) {
            if (!menu_.core_.PresetMatchesTagFilter(preset)) continue;
            if (preset.name == GetCurrentPresetName(menu_.core_)) SetFocusIndex(GetChildCount());
            AddChild((menu_.*makeRow_)(preset));
        }
    }

private:
    CNfMenuLoad& menu_;
    const MakeRow makeRow_;
};

// Loads a preset at once or, where the name parameter asks for a confirmation, after a question.
class CNfMenuLoad::CLoadRow : public CNfMenuFolder {
public:
    CLoadRow(CNfMenuLoad& menu, CNfMenuRow::Describe describe, std::function<void()> load)
        : CNfMenuFolder(MakeTitle("Load Preset|Load")),
          menu_(menu),
          describe_(std::move(describe)),
          load_(std::move(load)) {}

    bool IsSubMenu() override { return menu_.core_.presetName->confirmMode == kNfConfirmAlways; }
    void Paint() override { PaintLine(describe_(IsFocused())); }
    void OnRight() override { load_(); }
    void OnPress() override { load_(); }

    void OnEnter() override {
        for (const std::string& line : SplitString(menu_.core_.presetName->confirmText, '\n'))
            AddLabel(SingleText(line));
        const auto leave = [this] { GetOwnerMenu()->GoBack(*this); };
        AddQuestion(MenuLineKind::Action, leave, [this, leave] {
            load_();
            leave();
        });
    }

private:
    CNfMenuLoad& menu_;
    const CNfMenuRow::Describe describe_;
    const std::function<void()> load_;
};

class CNfMenuLoad::CDeleteQuestion : public CNfMenuFolder {
public:
    CDeleteQuestion(CNfMenuLoad& menu, const CNfPresetEntry& preset)
        : CNfMenuFolder(SingleText(preset.name), MakeTitle("Delete Preset:|Delete:")),
          menu_(menu),
          isFactory_(preset.isFactory) {}

    bool IsSubMenu() override { return !isFactory_; }
    void Paint() override { PaintLine({.text = GetLineText(), .hintWhenCut = true}); }
    void OnRight() override { GetOwnerMenu()->ShowHint("Cannot delete factory preset"); }
    void OnPress() override { OnRight(); }

    void OnEnter() override {
        const auto leaveList = [this] { GetOwnerMenu()->GoBack(*GetParent()); };
        AddLabel(GetLineText());
        AddQuestion(MenuLineKind::Bar, leaveList, [this, leaveList] {
            menu_.Delete(GetLineText().Get(0));
            leaveList();
        });
    }

private:
    CNfMenuLoad& menu_;
    const bool isFactory_;
};

void CNfMenuLoad::OnEnter() {
    CPresetMenu::OnEnter();
    const CNfParameter* const name = core_.presetName;
    AddLabels({"", "Current Preset:|Current:|Cur:"});
    Add<CNfMenuRow>([name](bool) { return DescribeName(name->GetValueText(), false); });
    AddLabels({"", "Backup Preset:|Backup:|Bkp:"});
    Add<CLoadRow>(
        *this, [name](bool isFocused) { return DescribeName(name->GetStoredValueText(), isFocused); },
        [this] { core_.RecallBackup(); });
    AddLabel();
    if (core_.tagFilter) AddChild(host_.MakeItem(*core_.tagFilter));
    Add<CPresetList>("Load a Preset|Load", "Preset to Load|Load", *this, &CNfMenuLoad::MakeLoadRow);
    Add<CPresetList>("Delete a Preset|Delete", "Preset to Delete|Delete", *this, &CNfMenuLoad::MakeDeleteRow);
}

std::unique_ptr<CNfMenuBase> CNfMenuLoad::MakeLoadRow(const CNfPresetEntry& preset) {
    const auto describe = [this, preset](bool) {
        CNfMenuLineContent line = DescribeName(preset.name, preset.name == GetCurrentPresetName(core_));
        if (!preset.isFactory) line.customColours = TextColourPair{.text = GetUserPresetColour(preset)};
        return line;
    };
    return std::make_unique<CLoadRow>(*this, describe, [this, name = preset.name] { core_.LoadPreset(name); });
}

std::unique_ptr<CNfMenuBase> CNfMenuLoad::MakeDeleteRow(const CNfPresetEntry& preset) {
    return std::make_unique<CDeleteQuestion>(*this, preset);
}

void CNfMenuLoad::Delete(const std::string& name) {
    outcome_.AwaitDeleted(core_, name, TellOutcome("Preset \"" + name + "\" deleted!"));
    core_.DeletePreset(name, false);
}

}  // namespace nfgui
