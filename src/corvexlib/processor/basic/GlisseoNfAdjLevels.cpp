#include "corvexlib/processor/basic/GlisseoNfAdjLevels.h"

#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/threads/DebugPrintf.h"

CGlisseoNfAdjLevels::CGlisseoNfAdjLevels(const GlisseoNfInit& init, const CNfParameterList& live,
                                         const CCoreDeclarer::CallHook& hook)
    : basic_(init, live, base_, [this] { SetLevel(kBasic); }) {
    CNfBuilder& tree = *init.builder;
    base_.Init(live);
    basic_.Declare(hook);
    storedBase_ = tree.AddParameter(MakeSnapshotParameter(this, "base_preset", "Base Preset"));
    lastAdjustedLevel_ = tree.AddParameter(NfMakeParameter({.key = "preset_last_adjusted_level",
                                                            .title = "Last adjusted at level",
                                                            .control = nftext,
                                                            .max = kExpert,
                                                            .value = kExpert,
                                                            .clear = NfFlag::Visible},
                                                           this));
    shownLevel_ = tree.FindParameterInCurrentCore("preset_adjustment_level");
    shownLevel_->AddCallback(this);
    shownLevel_->Set(NfFlag::WebHidden, init.basicOnly);
}

// Web pages and contacts reach every parameter while Basic is shown. Such a change is an expert's and drops the base,
// or the next move of a Basic control would undo it.
void CGlisseoNfAdjLevels::OnAdjusted(const CNfParameter& parameter) {
    const int shown = shownLevel_->GetValue();
    if (shown != kBasic || basic_.Shows(parameter)) return SetLevel(shown);
    SetLevel(kExpert);
    basic_.Follow();
}

void CGlisseoNfAdjLevels::SetLevel(int level) {
    if (level == lastAdjustedLevel_->GetValue()) return;
    DebugPrintf("NotifyMod\n");
    if (level == kBasic)
        TakeBase();
    else
        storedBase_->SetValueText(this, "");
    lastAdjustedLevel_->SetValue(this, level);
}

void CGlisseoNfAdjLevels::TakeBase() {
    basic_.Derive();
    base_.Take();
    storedBase_->SetValueText(this, base_.Encode());
}

// Also while another level is shown: a web page or a contact may move a Basic control at any time. The base is of no
// use without the positions that the controls had then: the next move would throw the sound back to it.
void CGlisseoNfAdjLevels::Restore() {
    if (lastAdjustedLevel_->GetValue() == kBasic) {
        if (!base_.Decode(storedBase_->GetValueText()) || !basic_.LoadStart()) TakeBase();
    } else if (shownLevel_->GetValue() == kBasic) {
        basic_.Derive();
    }
}

void CGlisseoNfAdjLevels::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void* data) {
    if (!parameter && kind == NfKind::Loaded) Restore();
    if (kind == NfKind::CoreDescribed) static_cast<CNfCoreDescriptorCallbackList*>(data)->AddCallback(this);
    if (parameter == shownLevel_ && kind == NfKind::ClientChanged) {
        SetLevel(shownLevel_->GetValue());
        DebugPrintf("user changed pxAdjustmentLevel\n");
    }
}

void CGlisseoNfAdjLevels::OnCoreDescriptorEvent(CNfParameterCallback*, CNfCoreDescriptor*, int kind) {
    if (kind == PresetApplied) Restore();
}
