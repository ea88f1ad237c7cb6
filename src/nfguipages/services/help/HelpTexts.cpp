#include "nfguipages/services/help/HelpTexts.h"

#include <span>

#include "newframeworklib/audio/NfAudioChannel.h"
#include "newframeworklib/audio/NfAudioMetadata.h"
#include "newframeworklib/audio/NfAudioSet.h"
#include "newframeworklib/holdings/NfOnlineHelp.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/base/NfObjectMgr.h"
#include "newframeworklib/tree/base/NfProductInfo.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/EmbeddedFile.h"

namespace nfgui {

std::span<const platform::EmbeddedFile> GetGuiHelpFiles();  // data/help/gui

namespace {

std::string DescribeSurroundPhase(const CNfAudioSet& set) {
    const bool isSurround = set.type == eNfAudioSet_Quad || set.type == eNfAudioSet_5_1 || set.type == eNfAudioSet_7_1;
    int isShifted = 0;
    if (!isSurround || !set.LookupStreamMapping(kNfAudioSurroundPhase, &isShifted)) return "N/A";
    return isShifted ? "90" : "0";
}

std::string DescribePreEmphasis(const CNfAudioSet& set) {
    constexpr int kNrsc = -1;
    const int type = set.type;
    if (type != eNfAudioSet_MPX && type != eNfAudioSet_PreEmph && type != eNfAudioSet_NRSC && type != eNfAudioSet_RF) {
        return "N/A";
    }
    int us = 0;
    if (!set.LookupStreamMapping(kNfAudioPreEmphasis, &us)) return "INV";
    if (us > 0) return FormatString("%i us", us);
    return us == 0 ? "None" : us == kNrsc ? "NRSC" : "N/A";
}

std::string FillAudioSetPlaceholders(const CNfAudioSet& set, std::string text) {
    SearchReplace(text, "%pre_emph%", DescribePreEmphasis(set));
    SearchReplace(text, "%sur_p90%", DescribeSurroundPhase(set));
    return text;
}

}  // namespace

CStringAbbr JoinTitles(std::initializer_list<CStringAbbr> titles) {
    CStringAbbr joined;
    for (const CStringAbbr& title : titles) {
        if (!title.IsEmpty()) joined.StringAbbrCat_IfNotEmpty(title.SingleLineOnly(), " - ");
    }
    return joined;
}

CHelpTexts::CHelpTexts(CNfObjectMgr& tree) : tree_(tree) {
    tree.GetOnlineHelpMgr().LoadFiles(GetGuiHelpFiles());
}

std::string CHelpTexts::FindOr(const std::string& id, const std::string& otherwise) const {
    const CNfOnlineHelpEntry* const entry = tree_.GetOnlineHelpMgr().Find(id);
    if (!entry) return otherwise;
    std::string text = entry->text;
    SearchReplace(text, "%product_name%", tree_.GetProductInfo().modelTitle.GetLongestText());
    return text;
}

std::string CHelpTexts::GetHelpText(const std::string& id) const {
    return FindOr(id, "No text defined for Help ID \"" + id + "\"");
}

std::string CHelpTexts::GetFirstHelpText(std::initializer_list<std::string> ids) const {
    std::string missing = "No help available for this item.\r\n\r\n\r\nHelp IDs:";
    for (const std::string& id : ids) {
        if (std::string text = FindOr(id, ""); !text.empty()) return text;
        missing += "\r\n" + id;
    }
    return missing;
}

std::string CHelpTexts::GetPatchPointCategoryHelpText(const std::string& name) const {
    const std::string id = "ppcathelp_" + name;
    return FindOr(id, "Patch Point Category help ID " + id + " not found");
}

std::string CHelpTexts::GetAudioListHelpText(const std::string& name) const {
    const std::string id = "audiolist_" + name;
    return FindOr(id, "Audio List help ID " + id + " not found");
}

std::string CHelpTexts::GetHelpTextForAudioSet(const CNfAudioSet* set) const {
    if (!set) return "GetHelpTextForAudioSet NULL pointer error";
    if (!set->helpId.empty()) {
        return FillAudioSetPlaceholders(*set, FindOr(set->helpId, "Patch Point help ID " + set->helpId + " not found"));
    }
    const CStringAbbr title = set->GetTitle().first;
    const std::string name = title.GetIdentifier();
    CNfOnlineHelpMgr& store = tree_.GetOnlineHelpMgr();
    store.AppendRecordLine("No help ID for patch point " + name + " (" + title.GetLongestText() + ")");
    store.AppendRecordLine("%assign_id=\"ppid_" + name + "\",\"pphelp_id_goes_here\"");
    return "Patch Point " + name + " has no help ID";
}

std::string CHelpTexts::GetHelpTextForAudioSetChannel(const CNfAudioSet& set, const CNfAudioChannel& channel) const {
    std::string id = "ppch_" + MakeSafeFileNameLower(AudioSetKindName(set.type)) + "_" +
                     MakeSafeFileNameLower(channel.GetTitle().GetIdentifier());
    SearchReplace(id, "enfaudioset", "nfaudioset");
    const std::string text = FindOr(id, "Patch Point Type help ID " + id + " not found\r\n");
    return FillAudioSetPlaceholders(set, text + "\r\n" + GetHelpTextForAudioSet(&set));
}

std::string CHelpTexts::GetHelpTextForParameter(const CNfParameter& parameter) const {
    const std::string& id = parameter.helpId.empty() ? parameter.GetTopMaster()->helpId : parameter.helpId;
    if (!id.empty()) return GetHelpText(id);
    CNfOnlineHelpMgr& store = tree_.GetOnlineHelpMgr();
    if (store.Find(parameter.key)) return GetHelpText(parameter.key);  // the GUI's own, and settings of displays
    store.AppendRecordLine(";" + GetParameterTitle(parameter).GetLongestText());
    store.AppendRecordLine("%assign_id=\"" + parameter.GetPath() + "\",\"id_goes_here\"");
    return parameter.key + " has no Help ID";
}

// What the GUI declares itself stands in no core of the tree.
CStringAbbr CHelpTexts::GetParameterLocation(const CNfParameter& parameter) const {
    CNfObjectMgr& tree = localTree_ && localTree_->GetParameter(parameter.index) == &parameter ? *localTree_ : tree_;
    const bool hasCore = tree.GetCoreParameterList(parameter.instance, parameter.core) != nullptr;
    return JoinTitles(
        {hasCore ? tree.GetParameterFullTitle(&parameter, false) : CStringAbbr(), parameter.groupTitle.first});
}

CStringAbbr CHelpTexts::GetParameterTitle(const CNfParameter& parameter) const {
    CStringAbbr own;
    parameter.GetTitleWithoutValue(own);
    return JoinTitles({GetParameterLocation(parameter), own});
}

}  // namespace nfgui
