#include "nftcp/server/NfTcpSrvUpdates.h"

#include <utility>

#include "newframeworklib/audio/NfAudioSet.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/vis/graph/NfVisGraph.h"
#include "newframeworklib/wire/NfHoldingsForm.h"
#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfSerialize.h"
#include "nfcommonlib/threads/ServerThreadSettings.h"
#include "nftcp/server/NfTcpSrvConn.h"

namespace {

constexpr uint32_t kLongestCrossingMs = 30000;  // there and back again over a link that is choked
constexpr uint32_t kLetGoMs = 500;              // a correction must not pull at a slider that is being dragged

bool CarriesValue(int kind) {
    return kind == NfKind::Changed || kind == NfKind::ClientChanged || kind == NfKind::ModifiedChanged ||
           kind == NfKind::ListChanged;
}

}  // namespace

CNfTcpSrvUpdates::CNfTcpSrvUpdates(CNfTcpSrvConn& connection, CNfObjectServer& tree)
    : connection_(connection), tree_(tree), parameters_(static_cast<size_t>(tree.GetParameterCount())) {
    const CNfPresetManagerList& managers = tree_.GetPresetManagers();
    for (int i = 0; i < managers.GetCount(); ++i) managers.GetItem(i)->callbacks.AddCallback(this);
    for (int i = 0; i < tree_.GetSxSrcListCount(); ++i) tree_.GetSxSrcList(i)->AddClient(this);
    tree_.RegisterClient(this);
}

CNfTcpSrvUpdates::~CNfTcpSrvUpdates() {
    tree_.UnregisterClient(this);
    for (int i = 0; i < tree_.GetSxSrcListCount(); ++i) tree_.GetSxSrcList(i)->RemoveClient(this);
    const CNfPresetManagerList& managers = tree_.GetPresetManagers();
    for (int i = 0; i < managers.GetCount(); ++i) managers.GetItem(i)->callbacks.RemoveCallback(this);
    thread_.Stop();
}

bool CNfTcpSrvUpdates::Start() {
    return thread_.Start(serverThreadSettings.networkPriority);
}

// --- Parameters ------------------------------------------------------------------------------------------------------

CNfTcpSrvUpdates::CNfTcpSrvConnParam& CNfTcpSrvUpdates::EntryOf(const CNfParameter& parameter) {
    return parameters_[static_cast<size_t>(parameter.index.load())];
}

void CNfTcpSrvUpdates::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void* data) {
    if (!parameter || !CNfTcpParamUpdate::TravelsByItself(*parameter)) return;
    if (kind == NfKind::Command) {
        Queue(*parameter, kind, static_cast<const char*>(data));
    } else if (kind == NfKind::TitleChanged || kind == NfKind::AuxBytesChanged) {
        if (!HoldBack(*parameter, kind)) Queue(*parameter, kind);
    } else if (CarriesValue(kind) || kind == NfKind::ColourChanged || kind == NfKind::ProtectedChanged) {
        Queue(*parameter, kind);
    }
}

bool CNfTcpSrvUpdates::HoldBack(const CNfParameter& parameter, int kind) {
    const CGrabSimpleCritSec guard(&lock_, "HoldBack");
    CNfTcpSrvConnParam& entry = EntryOf(parameter);
    if (entry.isWatched) return false;
    (kind == NfKind::TitleChanged ? entry.isTitlePending : entry.areBytesPending) = true;
    return true;
}

void CNfTcpSrvUpdates::SetWatched(CNfParameter& parameter, bool isWatched) {
    const CGrabSimpleCritSec guard(&lock_, "SetWatched");
    CNfTcpSrvConnParam& entry = EntryOf(parameter);
    entry.isWatched = isWatched;
    if (!isWatched) return;
    if (std::exchange(entry.isTitlePending, false)) Queue(parameter, NfKind::TitleChanged);
    if (std::exchange(entry.areBytesPending, false)) Queue(parameter, NfKind::AuxBytesChanged);
}

void CNfTcpSrvUpdates::SendValue(CNfParameter& parameter) {
    Queue(parameter, NfKind::Changed);
}

void CNfTcpSrvUpdates::NoteSetByClient(const CNfParameter& parameter) {
    const CGrabSimpleCritSec guard(&lock_, "NoteSetByClient");
    const platform::TickMs now = platform::TickCount();
    const std::optional<platform::TickMs> sent = EntryOf(parameter).valueSent;
    const bool mayHaveCrossed = sent && now - *sent < kLongestCrossingMs;
    if (mayHaveCrossed || corrections_.contains(parameter.index)) corrections_[parameter.index] = now;
}

void CNfTcpSrvUpdates::Queue(CNfParameter& parameter, int kind, const char* text) {
    changes_.QueueChange(&parameter, kind, text);
    thread_.NoteChange();
}

// --- The rest of the tree --------------------------------------------------------------------------------------------

