#pragma once

#include <initializer_list>
#include <string>

#include "nfcommonlib/text/StringAbbr.h"

class CNfAudioChannel;
class CNfAudioSet;
class CNfObjectMgr;
class CNfParameter;

namespace nfgui {

// Finds the help texts of things in a tree, and adds the GUI's own to them. Where one is missing, the text says which,
// for their authors.
class CHelpTexts {
public:
    explicit CHelpTexts(CNfObjectMgr& tree);

    std::string GetHelpText(const std::string& id) const;
    std::string GetFirstHelpText(std::initializer_list<std::string> ids) const;
    std::string GetPatchPointCategoryHelpText(const std::string& name) const;
    std::string GetAudioListHelpText(const std::string& name) const;
    std::string GetHelpTextForAudioSet(const CNfAudioSet* set) const;
    std::string GetHelpTextForAudioSetChannel(const CNfAudioSet& set, const CNfAudioChannel& channel) const;
    std::string GetHelpTextForParameter(const CNfParameter& parameter) const;

    CStringAbbr GetParameterLocation(const CNfParameter& parameter) const;
    CStringAbbr GetParameterTitle(const CNfParameter& parameter) const;  // with its location

    void SetLocalTree(CNfObjectMgr* tree) { localTree_ = tree; }  // whose parameters are shown too; may be null

private:
    std::string FindOr(const std::string& id, const std::string& otherwise) const;

    CNfObjectMgr& tree_;
    CNfObjectMgr* localTree_ = nullptr;
};

CStringAbbr JoinTitles(std::initializer_list<CStringAbbr> titles);  // with " - ", and without the empty ones

}  // namespace nfgui
