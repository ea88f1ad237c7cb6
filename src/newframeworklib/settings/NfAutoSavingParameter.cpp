#include "newframeworklib/settings/NfAutoSavingParameter.h"

#include "newframeworklib/settings/VirtualPreset.h"

void CNfAutoSavingParameter::BindToItem(CVirtualPreset_item* item) {
    item_ = nullptr;
    SetValueText(nullptr, CVirtualPreset_item::GetValueText(item));
    item_ = item;
}

void CNfAutoSavingParameter::OnValueChanged() {
    if (item_) CVirtualPreset_item::SetValue(item_, GetValueText());
}
