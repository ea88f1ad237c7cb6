#include "nftcp/server/vis/NfTcpVisDataSrv.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/tree/base/NfHoldings.h"
#include "newframeworklib/wire/NfItems.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "nftcp/protocol/NfTcpProtocol.h"
#include "nftcp/protocol/vis/NfTcpVisCommon.h"

namespace Tag = NfTcpFrameTag;

// --- One coding of a stream ------------------------------------------------------------------------------------------

CNfTcpVisDataSrv::CNfTcpVisDataSrv(CNfVisData& stream, int number, const CNfVisDataCodecConfig& config)
    : stream_(stream),
      number_(number),
      config_(config),
      codec_(CNfTcpVisDataCodec::Create(config, stream, CNfTcpVisDataCodec::Role::Encoder)) {}

void CNfTcpVisDataSrv::RegisterSrvConn(CNfTcpClientInterface& link) {
    const CGrabSimpleMutex attachGuard(&attachLock_, "regsvrconn");
    {
        const CGrabSimpleMutex guard(&lock_, "regsvrconn");
        if (std::ranges::count(subscribers_, &link, &Subscriber::link) > 0) return;
        subscribers_.push_back({&link, false});
        if (subscribers_.size() > 1) {
            if (lastSent_) SendInitial(subscribers_.back());
            return;
        }
        if (codec_) codec_->Reset();
        lastSequence_.reset();
        lastSent_.reset();
    }
    Attach(&stream_);
    // A stream of metadata may have no new frame for hours.
    const CGrabSimpleMutex guard(&lock_, "regsvrconn");
    if (CNfVisDataItem current; !lastSequence_ && stream_.LastItem(current)) OnDataUpdated(current);
}

void CNfTcpVisDataSrv::UnregisterSrvConn(CNfTcpClientInterface& link) {
    const CGrabSimpleMutex attachGuard(&attachLock_, "unregsvrconn");
    {
        const CGrabSimpleMutex guard(&lock_, "unregsvrconn");
        std::erase_if(subscribers_, [&link](const Subscriber& subscriber) { return subscriber.link == &link; });
        if (!subscribers_.empty()) return;
    }
    Detach();
}

void CNfTcpVisDataSrv::Detach() {
    const CGrabSimpleMutex attachGuard(&attachLock_, "Detach");
    CNfVisDataClient::Detach();
}

void CNfTcpVisDataSrv::OnDataUpdated(const CNfVisDataItem& frame) {
    const CGrabSimpleMutex guard(&lock_, "vd_updated");
    // The first subscriber may have fetched it from the ring a moment before it was announced.
    if (std::exchange(lastSequence_, frame.sequence) == frame.sequence) return;
    if (codec_ && codec_->IsSkipping() && !codec_->Accumulate(frame.data)) return;
    CSerialize run;
    WriteNextFrame(run, frame);
    lastSent_ = frame;
    for (Subscriber& subscriber : subscribers_) {
        if (subscriber.hasWholeFrame) {
            subscriber.link->SendPackage(CNfTcpVisDataCommon::BuildPackage(kNfTcpNextFrame, number_, run.GetWritten()));
        } else {
            SendInitial(subscriber);
        }
    }
}

void CNfTcpVisDataSrv::WriteNextFrame(CSerialize& out, const CNfVisDataItem& frame) {
    out.AddInt32(Tag::ItemTag, static_cast<int>(frame.tag));
    removedIds_.clear();
    if (ReadFrame(&frame)) {
        NfAddBytes(out, Tag::ChangedMetadata, metadata.EncodeChanged());
        metadata.ClearChanged();
    }
    if (!removedIds_.empty()) NfAddBytes(out, Tag::RemovedMetadata, NfTcpWordsToBytes(removedIds_));
    codec_ ? codec_->Encode(out, frame.data) : NfAddBytes(out, Tag::Data, frame.data);
}

void CNfTcpVisDataSrv::SendInitial(Subscriber& subscriber) {
    CSerialize run;
    if (codec_) CNfTcpVisDataCommon::WriteCodecDescription(config_, run);
    NfAddBytes(run, Tag::Metadata, lastSent_->header);
    codec_ ? codec_->WriteState(run) : NfAddBytes(run, Tag::Data, lastSent_->data);
    run.AddInt32(Tag::ItemTag, static_cast<int>(lastSent_->tag));
    subscriber.link->SendPackage(CNfTcpVisDataCommon::BuildPackage(kNfTcpWholeFrame, number_, run.GetWritten()));
    subscriber.hasWholeFrame = true;
}

// --- All streams -----------------------------------------------------------------------------------------------------

CNfTcpVisDataSrvMgr::CNfTcpVisDataSrvMgr(CNfModelHoldings& tree) {
    for (int number = 0; number < tree.GetVisDataCount(); ++number) {
        CNfVisData& stream = *tree.GetVisData(number);
        streams_.push_back({&stream, {}});
        for (const CNfVisDataCodecConfig& config : stream.GetConfig().codecs) {
            streams_.back().servers.push_back(std::make_unique<CNfTcpVisDataSrv>(stream, number, config));
        }
    }
}

void CNfTcpVisDataSrvMgr::DetachAll() {
    for (const CTcpVisDataSrvMgrCodec& stream : streams_) {
        for (const auto& server : stream.servers) server->Detach();
    }
}

CNfTcpVisDataSrv* CNfTcpVisDataSrvMgr::FindServer(int stream, int linkRate) const {
    if (stream < 0 || stream >= GetStreamCount()) return nullptr;
    const auto& servers = streams_[static_cast<size_t>(stream)].servers;
    if (servers.empty()) return nullptr;
    return std::find_if(servers.rbegin(), servers.rend() - 1,
                        [linkRate](const auto& server) { return server->GetThreshold() >= linkRate; })
        ->get();
}

void CNfTcpVisDataSrvMgr::WriteDescriptions(CSerialize& snapshot) const {
    snapshot.AddInt32(NfTcpSnapshotTag::VisDataCount, GetStreamCount());
    for (const CTcpVisDataSrvMgrCodec& entry : streams_) CNfTcpVisDataCommon::WriteDescription(*entry.stream, snapshot);
}

// --- A subscription --------------------------------------------------------------------------------------------------

void CNfTcpVisDataSrvConn::HandleCommand(int command) {
    if (command == kNfTcpSubscribe || command == kNfTcpUnsubscribe) Unsubscribe();
    if (command == kNfTcpSubscribe) Subscribe();
}

void CNfTcpVisDataSrvConn::Subscribe() {
    server_ = servers_.FindServer(stream_, link_.GetLinkRate());
    if (server_) return server_->RegisterSrvConn(link_);
    CLogMgrClient log;
    log.SetLogMgr(GetLogMgr(), "Remote Conn");
    log.Log(kLogAlert, "CNfTcpVisDataSrvConn:pSrvUse NULL after GetVisDataSrv(%i,%i)\n", stream_, link_.GetLinkRate());
}

void CNfTcpVisDataSrvConn::Unsubscribe() {
    if (CNfTcpVisDataSrv* const server = std::exchange(server_, nullptr)) server->UnregisterSrvConn(link_);
}
