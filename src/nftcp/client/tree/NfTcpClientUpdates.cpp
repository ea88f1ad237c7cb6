#include "nftcp/client/tree/NfTcpClientUpdates.h"

#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/vis/graph/NfVisGraph.h"
#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfSerialize.h"
#include "nfcommonlib/net/packages/PackageReader.h"
#include "nftcp/protocol/NfTcpLink.h"
#include "nftcp/protocol/NfTcpProtocol.h"

void CNfTcpClientUpdates::Reset() {
    const CGrabSimpleMutex guard(&sendLock_, "Reset");
    changes_.TakeAll();
    watched_.clear();
}

void CNfTcpClientUpdates::OnParameterChanged(CNfParameterCallback* source, CNfParameter* parameter, int kind,
                                             void* data) {
    if (source == &engine_ || !parameter || !CNfTcpParamUpdate::TravelsByItself(*parameter)) return;
    switch (kind) {
        case NfKind::Changed:
        case NfKind::ClientChanged:
        case NfKind::ModifiedChanged:
        case NfKind::Command:
            changes_.QueueChange(parameter, kind, kind == NfKind::Command ? static_cast<const char*>(data) : nullptr);
            thread_.NoteChange();
            break;
        case NfKind::ClientsChanged:
            UpdateWatched(*parameter);
            break;
        default:
            break;
    }
}

void CNfTcpClientUpdates::UpdateWatched(const CNfParameter& parameter) {
    const CGrabSimpleMutex guard(&sendLock_, "UpdateWatched");
    const int index = parameter.index;
    const bool isWatched = parameter.GetClientCount() > 0;
    if (isWatched ? !watched_.insert(index).second : watched_.erase(index) == 0) return;
    link_.SendPackage(
        NfTcpPackage(eNfTcp_WatchParameter, {static_cast<uint32_t>(index), isWatched ? kNfTcpShown : kNfTcpHidden}));
}

bool CNfTcpClientUpdates::Flush() {
    const CGrabSimpleMutex guard(&sendLock_, "Flush");
    const std::vector<CNfTcpChange> changes = changes_.TakeAll();
    for (const CNfTcpChange& change : changes) {
        if (auto package = CNfTcpParamUpdate::BuildPackage(change, 0)) link_.SendPackage(std::move(*package));
    }
    return !changes.empty();
}

bool CNfTcpClientUpdates::OnParameterUpdate(const SimpleComm::CPackage& package) {
    SimpleComm::CPackageReader reader(package);
    CNfParameter* const parameter = CNfTcpParamUpdate::ReadParameter(reader, tree_);
    return parameter && CNfTcpParamUpdate::ApplyPackage(package.type, *parameter, reader.GetCurrent(), &engine_);
}

void CNfTcpClientUpdates::OnTitleUpdate(const SimpleComm::CPackage& package) {
    int owner = 0, index = -1, subIndex = -1;
    CNfTitle title;
    const bool isSound = NfForEachItem(package.GetPayload(), [&](const CSerialize& in) {
        NfTakeItem(in, NfTcpTitleTag::Owner, owner);
        NfTakeItem(in, NfTcpTitleTag::Index, index);
        NfTakeItem(in, NfTcpTitleTag::SubIndex, subIndex);
        return !IsBlob(in, NfTcpTitleTag::Title) || NfReadForm(in, title);
    });
    if (!isSound) return;
    switch (owner) {
        case kNfTcpInstanceTitle:
            return tree_.UpdateInstanceTitle(index, title);
        case kNfTcpCoreTitle:
            return tree_.UpdateCoreTitle(index, subIndex, title);
        case kNfTcpVisListTitle:
            return tree_.UpdateVisListTitle(index, title.first);
        case kNfTcpAudioListTitle:
            return tree_.UpdateAudioListTitle(index, title.first);
        case kNfTcpAudioSetTitle:
            if (CNfAudioSet* const set = tree_.GetMasterAudioList()->GetAudioSet(index)) set->SetTitle(title);
            return;
        case kNfTcpGraphTraceTitle:
            if (auto* const graph = dynamic_cast<CNfVisGraph*>(tree_.GetVis(index)))
                graph->SetTraceTitle(subIndex, title);
            return;
        default:
            return;
    }
}
