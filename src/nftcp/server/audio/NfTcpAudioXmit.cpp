#include "nftcp/server/audio/NfTcpAudioXmit.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/wire/NfHoldingsForm.h"
#include "nfcommonlib/data/encodings/Serialize.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nftcp/server/NfTcpSrvConn.h"
#include "nftcp/server/audio/NfTcpAudioSrv.h"

CNfTcpAudioXmit::CNfTcpAudioXmit(CNfTcpAudioSrv& server, CNfTcpSrvConn& connection)
    : server_(server), connection_(connection), sets_(server.GetSetCount()) {
    server_.AddXmit(this);
}

CNfTcpAudioXmit::~CNfTcpAudioXmit() {
    server_.RemoveXmit(this);
    for (int i = 0; i < server_.GetSetCount(); ++i) {
        if (const uint32_t mask = sets_[i].channelMask) server_.GetSet(i)->ChangeUse(mask, 0);
    }
}

bool CNfTcpAudioXmit::OnUsage(uint32_t setNumber, uint32_t channelMask) {
    if (setNumber >= sets_.size()) return false;
    CNfTcpAudioSrv_Set* const set = server_.GetSet(static_cast<int>(setNumber));
    if (!set) return true;
    std::atomic<uint32_t>& mask = sets_[setNumber].channelMask;
    set->ChangeUse(mask, channelMask);
    if (mask == 0 && channelMask != 0) {
        if (auto headers = set->BuildHeaders()) connection_.SendPackage(std::move(*headers));
    }
    mask = channelMask;  // no audio before the headers
    DebugPrintf("RECEIVED: Set %s usage changed! now %04x\n",
                set->GetAudioSet().GetTitle().first.GetLongestText().c_str(), channelMask);
    return true;
}

// More waits in the queue than the link carries in a second. Parameter changes and meters wait behind it too.
bool CNfTcpAudioXmit::IsBehind() const {
    constexpr int kLeastBacklogBytes = 64 << 10, kMostBacklogBytes = 1 << 20;
    return std::cmp_greater(connection_.GetQueuedBytes(),
                            std::clamp(connection_.GetLinkRate(), kLeastBacklogBytes, kMostBacklogBytes));
}

void CNfTcpAudioXmit::Deliver(const CNfTcpAudioSrv_Set& set) {
    const uint32_t mask = sets_[set.GetAudioSet().number].channelMask;
    if (mask == 0 || IsBehind()) return;
    if (auto package = set.BuildPackage(mask)) connection_.SendPackage(std::move(*package));
}

void CNfTcpAudioXmit::SendPending() {
    for (uint32_t i = 0; i < sets_.size(); ++i) {
        const CNfTcpAudioSrv_Set* const set = server_.GetSet(static_cast<int>(i));
        if (!set) continue;
        if (std::exchange(sets_[i].isMetadataDue, false)) {
            CSerialize form;
            NfWrite(form, set->GetAudioSet().GetMetadata());
            connection_.SendPackage(NfTcpPackage(eNfTcp_AudioMetadata, {i}, form.GetWritten()));
        }
        if (std::exchange(sets_[i].isStatusDue, false)) {
            const auto rate = static_cast<uint32_t>(set->GetAudioSet().GetSampleRate());
            connection_.SendPackage(NfTcpPackage(eNfTcp_AudioStatus, {i, rate}));
        }
    }
}
