#include "newframeworklib/tree/NfTreeSettings.h"

#include <optional>

#include "newframeworklib/NfLog.h"
#include "newframeworklib/groups/NfProxyParameter.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "platform/Secrets.h"

namespace {

// Before the platform's own text, so that an older clear password is told from a protected one.
constexpr std::string_view kProtectedMark = "{p1}";

bool IsKept(const CNfParameter& parameter, NfFlag without) {
    if (parameter.dataType == nfnodata || parameter.controlType == nfcommand || parameter.controlType == nfcoupler) {
        return false;
    }
    if (parameter.GetLinkMaster() || dynamic_cast<const CNfProxyParameter*>(&parameter)) return false;
    return !parameter.Has(without) || parameter.Has(NfFlag::KeepWithSettings);
}

CVirtualPreset_item* Find(CVirtualPreset_SectionContainer* file, const std::string& section, const std::string& key) {
    CVirtualPreset_section* const found = file ? file->FindSection(section.c_str()) : nullptr;
    return found ? found->FindItem(key.c_str()) : nullptr;
}

std::string ReadPassword(const std::string& stored, const CNfParameter& parameter) {
    if (!stored.starts_with(kProtectedMark)) return stored;
    if (const auto secret = platform::UnprotectText(stored.substr(kProtectedMark.size()))) return *secret;
    NfLog(kLogAlert, "The stored password \"%s\" is not from this installation and counts as empty",
          parameter.key.c_str());
    return {};
}

void SavePassword(CVirtualPreset_item* item, const CNfParameter& parameter) {
    const std::string password = parameter.GetValueText();
    const std::string stored = CVirtualPreset_item::GetValueText(item);
    if (password.empty()) {
        // What cannot be read here stays for the installation that can.
        if (!stored.starts_with(kProtectedMark) || platform::UnprotectText(stored.substr(kProtectedMark.size()))) {
            CVirtualPreset_item::SetValue(item, "");
        }
        return;
    }
    // Each protection reads differently; an unchanged password keeps its text, so that the file stays as it is.
    if (stored.starts_with(kProtectedMark) &&
        platform::UnprotectText(stored.substr(kProtectedMark.size())) == std::optional(password)) {
        return;
    }
    if (const auto text = platform::ProtectText(password)) {
        CVirtualPreset_item::SetValue(item, std::string(kProtectedMark) + *text);
    } else {
        NfLog(kLogError, "The password \"%s\" cannot be protected and is not saved", parameter.key.c_str());
    }
}

}  // namespace

bool CNfTreeSettings::IsSaved(const CNfParameter& parameter) {
    return IsKept(parameter, NfFlag::NoSave);
}
bool CNfTreeSettings::IsLoaded(const CNfParameter& parameter) {
    return IsKept(parameter, NfFlag::NoLoad);
}

std::string CNfTreeSettings::SectionName(const std::string& instanceName, const std::string& coreName) {
    return instanceName + ": " + coreName;
}

bool CNfTreeSettings::Load(const std::string& section, const CNfParameter& parameter, std::string& text) const {
    const CVirtualPreset_item* item = Find(second_, section, parameter.key);
    if (!item) item = Find(root_, section, parameter.key);
    if (!item) return false;
    text = CVirtualPreset_item::GetValueText(item);
    if (parameter.editStyle == kNfEditPassword) text = ReadPassword(text, parameter);
    return true;
}

void CNfTreeSettings::Save(const std::string& section, const CNfParameter& parameter) const {
    CVirtualPreset_item* item = Find(second_, section, parameter.key);
    if (!item && root_) item = root_->FindOrAddSection(section.c_str())->FindOrAddItem(parameter.key.c_str());
    if (parameter.editStyle == kNfEditPassword) {
        SavePassword(item, parameter);
    } else {
        CVirtualPreset_item::SetValue(item, parameter.GetValueText());
    }
}
