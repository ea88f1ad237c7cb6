#pragma once

#include "corvexlib/processor/basic/GlisseoNfBasic.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"

// A preset is edited at one of three levels. At Basic the core's parameters are worked out from a base preset and the
// way that the Basic controls have been moved, so moving a control back restores the sound exactly. This keeps that
// base: it is taken at the first Basic adjustment, travels in the preset, and is dropped by one at another level.
class CGlisseoNfAdjLevels : private CNfParameterCallback, private CNfCoreDescriptorCallback {
public:
    enum Level : int { kBasic, kIntermediate, kExpert };

    // The core's adjustable parameters are all there. Declares the Basic pages.
    CGlisseoNfAdjLevels(const GlisseoNfInit& init, const CNfParameterList& live, const CCoreDeclarer::CallHook& hook);

    void OnAdjusted(const CNfParameter& parameter);  // one of the core's, by an operator

private:
    void SetLevel(int level);
    void TakeBase();  // the core's parameters as they are
    void Restore();

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CGlisseoNfAdjLevels"; }
    void OnCoreDescriptorEvent(CNfParameterCallback* source, CNfCoreDescriptor* descriptor, int kind) override;

    CParameterSnapshot base_;
    CGlisseoNfBasic basic_;
    // Of the tree.
    CNfParameter *storedBase_ = nullptr, *shownLevel_ = nullptr, *lastAdjustedLevel_ = nullptr;
};
