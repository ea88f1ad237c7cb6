#pragma once

#include <optional>
#include <string>

class CNfParameter;
class CVirtualPreset_SectionContainer;

// The settings of a tree in its files: one section for each core, one item for each parameter that is kept.
class CNfTreeSettings {
public:
    // Values go to the root, except those that the second section holds already. Both may be null.
    CNfTreeSettings(CVirtualPreset_SectionContainer* root, CVirtualPreset_SectionContainer* second)
        : root_(root), second_(second) {}

    static bool IsSaved(const CNfParameter& parameter);
    static bool IsLoaded(const CNfParameter& parameter);

    std::optional<std::string> Load(const std::string& section, const CNfParameter& parameter) const;
    // The hidden text, if any, is kept in place of the value: that one is there for a moment only.
    void Save(const std::string& section, const CNfParameter& parameter, const std::string& hiddenText) const;

private:
    CVirtualPreset_SectionContainer* const root_;
    CVirtualPreset_SectionContainer* const second_;
};
