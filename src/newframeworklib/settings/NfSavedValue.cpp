#include "newframeworklib/settings/NfSavedValue.h"

#include "newframeworklib/NfLog.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "platform/system/Secrets.h"

namespace {

// Tells a protected password from an older clear one.
constexpr std::string_view kProtectedMark = "{p1}";

void SavePassword(CVirtualPreset_item* item, const CNfParameter& parameter) {
    const std::string password = parameter.GetValueText();
    const std::string saved = CVirtualPreset_item::GetValueText(item);
    const std::optional<std::string> known = NfIsProtectedPassword(saved) ? NfReadSavedPassword(saved) : std::nullopt;
    // Each protection reads differently, so an unchanged password keeps its text; and what cannot be read here stays
    // for the installation that can.
    if (known == password || (password.empty() && NfIsProtectedPassword(saved) && !known)) return;
    if (const std::optional<std::string> text = NfProtectPassword(password)) {
        CVirtualPreset_item::SetValue(item, *text);
    } else {
        NfLog(kLogError, "The password \"%s\" is not saved, since the key %s cannot be read", parameter.key.c_str(),
              platform::InstallationKeyPath().c_str());
    }
}

}  // namespace

bool NfIsProtectedPassword(const std::string& saved) {
    return saved.starts_with(kProtectedMark);
}

std::optional<std::string> NfProtectPassword(const std::string& password) {
    if (password.empty()) return password;
    const std::optional<std::string> text = platform::ProtectText(password);
    return text ? std::optional(std::string(kProtectedMark) + *text) : std::nullopt;
}

std::optional<std::string> NfReadSavedPassword(const std::string& saved) {
    if (!NfIsProtectedPassword(saved)) return saved;
    return platform::UnprotectText(std::string_view(saved).substr(kProtectedMark.size()));
}

void NfSaveValue(CVirtualPreset_item* item, const CNfParameter& parameter) {
    if (parameter.editStyle == kNfEditPassword) {
        SavePassword(item, parameter);
    } else {
        CVirtualPreset_item::SetValue(item, parameter.GetValueText());
    }
}

std::optional<std::string> NfLoadValue(const CVirtualPreset_item* item, const CNfParameter& parameter) {
    if (!item) return std::nullopt;
    const std::string saved = CVirtualPreset_item::GetValueText(item);
    if (parameter.editStyle != kNfEditPassword) return saved;
    if (std::optional<std::string> password = NfReadSavedPassword(saved)) return password;
    NfLog(kLogAlert, "The stored password \"%s\" cannot be read with the key %s and counts as empty",
          parameter.key.c_str(), platform::InstallationKeyPath().c_str());
    return "";
}

void ExchangeParameterWithPresetSection(bool save, CVirtualPreset_SectionContainer& section, CNfParameter& parameter) {
    if (save) {
        NfSaveValue(section.FindOrAddItem(parameter.key.c_str()), parameter);
    } else if (const auto text = NfLoadValue(section.FindItem(parameter.key.c_str()), parameter)) {
        parameter.SetValueText(nullptr, *text);
    }
}
