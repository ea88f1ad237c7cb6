#pragma once

#include <string>
#include <vector>

class CNfParameter;
class CVirtualPreset_file;
class CVirtualPreset_SectionContainer;

// The settings of a tree in its files: one section for each core, one item for each parameter that is kept.
class CNfTreeSettings {
public:
    // Root: where everything goes. Second: has precedence for what it holds already. Both may be null.
    CNfTreeSettings(CVirtualPreset_SectionContainer* root, CVirtualPreset_SectionContainer* second)
        : root_(root), second_(second) {}

    static bool IsSaved(const CNfParameter& parameter);
    static bool IsLoaded(const CNfParameter& parameter);
    static std::string SectionName(const std::string& instanceName, const std::string& coreName);

    // The stored text; false when there is none.
    bool Load(const std::string& section, const CNfParameter& parameter, std::string& text) const;
    void Save(const std::string& section, const CNfParameter& parameter) const;

private:
    CVirtualPreset_SectionContainer* const root_;
    CVirtualPreset_SectionContainer* const second_;
};
