#include "newframeworklib/tree/base/NfHoldings.h"

#include <algorithm>

#include "newframeworklib/NfLog.h"
#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/holdings/NfBitmap.h"
#include "newframeworklib/holdings/NfFileTransfer.h"
#include "newframeworklib/holdings/NfOnlineHelp.h"
#include "newframeworklib/holdings/NfSxSrcList.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/vis/NfVisList.h"
#include "newframeworklib/vis/NfVisThread.h"
#include "newframeworklib/vis/data/NfVisData.h"
#include "newframeworklib/vis/graph/NfVisGraphMgr.h"
#include "nfcommonlib/text/KeyValue.h"

struct CNfModelHoldings::Holdings {
    explicit Holdings(CNfModelHoldings* tree) : masterAudioList(tree, -1) {}

    CStringAbbr patchPointTitle;
    CNfAudioList masterAudioList;
    std::vector<std::unique_ptr<CNfAudioList>> audioLists;
    std::vector<std::unique_ptr<CNfVisList>> visLists;  // as many as audio lists
    std::vector<std::unique_ptr<CNfVis>> visObjects;
    CNfVisGraphMgr graphMgr;
    CNfVisThread visThread{visObjects, graphMgr};
    std::vector<std::unique_ptr<CNfVisData>> visData;
    std::vector<std::unique_ptr<CNfSxSrcList>> sourceLists;
    CNfOnlineHelpMgr help;
    CNfFileTransfer fileTransfer;
    std::vector<std::unique_ptr<CNfBitmap>> bitmaps;
    std::vector<CStdStringKeyValue> userInterfaceSettings;
    bool isFinalized = false;
};

CNfModelHoldings::CNfModelHoldings() : holdings_(std::make_unique<Holdings>(this)) {}
CNfModelHoldings::~CNfModelHoldings() = default;

// --- Lists -----------------------------------------------------------------------------------------------------------

CNfAudioList* CNfModelHoldings::GetMasterAudioList() {
    return &holdings_->masterAudioList;
}
int CNfModelHoldings::GetAudioListCount() const {
    return static_cast<int>(holdings_->audioLists.size());
}
CNfAudioList* CNfModelHoldings::GetAudioList(int n) {
    return n >= 0 && n < GetAudioListCount() ? holdings_->audioLists[static_cast<size_t>(n)].get() : nullptr;
}
bool CNfModelHoldings::HasAudioSetOfKind(int kind) {
    return holdings_->masterAudioList.HasKind(kind);
}

void CNfModelHoldings::NeedLists(int number, const CStringAbbr& title) {
    while (GetAudioListCount() <= number) {
        if (holdings_->isFinalized) {
            NfLog(kLogError, "Audio list %i comes too late", number);
            return;
        }
        const int next = GetAudioListCount();
        holdings_->audioLists.push_back(std::make_unique<CNfAudioList>(this, next));
        holdings_->visLists.push_back(std::make_unique<CNfVisList>());
        holdings_->visLists.back()->number = next;
    }
    if (title.IsEmpty()) return;
    SetAudioListTitle(number, title);
    SetVisListTitle(number, title);
}

bool CNfModelHoldings::SetAudioListTitle(int n, const CStringAbbr& title) {
    CNfAudioList* const list = GetAudioList(n);
    if (list) list->SetTitle(title);
    return list != nullptr;
}
bool CNfModelHoldings::SetVisListTitle(int n, const CStringAbbr& title) {
    CNfVisList* const list = GetVisList(n);
    if (list) list->SetTitle(title);
    return list != nullptr;
}

// --- Visualisation ---------------------------------------------------------------------------------------------------

int CNfModelHoldings::GetVisCount() const {
    return static_cast<int>(holdings_->visObjects.size());
}
CNfVis* CNfModelHoldings::GetVis(int i) {
    return i >= 0 && i < GetVisCount() ? holdings_->visObjects[static_cast<size_t>(i)].get() : nullptr;
}
int CNfModelHoldings::GetVisListCount() const {
    return static_cast<int>(holdings_->visLists.size());
}
CNfVisList* CNfModelHoldings::GetVisList(int n) {
    return n >= 0 && n < GetVisListCount() ? holdings_->visLists[static_cast<size_t>(n)].get() : nullptr;
}

CNfVis* CNfModelHoldings::AppendVis(std::unique_ptr<CNfVis> vis) {
    if (holdings_->isFinalized) {
        NfLog(kLogError, "Vis object \"%s\" comes too late", vis->GetIdentifier().c_str());
        return nullptr;
    }
    vis->index = GetVisCount();
    vis->owner = AsServer();
    return holdings_->visObjects.emplace_back(std::move(vis)).get();
}

CNfVis* CNfModelHoldings::AddVis(std::unique_ptr<CNfVis> owned, int list, int instance, int core) {
    CNfVis* const vis = AppendVis(std::move(owned));
    if (!vis) return nullptr;
    const int listNumber = list < 0 ? 0 : list;
    NeedLists(listNumber, {});
    vis->instance = instance;
    vis->core = core;
    GetVisList(listNumber)->AddVis(vis);
    return vis;
}

CNfVisGraphMgr& CNfModelHoldings::GetVisGraphMgr() {
    return holdings_->graphMgr;
}

