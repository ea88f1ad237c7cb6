#pragma once

#include "nfmenuguilib/menus/presets/PresetMenu.h"

namespace nfgui {

// The current and the backup preset of a core, and the lists from which one is loaded or deleted. A list shows the
// presets of the moment at which it is entered.
class CNfMenuLoad : public CPresetMenu {
public:
    static constexpr const char* kClassName = "CNfMenuLoad";

    CNfMenuLoad(CNfMenuHost& host, CNfCoreDescriptor& core) : CPresetMenu("Load Preset|Load", host, core) {}

    std::string GetClassName() const override { return kClassName; }
    void OnEnter() override;

private:
    class CPresetList;
    class CLoadRow;
    class CDeleteQuestion;

    std::unique_ptr<CNfMenuBase> MakeLoadRow(const CNfPresetEntry& preset);
    std::unique_ptr<CNfMenuBase> MakeDeleteRow(const CNfPresetEntry& preset);
    void Delete(const std::string& name);
};

}  // namespace nfgui
