#pragma once

#include "newframeworklib/params/NfParameter.h"

class CVirtualPreset_item;

// A parameter outside any tree that writes each change into an item of a settings file. For one thread.
class CNfAutoSavingParameter : public CNfParameter {
public:
    using CNfParameter::CNfParameter;

    // Takes the item's value, which is not written back. The item outlives the parameter's use.
    void BindToItem(CVirtualPreset_item* item);

    void OnValueChanged() override;

private:
    CVirtualPreset_item* item_ = nullptr;
};
