#pragma once

#include "nfmenuguilib/items/keyboard/NfMenuOSK.h"
#include "nfmenuguilib/menus/presets/PresetMenu.h"

namespace nfgui {

// Saves a core's settings under a name that is typed or picked from the list, and asks before it overwrites a preset.
// At each visit the name starts as that of the current preset.
class CNfMenuSave : private CNfMenuOSK_Callback, public CPresetMenu {
public:
    static constexpr const char* kClassName = "CNfMenuSave";

    CNfMenuSave(CNfMenuHost& host, CNfCoreDescriptor& core) : CPresetMenu("Save Preset|Save", host, core) {}

    const std::string& GetEditedName() const { return editedName_; }
    const std::string& GetExistingName() const { return existingName_; }  // of the preset that would be overwritten
    void SetEditedName(const std::string& name);

    std::string GetClassName() const override { return kClassName; }
    void OnEnter() override;

private:
    class CNameList;
    class CSaveRow;

    const char* Save();  // why not; null when the request has gone out

    const CNfParameter* GetContext(CNfMenuOSK&) override;
    int GetMaxLength(CNfMenuOSK&) override { return 256; }
    std::string GetText(CNfMenuOSK&) override { return editedName_; }
    void OnTextAccepted(CNfMenuOSK&, const std::string& text) override { SetEditedName(text); }

    std::string editedName_, existingName_;
};

}  // namespace nfgui
