#include "nfmenuguilib/menus/presets/NfMenuSave.h"

#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfmenuguilib/tree/NfMenu.h"

namespace nfgui {

class CNfMenuSave::CNameList : public CNfMenuFolder {
public:
    explicit CNameList(CNfMenuSave& menu) : CNfMenuFolder(MakeTitle("Select from list|Select")), menu_(menu) {}

    void OnEnter() override {
        for (const CNfPresetEntry& preset : menu_.core_.GetPresetList()) {
            const bool isEdited = preset.name == menu_.editedName_;
            if (isEdited) SetFocusIndex(GetChildCount());
            const CNfMenuLineContent line = {.text = SingleText(preset.name),
                                             .kind = isEdited ? MenuLineKind::Bar : MenuLineKind::Plain,
                                             .hintWhenCut = true};
            Add<CNfMenuRow>([line](bool) { return line; }, [this, name = preset.name] { Pick(name); });
        }
    }

private:
    void Pick(const std::string& name) {
        menu_.SetEditedName(name);
        GetOwnerMenu()->GoBack(*this);
    }

    CNfMenuSave& menu_;
};

// An action for a new name, and a question for one that exists.
class CNfMenuSave::CSaveRow : public CNfMenuFolder {
public:
    explicit CSaveRow(CNfMenuSave& menu) : CNfMenuFolder(MakeTitle("Save"), MakeTitle("Overwrite")), menu_(menu) {}

    bool IsSubMenu() override { return !menu_.existingName_.empty(); }
    void OnRight() override { Save(); }
    void OnPress() override { Save(); }

    void Paint() override {
        PaintLine({.text = GetLineText(), .kind = IsSubMenu() ? MenuLineKind::SubMenu : MenuLineKind::Action});
    }

    void OnEnter() override {
        AddLabel(SingleText(menu_.editedName_));
        AddLabel();
        AddQuestion(
            MenuLineKind::Action, [this] { GetOwnerMenu()->GoBack(*this); }, [this] { Save(); });
    }

private:
    // After a refusal the name stays, for another try.
    void Save() {
        CNfMenu& tree = *GetOwnerMenu();
        const char* const refusal = menu_.Save();
        if (!refusal) return tree.GoBack(menu_);
        tree.GoBack(*this);
        tree.ShowHint(refusal);
    }

    CNfMenuSave& menu_;
};

void CNfMenuSave::SetEditedName(const std::string& name) {
    editedName_ = name;
    SetPresetNameModifiedMark(editedName_, false);
    core_.FindPresetName(editedName_, existingName_);
}

void CNfMenuSave::OnEnter() {
    CPresetMenu::OnEnter();
    SetEditedName(GetCurrentPresetName(core_));
    AddLabels({"", "Save Preset As:"});
    Add<CNfMenuOSK>(static_cast<CNfMenuOSK_Callback&>(*this), "Preset Name", host_.GetDisplay());
    AddLabel();
    Add<CNameList>(*this);
    AddLabel();
    Add<CSaveRow>(*this);
}

const char* CNfMenuSave::Save() {
    const std::string name = TrimmedCopy(editedName_);
    if (name.empty()) return "Please enter a name for the preset";
    const std::optional<CNfPresetEntry> existing = FindPresetEntry(core_, name);
    if (existing && existing->isFactory) return "Cannot overwrite factory preset";
    outcome_.AwaitSaved(core_, name, TellOutcome("Preset \"" + name + "\" saved!"));
    return core_.SavePresetWithFlag(name, false) ? nullptr : "Error saving preset";
}

const CNfParameter* CNfMenuSave::GetContext(CNfMenuOSK& /*entry*/) {
    return core_.presetName;
}

}  // namespace nfgui
