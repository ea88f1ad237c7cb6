#include "tamberlink2/kwl/KWLhost.h"

#include <algorithm>
#include <deque>
#include <utility>

#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/net/OwnPorts.h"
#include "nfcommonlib/net/StrangerSeats.h"
#include "nfcommonlib/net/WhitelistGate.h"
#include "nfcommonlib/net/packages/ThreadServer.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/net/StreamOptions.h"
#include "tamberlink2/kwl/KWLhostConn.h"

namespace tamberlink2 {
namespace {

constexpr int kPortsTried = 1000, kMaxConnections = 5, kMaxWaiting = 8, kMaintenanceMs = 500;
constexpr int kPieceFrames = 8192;
constexpr int kGainAndSampleBits = 12 + 16;
constexpr int32_t kCentreGain = 2896;  // -3 dB
constexpr int kHeadroomBits = 2;       // the sender chooses the gains; what follows has room for 12 dB above full scale

std::pair<int32_t, int32_t> ToStereo(const int16_t* frame, int channelMode) {
    if (channelMode != CKWLaudio::kMaxChannels) return {frame[0], frame[channelMode - 1]};
    const int32_t centre = frame[2] * kCentreGain >> 12;
    return {frame[0] + centre + frame[4], frame[1] + centre + frame[5]};
}

}  // namespace

// Its thread also sends the reports that fall due on the audio thread.
class CKWLhost::CServer final : public SimpleComm::CThreadServer<CKWLhostConn, CKWLhost> {
public:
    explicit CServer(CKWLhost& host) : CThreadServer(kKwl, host), host_(host), gate_("KWL " + host.description_.name) {
        SetHeaderForm(SimpleComm::HeaderForm::Fixed);
        SetUseSendThread(true);
        SetMaxConnections(kMaxConnections + kMostEnding);
    }

private:
    bool connectionAccepted(std::unique_ptr<SimpleComm::CClient> client) override {
        if (!gate_.Admit(ParseIpAddressMask(client->GetHost()))) return false;
        if (waiting_.size() >= kMaxWaiting) waiting_.pop_front();
        waiting_.push_back(std::move(client));
        return true;
    }
    void periodic() override {
        host_.ForEachConnection(&CKWLaudio::SendDueFifoStatus);
        CThreadServer::periodic();
        for (size_t count = waiting_.size(); count > 0; --count) {
            std::unique_ptr<SimpleComm::CClient> client = std::move(waiting_.front());
            waiting_.pop_front();
            if (IsWorthWaiting(*client)) {
                waiting_.push_back(std::move(client));
            } else if (CutOffSilent(GetSockets(), kMaxConnections - 1)) {
                CThreadServer::connectionAccepted(std::move(client));
            }
        }
    }

    // While silent ones hold places, a caller takes one from them when it speaks.
    bool IsWorthWaiting(SimpleComm::CClient& client) {
        const std::vector<platform::CSocket*> sockets = GetSockets();
        const auto isSilent = [](const platform::CSocket* socket) { return !platform::HasPeerSpoken(*socket); };
        return sockets.size() >= kMaxConnections && isSilent(&client.GetSocket()) &&
               std::ranges::any_of(sockets, isSilent);
    }

