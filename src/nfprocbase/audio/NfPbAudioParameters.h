#pragma once

#include <memory>
#include <string>
#include <vector>

#include "newframeworklib/groups/NfParameterList.h"
#include "newframeworklib/params/NfParameter.h"

class CNfBuilder;
class CVirtualPreset_SectionContainer;
class CVirtualPreset_section;

// The parameters of one sound device. Those that are kept stand in a section of their own in a settings file: an
// operator's choice is written there at once, and whoever owns the file saves it.
class CNfPbAudioParameters {
public:
    // The prefix begins all keys and names the section.
    CNfPbAudioParameters(CNfParameterCallback& owner, const CStringAbbr& title, std::string keyPrefix);

    void OpenSettings(CVirtualPreset_SectionContainer& settings);  // before the first parameter

    // Declaring, in the order in which they are shown. Parameters belong to the section that was opened last.
    void OpenSection(const CStringAbbr& title) { sectionTitle_ = title; }
    CNfParameter& Add(const std::string& keySuffix);
    void Keep(CNfParameter& parameter);  // once it is complete; it takes the value that is stored

    void Store(const CNfParameter& parameter);  // nothing for one that is not kept
    bool IsStored(const CNfParameter& parameter) const;

    const CNfParameterList& GetList() const { return list_; }
    void AddTo(CNfBuilder& builder);

private:
    CNfParameterCallback& owner_;
    const CStringAbbr title_;
    const std::string keyPrefix_;
    CVirtualPreset_section* settings_ = nullptr;
    CStringAbbr sectionTitle_;
    std::vector<std::unique_ptr<CNfParameter>> owned_;
    CNfParameterList list_, kept_;
};
