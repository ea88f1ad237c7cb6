#include "nftcpweb/pages/ObjectListPages.h"

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/audio/NfAudioSet.h"
#include "newframeworklib/tree/NfMenuTree.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/vis/NfVis.h"
#include "newframeworklib/vis/NfVisList.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nftcpweb/Html.h"
#include "nftcpweb/NfHttp.h"
#include "nftcpweb/pages/PageParts.h"

namespace {

using std::to_string;

constexpr int kTitleWidth = 20, kPreEmphasisId = 1;
constexpr std::pair<uint32_t, const char*> kSetFlags[] = {
    {kNfAudio24Bit, "24bit "},     {kNfAudioDefaultSource, "Def "}, {kNfAudioRoutable, "Listen "},
    {kNfAudioNoSpectrum, "!FFT "}, {kNfAudioNoScope, "!Scope "},    {kNfAudioNoRta, "!RTA "},
    {kNfAudioFixedLevel, "AIU "},  {kNfAudioTimeCode, "LTC "},
};

std::string ListFlags(const CNfAudioSet& set) {
    std::string words;
    for (const auto& [flag, word] : kSetFlags) words += (set.flags & flag) != 0 ? word : "";
    if (int microseconds = 0; set.LookupStreamMapping(kPreEmphasisId, &microseconds)) {
        words += "pe" + to_string(microseconds);
    }
    return words;
}

std::string BuildSetRow(const CNfAudioSet& set) {
    const CStringAbbr title = set.GetTitle().first;
    return TextRow({to_string(set.number), to_string(set.listNumber),
                    set.linkedTo ? to_string(set.linkedTo->number) : "", set.groupTitle.GetByLength(kTitleWidth),
                    to_string(set.groupTitle.Value1), title.GetByLength(kTitleWidth), to_string(set.GetSampleRate()),
                    to_string(set.GetLastBlock()), to_string(set.GetDelay()), AudioSetKindName(set.type),
                    ListFlags(set), to_string(set.setValue), title.Identifier});
}

}  // namespace

bool CObjectListPages::NfHttp_HandleRequest(CNfHttpRequest& request) {
    const std::string path = ToLowerString(request.path);
    if (path == "/listvis") {
        BuildVisList(request);
    } else if (path == "/listaudiosets") {
        BuildPatchPointList(request);
    } else if (path == "/menutree") {
        request.body = HtmlLinkTo("/menutree.csv", "menutree.csv");
    } else if (path == "/menutree.csv") {
        request.contentType = "text/csv";
        request.body = BuildMenuTreeCsv(tree_, request.front->GetLogins(*request.connection) == WebLogins::Shown);
    } else {
        return false;
    }
    return true;
}

void CObjectListPages::BuildVisList(CNfHttpRequest& request) const {
    std::string& page = request.body;
    request.front->AppendPageHeader(page, "Vis List");
    for (int n = 0; const CNfVisList* const list = tree_.GetVisList(n); ++n) {
        page += "Vis list " + to_string(n) + ": " + HtmlText(list->GetTitle().GetLongestText()) + "<br>\n";
        request.front->AppendTableStart(page);
        page += TextRow({"L-Idx", "M-Idx", "Category", "Title"});
        for (int i = 0; const CNfVis* const vis = list->GetVis(i); ++i) {
            page += TextRow({to_string(i), to_string(vis->index), vis->categoryTitle.GetLongestText(),
                             vis->title.GetLongestText()});
        }
        page += "</table><br>";
    }
    request.front->AppendPageFooter(page);
}

void CObjectListPages::BuildPatchPointList(CNfHttpRequest& request) const {
    std::string& page = request.body;
    request.front->AppendPageHeader(page, "Patch Point List");
    const CNfAudioSet* previous = nullptr;
    for (int i = 0; const CNfAudioSet* const set = tree_.GetMasterAudioList()->GetAudioSet(i); ++i) {
        if (!previous || previous->listNumber != set->listNumber) {
            if (previous) page += "</table><br><br><br>";
            request.front->AppendTableStart(page);
            page += TextRow({"M-Idx", "AL-Idx", "Link", "Category", "Cat-idx", "Title", "SR", "NS", "Dly", "Type",
                             "Flags", "Importance", "OwnerName"});
        }
        page += BuildSetRow(*set);
        previous = set;
    }
    if (previous) page += "</table>";
    request.front->AppendPageFooter(page);
}
