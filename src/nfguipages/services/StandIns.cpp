#include "nfguipages/services/StandIns.h"

#include "newframeworklib/tree/NfParameterTable.h"

namespace nfgui {
namespace {

constexpr NfFlag kLayoutFlags[] = {NfFlag::BreakBefore, NfFlag::BreakAfter, NfFlag::GroupBreak, NfFlag::SubCategoryEnd,
                                   NfFlag::ShowSectionTitle};

std::unique_ptr<CNfParameter> MakeStandIn(const CNfParameter& placeholder, const std::string& key,
                                          const CStringAbbr& title, int controlType,
                                          const CNfParameterAutoGrayList& moreGray) {
    auto standIn = CNfParameter::Create(nullptr);
    standIn->key = key;
    standIn->title = title;
    standIn->controlType = controlType;
    standIn->dataType = nfnodata;
    standIn->groupTitle = placeholder.groupTitle;
    standIn->sectionTitle = placeholder.sectionTitle;
    standIn->helpId = placeholder.helpId.empty() ? placeholder.key : placeholder.helpId;
    for (const NfFlag flag : kLayoutFlags) standIn->Set(flag, placeholder.Has(flag));
    standIn->grayList.AppendConditionsFrom(moreGray);
    standIn->grayList.AppendConditionsFrom(placeholder.grayList);
    standIn->Finalize();
    return standIn;
}

}  // namespace

std::unique_ptr<CNfParameter> MakeStandInButton(const CNfParameter& placeholder, const std::string& key,
                                                const CStringAbbr& title, const CNfParameterAutoGrayList& moreGray) {
    return MakeStandIn(placeholder, key, title, nfcommand, moreGray);
}

std::unique_ptr<CNfParameter> MakeStandInLabel(const CNfParameter& placeholder, const std::string& key,
                                               const CStringAbbr& title) {
    return MakeStandIn(placeholder, key, title, nftext, {});
}

std::unique_ptr<CNfParameter> MakeBusyState(const char* key, const char* text) {
    const NfChoiceRow choices[] = {{"", 0}, {text, 1}};
    auto state = NfMakeParameter({.key = key, .control = nfmultistring, .choices = choices, .clear = NfFlag::Visible});
    state->Finalize();
    return state;
}

}  // namespace nfgui