    CKWLhost& host_;
    CWhitelistGate gate_;
    std::deque<std::unique_ptr<SimpleComm::CClient>> waiting_;
};

CKWLhost::CKWLhost() {
    mixed_.RegisterSrvThread(&mixer_);
    maintenanceTimer_.SetName("KWLhost::maintenanceTimer");
}

CKWLhost::~CKWLhost() {
    Stop();
}

int CKWLhost::StartServer(int port, const KwlDescription& description) {
    Stop();
    if (port == 0) return kNoPort;
    description_ = description;
    samples_.resize(size_t{kPieceFrames} * CKWLaudio::kMaxChannels);
    for (int candidate = port; candidate < port + kPortsTried && !server_; ++candidate) {
        auto server = std::make_unique<CServer>(*this);
        if (FindPortOwner(candidate).empty() && server->Bind(candidate) && server->Listen())
            server_ = std::move(server);
    }
    CLogMgrClient log;
    log.SetLogMgr(GetLogMgr(), "Event");
    if (!server_) {
        log.Log(kLogError, "KWL %s: no free port from %i on, so no sender can connect", description.name.c_str(), port);
        return kNoPort;
    }
    port_ = server_->GetPort();
    if (port_ != port) {
        log.Log(kLogWarning, "KWL %s: port %i is taken, so senders must use port %i", description.name.c_str(), port,
                port_.load());
    }
    serverThread_.SetHandler(server_.get());
    serverThread_.Start();
    maintenanceTimer_.Start(this, kMaintenanceMs);
    return kListening;
}

void CKWLhost::RequestStop() {
    serverThread_.RequestStop();
}

void CKWLhost::Stop() {
    if (port_.exchange(0) == 0) return;
    maintenanceTimer_.Stop();
    serverThread_.Stop();
    server_.reset();
}

std::string CKWLhost::GetStatusText() const {
    const int port = port_;
    if (port == 0) return "CKWLhost not initialized!";
    return connectionCount_ > 0 ? "Connected!" : FormatString("Listening for connection at port %i", port);
}

// --- Connections ---

void CKWLhost::AddConnection(CKWLaudio& audio) {
    if (isTimeCritical_) audio.InitializeBuffers_TimeCriticalApp();
    const CGrabSimpleMutex guard(&connectionsLock_, "AddConnection");
    connections_.push_back(&audio);
    mixed_.AddClient(&audio);
    connectionCount_ = static_cast<int>(connections_.size());
}

void CKWLhost::RemoveConnection(CKWLaudio& audio) {
    const CGrabSimpleMutex guard(&connectionsLock_, "RemoveConnection");
    std::erase(connections_, &audio);
    mixed_.RemoveClient(&audio);
    connectionCount_ = static_cast<int>(connections_.size());
}

void CKWLhost::ForEachConnection(void (CKWLaudio::*operation)()) {
    const CGrabSimpleMutex guard(&connectionsLock_, "ForEachConnection");
    for (CKWLaudio* const audio : connections_) (audio->*operation)();
}

void CKWLhost::OnTimer(CUtilityTimer*) {
    ForEachConnection(&CKWLaudio::OnTimer);
}

// --- Audio thread ---

int CKWLhost::Mix(int32_t* left, int32_t* right, int frames, bool adds) {
    int heard = 0;
    mixer_.BeginPass();
    for (int i = 0; i < mixer_.GetCount(); ++i) {
        auto& audio = static_cast<CKWLaudio&>(*mixer_.GetClient(i));
        bool isHeard = false;
        for (int at = 0; at < frames; at += kPieceFrames) {
            isHeard |= MixConnection(audio, left + at, right + at, std::min(kPieceFrames, frames - at), adds);
        }
        heard += isHeard;
        if (audio.IsFifoStatusDue()) serverThread_.Wake();
    }
    mixer_.EndPass();
    return heard;
}

bool CKWLhost::MixConnection(CKWLaudio& audio, int32_t* left, int32_t* right, int frames, bool adds) {
    const int channelMode = audio.GetChannelMode();
    if (!audio.ReadAudio(std::span(samples_).first(static_cast<size_t>(frames) * channelMode), channelMode))
        return false;
    const int bits = sampleBits_;
    const int64_t limit = int64_t{1} << (bits - 1 + kHeadroomBits);
    const auto put = [&](int32_t& out, int64_t gain, int32_t sample) {
        const int64_t value = (adds ? out : 0) + (gain * sample >> (kGainAndSampleBits - bits));
        out = static_cast<int32_t>(std::clamp(value, -limit, limit));
    };
    const int32_t leftGain = audio.GetGain(0), rightGain = audio.GetGain(1);
    for (int i = 0; i < frames; ++i) {
        const auto [leftSample, rightSample] = ToStereo(&samples_[static_cast<size_t>(i) * channelMode], channelMode);
        put(left[i], leftGain, leftSample);
        put(right[i], rightGain, rightSample);
    }
    return true;
}

}  // namespace tamberlink2
