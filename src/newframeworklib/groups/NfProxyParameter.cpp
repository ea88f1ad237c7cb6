#include "newframeworklib/groups/NfProxyParameter.h"

CNfProxyParameter::CNfProxyParameter(CNfParameterCallback* owner, CNfParameter* source, uint32_t mask)
    : CNfParameter(owner), source_(source) {
    key = source->key + "_proxy";
    CopyShape();
    flags |= mask;
    Set(NfFlag::NoSave | NfFlag::NoLoad | NfFlag::xPreset);
    CopyValueFrom(*source);
    source->AddCallback(this);
    AddCallback(this);  // it hears its own changes first, except those that it makes itself
}

CNfProxyParameter::~CNfProxyParameter() {
    source_->RemoveCallback(this);
    RemoveCallback(this);
}

void CNfProxyParameter::CopyShape() {
    const CNfParameter& from = *source_->GetTopMaster();
    controlType = from.controlType;
    dataType = from.dataType;
    minValue = from.minValue;
    maxValue = from.maxValue;
    scale = from.scale;
    offset = from.offset;
    curve = from.curve;
    curveArg = from.curveArg;
    maxTextLength = from.maxTextLength;
    Set(NfFlag::StoreByIdentifier, from.Has(NfFlag::StoreByIdentifier));
    SetMultistringList(from.GetMultistringList());
}

void CNfProxyParameter::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    const int setFlags = kind == NfKind::ClientChanged ? NF_CLIENT : 0;
    const bool isValue = kind == NfKind::Changed || kind == NfKind::ClientChanged;
    if (parameter == this) {
        if (isValue) source_->SetValueText(this, GetValueText(), setFlags);
        return;
    }
    if (parameter != source_) return;
    if (isValue || kind == NfKind::Loaded) {  // settings are loaded without a notice of each change
        SetValueText(this, source_->GetValueText(), setFlags);
    } else if (kind == NfKind::ListChanged) {
        CopyShape();
        RefreshAfterListChange(this);
    } else if (kind == NfKind::ColourChanged) {
        SetColour(this, source_->GetColour());
    } else if (kind == NfKind::ProtectedChanged) {
        SetProtected(source_->IsProtected());  // it shows the same value
    }
}

void NfNarrowToSource(CNfParameter& parameter) {
    const auto next = [](CNfParameter& twin) {
        const auto* const proxy = dynamic_cast<const CNfProxyParameter*>(&twin);
        return proxy ? proxy->GetSource() : twin.GetLinkMaster();
    };
    for (CNfParameter* source = next(parameter); source; source = next(*source)) {
        parameter.userMask &= source->userMask;
        parameter.accessBits |= source->accessBits;
    }
}
