#pragma once

#include <functional>
#include <vector>

#include "corvexlib/processor/basic/BasicMapping.h"
#include "corvexlib/processor/parameters/CoreDeclarer.h"

// The pages of the Basic level: some twenty controls, each of which moves several of the core's parameters.
class CGlisseoNfBasic : private CNfParameterCallback {
public:
    // `beforeMove` is called when an operator is about to move a control.
    CGlisseoNfBasic(const GlisseoNfInit& init, const CNfParameterList& live, const CParameterSnapshot& base,
                    std::function<void()> beforeMove);

    void Declare(const CCoreDeclarer::CallHook& hook);

    // Makes the controls say what the core's parameters say, and takes that as their start.
    void Derive();
    // For settings that were last adjusted with these controls: they bring their start along.
    [[nodiscard]] bool LoadStart() { return values_.LoadStart(); }
    // Only for the eye: Derive must follow before a control is moved.
    void Follow() const { mapping_.Derive(); }

    bool Shows(const CNfParameter& parameter) const;  // of the core: it is on these pages as it is

private:
    void DeclareControls(std::span<const NfRow> rows);
    void DeclareMirror(const char* key, const char* shortId, const char* titles = nullptr, CNfFlagSet flags = {});
    void DeclareEnhance(const CCoreDeclarer::CallHook& hook);
    void DeclareFinal(const CCoreDeclarer::CallHook& hook);

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CGlisseoNfBasic"; }

    const GlisseoNfInit& init_;
    const std::function<void()> beforeMove_;
    CGlisseoNfAdjCmn values_;
    const CBasicMapping mapping_;
    std::vector<const CNfParameter*> mirrored_;
};
