#include "nfmenuguilib/menus/presets/PresetMenu.h"

#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "nfmenuguilib/tree/NfMenu.h"

namespace nfgui {

CPresetMenu::CPresetMenu(const char* title, CNfMenuHost& host, CNfCoreDescriptor& core)
    : CNfMenuFolder(MakeTitle(title)), host_(host), core_(core), nameWatch_([this] { GetOwnerMenu()->Redraw(); }) {}

void CPresetMenu::OnEnter() {
    nameWatch_.Subscribe(core_.presetName);
}

void CPresetMenu::OnLeave() {
    nameWatch_.Unsubscribe();
    CNfMenuFolder::OnLeave();
}

CPresetOutcome::Handler CPresetMenu::TellOutcome(std::string doneText) {
    return [tree = GetOwnerMenu(), doneText = std::move(doneText)](CPresetOutcome::Result result) {
        if (result == CPresetOutcome::Result::Done) return tree->ShowHint(doneText, {.topRight = true});
        tree->ShowHint(result == CPresetOutcome::Result::Failed ? "Error saving preset"
                                                                : CPresetOutcome::kNoAnswerText);
    };
}

}  // namespace nfgui
