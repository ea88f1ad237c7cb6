#include "corvexlib/processor/basic/GlisseoNfAdjCmn.h"

#include <string>

namespace {

std::string KeyOf(const char* key, int index) {
    return index == CGlisseoNfAdjCmn::kNoIndex ? key : key + ("[" + std::to_string(index) + "]");
}

}  // namespace

void CGlisseoNfAdjCmn::Bind(CNfParameter& storedStart) {
    storedStart_ = &storedStart;
    start_.Init(controls_);
}

CNfParameter* CGlisseoNfAdjCmn::FindLive(const char* key, int index) const {
    return live_.FindByName(KeyOf(key, index).c_str());
}

int CGlisseoNfAdjCmn::Live(const char* key, int index) const {
    return live_.GetInt(KeyOf(key, index).c_str());
}

int CGlisseoNfAdjCmn::Base(const char* key, int index) const {
    return base_.GetValues().GetInt(KeyOf(key, index).c_str());
}

void CGlisseoNfAdjCmn::SetLive(const char* key, int index, int value) const {
    if (CNfParameter* const parameter = FindLive(key, index)) parameter->SetValue(&sender_, value);
}

void CGlisseoNfAdjCmn::SetControl(const char* key, int value) const {
    if (CNfParameter* const control = controls_.FindByName(key)) control->SetValue(&sender_, value);
}

void CGlisseoNfAdjCmn::StoreStart() {
    start_.Take();
    storedStart_->SetValueText(&sender_, start_.Encode());
}
