#pragma once

#include <string>
#include <vector>

#include "newframeworklib/presets/NfPresetManager.h"
#include "nfguilib/layout/SplitRect.h"
#include "nfguipages/pages/VoDivControlPage.h"
#include "nfguipages/pages/presets/PresetOutcome.h"

namespace nfgui {

// What the load, save and presets pages share: they follow one core's preset name and list, and ask the same questions
// before a preset is overwritten or deleted. Everything goes through the core, which on a client asks the engine; the
// outcome is told when its answer is there. Without a core that has presets the page stays empty.
class CPresetPage : public CVoDivControlPage {
public:
    CPresetPage();

    void Create(const CVoDivPageCreateParams& params) override;
    void Layout(const Rect& area, bool first) final;
    bool UsesBuilderItems() const override { return GetBuilder().GetParams().headed; }

protected:
    // A size of the text for each width below a limit.
    struct TextStep {
        int widthBelow;
        int size;
    };

    virtual void AddControls() = 0;
    virtual void Arrange(const Rect& area, bool first) = 0;
    virtual void ShowPresetNames() = 0;  // the one in use, and the backup
    virtual void FillPresetList() {}
    virtual float GetStripShare() const { return 0.1f; }  // of a tall page, above the description's items

    // --- Controls ----------------------------------------------------------------------------------------------------
    void AddCurrentPresetText(const char* name);
    void AddNameEntry();  // "preset_name": an edit box, on a touch screen a text
    void AddPresetList();
    void ShowCurrentPreset(const char* name, const CStringAbbr& text);  // highlighted while it is modified
    void ShowInList(const std::vector<CNfPresetEntry>& entries, const std::string& selectedName);
    void SetTextSize(int size);
    void PlaceNameEntry(const Rect& rect);
    void OpenNameEntryPage(const char* captions);

    static int TextSizeFor(int width, std::initializer_list<TextStep> steps, int otherwise);
    static int TallTextSize(Size size);
    static CStringAbbr WithName(const char* prefixes, const std::string& name);
    Rect WithoutMargin(const Rect& area) const;

    // --- Presets -----------------------------------------------------------------------------------------------------
    CNfParameter& GetNameParameter() const { return *GetCore()->presetName; }
    std::string GetCurrentName() const;  // without the modified mark
    std::string GetEnteredPresetName() const;
    void SetEnteredPresetName(const std::string& name);
    std::string GetSelectedPresetName() const;  // empty without a selection
    bool IsProtected() const;

    // They may open a box, after which the page can be gone.
    bool ConfirmReplacing();  // false also then
    void LoadPreset(const std::string& name);
    void RecallBackup();
    void SavePreset(const std::string& name, bool asksForNewName);
    void DeletePreset(const std::string& name);
    void Warn(const std::string& text, const char* caption);
    void Tell(const char* controlName, const std::string& text);  // in a tooltip

private:
    bool HasPresets() const { return GetCore() && GetCore()->HasPresets(); }
    bool Ask(const std::string& text, const char* caption, unsigned flags);
    void OnNameNotice(int kind);
    CPresetOutcome::Handler TellOutcome(const char* controlName, std::string doneText);

    std::string currentName_;  // as the name entry knows it
    CGuiParameterWatch nameWatch_;
    CGuiCoreWatch coreWatch_;
    CPresetOutcome outcome_;
};

}  // namespace nfgui
