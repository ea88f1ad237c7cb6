#include "nftcp/server/audio/NfTcpAudioSrvMgr.h"

#include <algorithm>

#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/wire/NfItems.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/net/packages/PackageReader.h"
#include "nfcommonlib/threads/ServerThreadSettings.h"
#include "nftcp/protocol/audio/NfTcpAudioProtocol.h"
#include "nftcp/server/NfTcpSrvConn.h"
#include "nftcp/server/audio/NfTcpAudioXmit.h"

using SimpleComm::CPackage;

namespace {

constexpr uint32_t kPollMs = 10, kIdleMs = 1000;

// Takes the wishes of one client. Each operation answers null, or the error that ends the connection.
class CNfTcpAudioSrvConn : public CNfTcpStreamSession {
public:
    CNfTcpAudioSrvConn(CNfTcpAudioSrvMgr& manager, CNfTcpSrvConn& connection)
        : manager_(manager), connection_(connection) {}

    bool HandlePackage(CNfTcpClientInterface&, const CPackage& package, bool& error, std::string& errorText) override {
        if (package.type != eNfTcp_SetAudioOptions && package.type != eNfTcp_ControlAudio) return false;
        const char* const fault = package.type == eNfTcp_SetAudioOptions ? SetOptions(package) : Control(package);
        error = fault != nullptr;
        if (error) errorText = fault;
        manager_.Wake();
        return true;
    }

private:
    const char* SetOptions(const CPackage& package) {
        int format = kNfTcpNoAudio;
        const bool isSound = NfForEachItem(package.GetPayload(), [&format](const CSerialize& in) {
            NfTakeItem(in, kNfTcpAudioFormatTag, format);
            return true;
        });
        if (!isSound) return "eNfTcp_SetAudioOptions serialization error";
        transmitter_.reset();
        if (CNfTcpAudioSrv* const server = manager_.GetServer(format)) transmitter_.emplace(*server, connection_);
        return nullptr;
    }

    const char* Control(const CPackage& package) {
        SimpleComm::CPackageReader reader(package);
        for (int left = reader.ReadU16(); transmitter_ && left > 0 && reader.GetRemaining() > 0; --left) {
            const uint32_t setNumber = reader.ReadU32(), channelMask = reader.ReadU32();
            if (!transmitter_->OnUsage(setNumber, channelMask)) return "eNfTcp_ControlAudio index error";
        }
        return nullptr;
    }

    CNfTcpAudioSrvMgr& manager_;
    CNfTcpSrvConn& connection_;
    std::optional<CNfTcpAudioXmit> transmitter_;
};

}  // namespace

CNfTcpAudioSrvMgr::CNfTcpAudioSrvMgr(CNfObjectServer& tree, CLogMgrClient* startLog) : tree_(tree) {
    log_.SetLogMgr(GetLogMgr(), "Remote Conn");
    for (const int format : {kNfTcpNicam, kNfTcpVorbis}) {
        GetServer(format)->Init(*tree_.GetMasterAudioList());
        if (startLog) startLog->Log(kLogDebug, "NfTcpAudioSrvMgr::Init InitAudioSrv Fmt %i", format);
    }
    tree_.RegisterClient(this);
    if (startLog) startLog->Log(kLogDebug, "NfTcpAudioSrvMgr::Init Start Thread");
    thread_.SetPriority(serverThreadSettings.audioServerPriority);
    thread_.Start();
}

CNfTcpAudioSrvMgr::~CNfTcpAudioSrvMgr() {
    tree_.UnregisterClient(this);
    thread_.Stop();
}

CNfTcpAudioSrv* CNfTcpAudioSrvMgr::GetServer(int format) {
    if (format == kNfTcpNicam) return &nicam_;
    return format == kNfTcpVorbis ? &vorbis_ : nullptr;
}

std::unique_ptr<CNfTcpStreamSession> CNfTcpAudioSrvMgr::OpenSession(CNfTcpSrvConn& connection) {
    return std::make_unique<CNfTcpAudioSrvConn>(*this, connection);
}

void CNfTcpAudioSrvMgr::OnAudioSetMetadataChanged(CNfAudioSet* set) {
    for (CNfTcpAudioSrv* const server : servers_) server->OnMetadataChanged(*set);
    Wake();
}

void CNfTcpAudioSrvMgr::OnAudioSetStatusChanged(CNfAudioSet* set) {
    for (CNfTcpAudioSrv* const server : servers_) server->OnStatusChanged(*set);
    Wake();
}

bool CNfTcpAudioSrvMgr::PollSets() {
    bool hadBlock = false;
    for (CNfTcpAudioSrv* const server : servers_) {
        server->SendPending();
        server->LogOverruns(log_);
        if (server->PollSets()) hadBlock = true;
    }
    return hadBlock;
}

void CNfTcpAudioSrvMgr::ThreadProc(CSimpleThread& thread) {
    while (thread.WaitForStop(std::ranges::any_of(servers_, &CNfTcpAudioSrv::HasUsers) ? kPollMs : kIdleMs)) {
        RunGuarded([&] {  // it serves all clients
            while (PollSets() && thread.IsRunning()) {
            }
        });
    }
}
