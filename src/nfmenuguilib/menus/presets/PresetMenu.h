#pragma once

#include "nfguipages/pages/presets/PresetOutcome.h"
#include "nfmenuguilib/items/NfMenuAsync.h"
#include "nfmenuguilib/menus/MenuRows.h"
#include "nfmenuguilib/menus/NfMenuHost.h"

namespace nfgui {

// What the load and the save menu of a core share: while entered they follow the name of its preset, and they tell what
// became of a request, also when they have been left by then.
class CPresetMenu : public CNfMenuFolder {
public:
    CPresetMenu(const char* title, CNfMenuHost& host, CNfCoreDescriptor& core);

    void OnEnter() override;
    void OnLeave() override;

protected:
    CPresetOutcome::Handler TellOutcome(std::string doneText);

    CNfMenuHost& host_;
    CNfCoreDescriptor& core_;
    CPresetOutcome outcome_;

private:
    CNfMenuAsync nameWatch_;
};

}  // namespace nfgui
