#pragma once

#include "corvexlib/processor/basic/ParameterSnapshot.h"

// What the Basic mapping works with: the core's parameters as they are, the same in the base preset, and the Basic
// controls with the positions that they started from. A parameter that the product lacks reads 0 and takes no value.
class CGlisseoNfAdjCmn {
public:
    static constexpr int kNoIndex = -1;

    // Values are set in the sender's name.
    CGlisseoNfAdjCmn(const CNfParameterList& live, const CParameterSnapshot& base, CNfParameterCallback& sender)
        : live_(live), base_(base), sender_(sender) {}

    void AddControl(CNfParameter& control) { controls_.Add(&control); }
    void Bind(CNfParameter& storedStart);  // when all controls are there

    CNfParameter* FindLive(const char* key, int index = kNoIndex) const;
    int Live(const char* key, int index = kNoIndex) const;
    int Base(const char* key, int index = kNoIndex) const;
    void SetLive(const char* key, int index, int value) const;
    void SetFromBase(const char* key, int index, int delta) const { SetLive(key, index, Base(key, index) + delta); }

    int ControlValue(const char* key) const { return controls_.GetInt(key); }
    int ControlDelta(const char* key) const { return ControlValue(key) - start_.GetValues().GetInt(key); }
    void SetControl(const char* key, int value) const;

    // The controls' positions become their start, which goes into the preset.
    void StoreStart();
    [[nodiscard]] bool LoadStart() { return start_.Decode(storedStart_->GetValueText()); }

private:
    const CNfParameterList& live_;
    const CParameterSnapshot& base_;
    CNfParameterCallback& sender_;
    CNfParameterList controls_;
    CParameterSnapshot start_;  // of the controls
    CNfParameter* storedStart_ = nullptr;
};
