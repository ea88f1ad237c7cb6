#include "nfprocbase/audio/NfPbAudioParameters.h"

#include <utility>

#include "newframeworklib/settings/NfSavedValue.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfBuilder.h"

CNfPbAudioParameters::CNfPbAudioParameters(CNfParameterCallback& owner, const CStringAbbr& title, std::string keyPrefix)
    : owner_(owner), title_(title), keyPrefix_(std::move(keyPrefix)) {}

void CNfPbAudioParameters::OpenSettings(CVirtualPreset_SectionContainer& settings) {
    settings_ = settings.FindOrAddSection(keyPrefix_.c_str());
}

CNfParameter& CNfPbAudioParameters::Add(const std::string& keySuffix) {
    CNfParameter& parameter = *owned_.emplace_back(CNfParameter::Create(&owner_));
    parameter.key = keyPrefix_ + "_" + keySuffix;
    parameter.sectionTitle = sectionTitle_;
    parameter.Set(NfFlag::NoSave | NfFlag::NoLoad | NfFlag::xPreset);  // the tree has no part in storing it
    list_.Add(&parameter);
    return parameter;
}

void CNfPbAudioParameters::Keep(CNfParameter& parameter) {
    parameter.Finalize();  // what it has now is its default
    kept_.Add(&parameter);
    if (const auto text = NfLoadValue(settings_->FindItem(parameter.key.c_str()), parameter)) {
        parameter.SetFromFile(&owner_, text);
    }
}

void CNfPbAudioParameters::Store(const CNfParameter& parameter) {
    if (kept_.FindByName(parameter.key.c_str()) != &parameter) return;
    NfSaveValue(settings_->FindOrAddItem(parameter.key.c_str()), parameter);
}

bool CNfPbAudioParameters::IsStored(const CNfParameter& parameter) const {
    return settings_->FindItem(parameter.key.c_str()) != nullptr;
}

void CNfPbAudioParameters::AddTo(CNfBuilder& builder) {
    builder.SetGroupTitle(title_, keyPrefix_.c_str());
    for (CNfParameter* const parameter : list_) {
        const CNfTitle section = parameter->sectionTitle;
        if (!(section == builder.sectionTitle)) {
            builder.SetSectionTitle(section);
            builder.MarkNextParameter();
        }
        builder.AddParameter(*parameter);
    }
    builder.ClearSectionTitle();
}