void CNfTcpSrvUpdates::SendTitle(NfTcpTitleOwner owner, int index, std::optional<int> subIndex, const CNfTitle& title) {
    CSerialize run;
    run.AddInt32(NfTcpTitleTag::Owner, owner);
    run.AddInt32(NfTcpTitleTag::Index, index);
    if (subIndex) run.AddInt32(NfTcpTitleTag::SubIndex, *subIndex);
    NfAddForm(run, NfTcpTitleTag::Title, title);
    QueueNotice(NfTcpPackage(eNfTcp_TitleUpdate, run));
}

void CNfTcpSrvUpdates::OnInstanceTitleChanged(int instance, const CNfTitle& title) {
    SendTitle(kNfTcpInstanceTitle, instance, {}, title);
}
void CNfTcpSrvUpdates::OnCoreTitleChanged(int instance, int core, const CNfTitle& title) {
    SendTitle(kNfTcpCoreTitle, instance, core, title);
}
void CNfTcpSrvUpdates::OnVisListTitleChanged(int list, const CNfTitle& title) {
    SendTitle(kNfTcpVisListTitle, list, {}, title);
}
void CNfTcpSrvUpdates::OnAudioListTitleChanged(int list, const CNfTitle& title) {
    SendTitle(kNfTcpAudioListTitle, list, {}, title);
}
void CNfTcpSrvUpdates::OnAudioSetTitleChanged(CNfAudioSet* set) {
    SendTitle(kNfTcpAudioSetTitle, set->number, {}, set->GetTitle());
}
void CNfTcpSrvUpdates::OnVisGraphDataListTitleChanged(CNfVis* vis, int list) {
    const auto* const graph = dynamic_cast<const CNfVisGraph*>(vis);
    if (graph) SendTitle(kNfTcpGraphTraceTitle, graph->index, list, graph->GetTraceTitle(list));
}

void CNfTcpSrvUpdates::OnPresetManagerEvent(CNfParameterCallback*, CNfPresetManager* manager, int event) {
    if (event != ListChanged) return;
    const CGrabSimpleCritSec guard(&lock_, "OnPresetManagerEvent");
    changedPresetLists_.insert(manager);
    thread_.NoteChange();
}

void CNfTcpSrvUpdates::OnSxSrcListChanged(const CNfSxSrcNotification& notification) {
    if (notification.kind != CNfSxSrcNotification::Updated && notification.kind != CNfSxSrcNotification::Removed)
        return;
    CSerialize form;
    NfWrite(form, notification);
    QueueNotice(NfTcpPackage(eNfTcp_SxSrcListUpdate, form));
}

void CNfTcpSrvUpdates::QueueNotice(SimpleComm::CPackage package) {
    const CGrabSimpleCritSec guard(&lock_, "QueueNotice");
    notices_.push_back(std::move(package));
    thread_.NoteChange();
}

// --- The update thread -----------------------------------------------------------------------------------------------

bool CNfTcpSrvUpdates::SendBatch() {
    std::set<const CNfPresetManager*> presetLists;
    std::vector<SimpleComm::CPackage> notices;
    {
        const CGrabSimpleCritSec guard(&lock_, "SendBatch");
        QueueDueCorrections();
        presetLists.swap(changedPresetLists_);
        notices.swap(notices_);
    }
    const std::vector<CNfTcpChange> changes = changes_.TakeAll();
    for (const CNfPresetManager* const manager : presetLists) SendPresetList(*manager);
    for (SimpleComm::CPackage& notice : notices) connection_.SendPackage(std::move(notice));
    for (const CNfTcpChange& change : changes) SendChange(change);
    return !presetLists.empty() || !notices.empty() || !changes.empty();
}

void CNfTcpSrvUpdates::QueueDueCorrections() {
    const platform::TickMs now = platform::TickCount();
    std::erase_if(corrections_, [&](const auto& correction) {
        const auto& [index, lastSet] = correction;
        if (now - lastSet < kLetGoMs) return false;
        changes_.QueueChange(tree_.GetParameter(index), NfKind::Changed);
        return true;
    });
}

void CNfTcpSrvUpdates::SendChange(const CNfTcpChange& change) {
    // Noted before the value is read: a change by the client either finds the note or is in the package.
    if (CarriesValue(change.kind)) {
        const CGrabSimpleCritSec guard(&lock_, "SendChange");
        EntryOf(*change.parameter).valueSent = platform::TickCount();
    }
    if (auto package = CNfTcpParamUpdate::BuildPackage(change, connection_.GetAccessLevel())) {
        connection_.SendPackage(std::move(*package));
    }
}

void CNfTcpSrvUpdates::SendPresetList(const CNfPresetManager& manager) {
    CSerialize form;
    NfWrite(form, manager);
    if (const auto packed = connection_.PackPayload(form.GetWritten())) {
        connection_.SendPackage(NfTcpPackage(eNfTcp_PresetListUpdate, {static_cast<uint32_t>(manager.id)}, *packed));
    }
}
