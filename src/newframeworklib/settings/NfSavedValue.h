#pragma once

#include <optional>
#include <string>

class CNfParameter;
class CVirtualPreset_item;
class CVirtualPreset_SectionContainer;

// The value of a parameter as files hold it: its value text, and a password so that it is worth nothing elsewhere.
void NfSaveValue(CVirtualPreset_item* item, const CNfParameter& parameter);
std::optional<std::string> NfLoadValue(const CVirtualPreset_item* item,
                                       const CNfParameter& parameter);  // none: no item

// Passwords in their saved form, for those who work on the files themselves.
bool NfIsProtectedPassword(const std::string& saved);
std::optional<std::string> NfProtectPassword(const std::string& password);  // an empty one stays empty
std::optional<std::string> NfReadSavedPassword(const std::string& saved);   // none: of another installation

// Saves one parameter under its key, or loads it from there; without an item it keeps its value.
void ExchangeParameterWithPresetSection(bool save, CVirtualPreset_SectionContainer& section, CNfParameter& parameter);