int CNfModelHoldings::GetVisDataCount() const {
    return static_cast<int>(holdings_->visData.size());
}
CNfVisData* CNfModelHoldings::GetVisData(int i) {
    return i >= 0 && i < GetVisDataCount() ? holdings_->visData[static_cast<size_t>(i)].get() : nullptr;
}
CNfVisData* CNfModelHoldings::FindVisData(const char* name) {
    const auto found = std::ranges::find(holdings_->visData, std::string_view(name), &CNfVisData::GetName);
    return found != holdings_->visData.end() ? found->get() : nullptr;
}

CNfVisData* CNfModelHoldings::AddVisData(const CNfVisDataConfig& config, const char* name) {
    return AddVisData(std::make_unique<CNfVisData>(config, name));
}

CNfVisData* CNfModelHoldings::AddVisData(std::unique_ptr<CNfVisData> stream) {
    if (holdings_->isFinalized) {
        NfLog(kLogError, "Data stream \"%s\" comes too late", stream->GetName().c_str());
        return nullptr;
    }
    auto& streams = holdings_->visData;
    const auto place = std::ranges::upper_bound(streams, stream->GetName(), {}, &CNfVisData::GetName);
    return streams.insert(place, std::move(stream))->get();
}

// --- The rest --------------------------------------------------------------------------------------------------------

int CNfModelHoldings::GetSxSrcListCount() const {
    return static_cast<int>(holdings_->sourceLists.size());
}

CNfSxSrcList* CNfModelHoldings::GetSxSrcList(int n) {
    if (n < 0 || n > CNfSxSrcList::kMaxNumber) return nullptr;
    while (GetSxSrcListCount() <= n) {
        if (holdings_->isFinalized) return nullptr;
        holdings_->sourceLists.push_back(std::make_unique<CNfSxSrcList>(GetSxSrcListCount()));
    }
    return holdings_->sourceLists[static_cast<size_t>(n)].get();
}

CNfOnlineHelpMgr& CNfModelHoldings::GetOnlineHelpMgr() {
    return holdings_->help;
}
CNfFileTransfer* CNfModelHoldings::GetFileTransfer() {
    return &holdings_->fileTransfer;
}

int CNfModelHoldings::GetBitmapCount() const {
    return static_cast<int>(holdings_->bitmaps.size());
}
CNfBitmap* CNfModelHoldings::GetBitmap(int i) {
    return i >= 0 && i < GetBitmapCount() ? holdings_->bitmaps[static_cast<size_t>(i)].get() : nullptr;
}
CNfBitmap* CNfModelHoldings::FindObjectById(int id) {
    const auto found = std::ranges::find(holdings_->bitmaps, id, &CNfBitmap::id);
    return found != holdings_->bitmaps.end() ? found->get() : nullptr;
}

void CNfModelHoldings::AddBitmap(int id, const void* png, int size) {
    if (holdings_->isFinalized) {
        NfLog(kLogError, "Bitmap %i comes too late", id);
        return;
    }
    CNfBitmap* bitmap = FindObjectById(id);
    if (!bitmap) bitmap = holdings_->bitmaps.emplace_back(std::make_unique<CNfBitmap>()).get();
    const auto* const bytes = static_cast<const uint8_t*>(png);
    bitmap->id = id;
    bitmap->png.assign(bytes, bytes + size);
}

std::vector<CStdStringKeyValue>& CNfModelHoldings::GetUserInterfaceSettings() {
    return holdings_->userInterfaceSettings;
}
void CNfModelHoldings::AddUserInterfaceSetting(const char* name, const char* value) {
    holdings_->userInterfaceSettings.push_back({name, value});
}

void CNfModelHoldings::SetPatchPointTitle(const CStringAbbr& title) {
    holdings_->patchPointTitle = title;
}
const CStringAbbr& CNfModelHoldings::GetPatchPointTitle() const {
    return holdings_->patchPointTitle;
}

// --- Life ------------------------------------------------------------------------------------------------------------

void CNfModelHoldings::FinalizeHoldings() {
    holdings_->isFinalized = true;
    for (const auto& list : holdings_->audioLists) list->Finalize();
    holdings_->masterAudioList.Finalize();
    holdings_->graphMgr.Finalize();
    for (const auto& vis : holdings_->visObjects) vis->Finalize();
    for (const auto& list : holdings_->visLists) {
        const CNfVis* const first = list->GetVis(0);
        list->instance = first ? first->instance : -1;
        list->core = first ? first->core : -1;
    }
    if (CNfObjectServer* const tree = AsServer()) holdings_->help.ApplyAssignments(*tree);
}

void CNfModelHoldings::StartVis() {
    const CNfObjectServer* const tree = AsServer();
    if (tree) holdings_->visThread.Start([tree] { return tree->GetSyncedTickCount(); });
}
void CNfModelHoldings::SignalVis() {
    holdings_->visThread.Signal();
}
void CNfModelHoldings::StopVis() {
    holdings_->visThread.Stop();
}

void CNfModelHoldings::DestroyHoldings() {
    StopVis();
    holdings_->visLists.clear();
    holdings_->graphMgr = {};
    holdings_->visObjects.clear();
    holdings_->visData.clear();
    holdings_->masterAudioList.RemoveAllSets();
    holdings_->audioLists.clear();
}

void CNfModelHoldings::ResetHoldings() {
    DestroyHoldings();
    holdings_ = std::make_unique<Holdings>(this);
}
