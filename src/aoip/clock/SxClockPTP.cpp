#include "aoip/clock/SxClockPTP.h"

#include <algorithm>
#include <utility>

#include "aoip/wire/Variants.h"
#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/net/DatagramOptions.h"

namespace aoip {

bool CSxClockPTP::Open(std::string& /*errorText*/, const SxClockNetworks& networks, platform::CEvent* wake) {
    wake_ = wake;
    sequenceLog_.Reset();
    for (int i = 0; i < std::ssize(networks_); ++i) {
        networks_[i].ip = networks[i];
        OpenNetwork(i);
        const std::string& error = networks_[i].sockets[0].GetErrorText();
        if (!error.empty()) log_.Log(kLogError, "%s", error.c_str());
    }
    return true;
}

void CSxClockPTP::OpenNetwork(int index) {
    constexpr int kTimeToLive = 64;
    Network& network = networks_[index];
    if (network.ip == 0) return;
    for (size_t i = 0; i < kPorts.size(); ++i) {
        network.sockets[i].Open(FormatString("_sock%i_sock%zu", index, i),
                                {{kPtpGroup, kPorts[i]}, network.ip, wake_, /*hearsUnicastToo=*/true});
    }
    if (!network.sender.Open(platform::CSocket::Kind::Udp))
        return DebugPrintf("PTP %i Couldn't create send socket: %d\n", index, network.sender.GetLastError());
    network.sender.SetBlocking(false);
    network.sender.SetMulticastSend(network.ip, kTimeToLive, true);
    platform::SetTimeToLive(network.sender, kTimeToLive);
    platform::TieToInterface(network.sender, network.ip);
}

void CSxClockPTP::Close() {
    for (Network& network : networks_) {
        for (CSxClockSocket& socket : network.sockets) socket.Close();
        network.sender.Close();
        network.ip = 0;
    }
    list_.Clear();
    FollowMaster();
}

void CSxClockPTP::SetDomain(int domain) {
    if (std::exchange(domain_, domain) == domain) return;
    list_.Clear();
    FollowMaster();
}

void CSxClockPTP::Retake(bool force) {
    for (int i = 0; i < std::ssize(networks_); ++i) {
        if (force) OpenNetwork(i);
        for (CSxClockSocket& socket : networks_[i].sockets) socket.Heal();
    }
    list_.DropExpired(platform::TickCount());
    FollowMaster();
    if (!IsReceiving()) delayRequests_.Reset();
}

void CSxClockPTP::FollowMaster() {
    const CSxPtpClock* const best = list_.GetMaster();
    if (best ? master_ == best->key : !master_) return;
    pendingSync_.reset();
    master_.reset();
    if (!best) return DebugPrintf("CLOCK LOST!\n");
    master_ = best->key;
    DebugPrintf("NEW MASTER! %i\n", best->quality.priority1);
    listener_.OnNewMaster();
}

// --- Messages ---

void CSxClockPTP::Poll() {
    for (int network = 0; network < std::ssize(networks_); ++network) {
        for (size_t i = 0; i < kPorts.size(); ++i) {
            CSxClockSocket& socket = networks_[network].sockets[i];
            if (const auto datagram = socket.Receive())
                HandleDatagram(*datagram, {network, kPorts[i], socket.GetSender().ip, platform::MonotonicUs()});
        }
    }
}

void CSxClockPTP::HandleDatagram(Bytes datagram, const Arrival& arrival) {
    const TickMs now = platform::TickCount();
    const std::optional<PtpMessage> message = ReadPtpMessage(datagram);
    if (message && message->type == PtpMessage::kDelayReq) return;  // of slaves, and our own come back
    networks_[arrival.network].lastDatagram.Set(now);
    if (!message || message->domain != domain_) return;

    const CSxPtpKey key{message->clockIdentity, message->portNumber, static_cast<uint8_t>(arrival.network)};
    list_.Hear(key, *message, arrival.sourceIp, now);
    FollowMaster();
    if (key != master_) return;
    if (message->type == PtpMessage::kDelayResp) delayRequests_.SetLogInterval(message->logInterval);
    const bool isSync = message->type == PtpMessage::kSync && arrival.port == kPtpEventPort;
    const bool isFollowUp = message->type == PtpMessage::kFollowUp && arrival.port == kPtpGeneralPort;
    if (isSync || isFollowUp) HandleTime(*message, arrival);
}

// How long ago the time in this message was true; none when it holds no usable time.
// A Follow_Up tells when its Sync was sent, so its age is the time since that one arrived.
std::optional<int64_t> CSxClockPTP::FindAgeUs(const PtpMessage& message, const Arrival& arrival) {
    constexpr int64_t kLongestFollowUpUs = 1'000'000;
    if (message.type == PtpMessage::kSync) {
        pendingSync_.reset();
        if (!message.isTwoStep) return 0;
        pendingSync_ = {message.sequence, arrival.timeUs};
        return std::nullopt;
    }
    // By the standard only Syncs carry this flag. A master that sets it here too needs no match: the wait that is then
    // left out is mostly below a millisecond, which the media clock does not mind.
    if (message.isTwoStep) return 0;
    if (!pendingSync_ || pendingSync_->sequence != message.sequence) return std::nullopt;
    const int64_t ageUs = arrival.timeUs - pendingSync_->arrivalUs;
    return ageUs >= 0 && ageUs <= kLongestFollowUpUs ? std::optional(ageUs) : std::nullopt;
}

void CSxClockPTP::HandleTime(const PtpMessage& message, const Arrival& arrival) {
    const std::optional<int64_t> ageUs = FindAgeUs(message, arrival);
    if (!ageUs) return;
    version_ = message.version;
    const uint64_t nanoseconds = message.nanoseconds + *ageUs * 1000;
    const uint64_t samples = message.seconds * kMediaClockRate + nanoseconds * kMediaClockRate / 1'000'000'000;
    delayRequests_.Prepare(message, networks_[arrival.network].ip, arrival.network, platform::TickCount());
    listener_.OnMasterTime({message.sequence, static_cast<uint32_t>(samples), arrival.sourceIp,
                            PtpUsableLogInterval(message.logInterval)});
    sequenceLog_.Note(message.sequence);
}

uint32_t CSxClockPTP::SendDelayRequest() {
    constexpr uint32_t kIdleMs = 1000;
    const CSxPtpClock* const master = list_.GetMaster();
    platform::CSocket& socket = networks_[delayRequests_.GetInterfaceIndex()].sender;
    if (!master || !socket.IsOpen()) return kIdleMs;
    const TickMs now = platform::TickCount();
    if (const auto request = delayRequests_.TakeDue(now))
        socket.SendTo(*request, {sendsMulticast_ ? kPtpGroup : master->sourceIp, kPtpEventPort});
    return delayRequests_.GetMsToNext(now).value_or(kIdleMs);
}

// --- Status ---

bool CSxClockPTP::IsReceiving() const {
    return std::ranges::any_of(networks_, [now = platform::TickCount()](const Network& network) {
        return network.lastDatagram.IsYoungerThan(now, kSilentAfterMs);
    });
}

std::vector<SxClockLine> CSxClockPTP::GetStatusLines() const {
    std::vector<SxClockLine> lines;
    if (const CSxPtpClock* const master = list_.GetMaster()) {
        const PtpQuality& quality = master->quality;
        const std::string interfaceText = FormatIpAddress(networks_[master->key.interfaceIndex].ip);
        for (const CStringAbbr& text :
             {Variants({"Current: %s sec, Prio %i/%i, Class %i, Acc %s", "Cur: %s s, Prio %i/%i, Class %i"},
                       PtpIntervalText(master->logSyncInterval).c_str(), quality.priority1, quality.priority2,
                       quality.clockClass, AccuracyText(quality.accuracy).c_str()),
              Variants({"Source %s @ I/f %s", "Src %s @ I/f %s"}, FormatIpAddress(master->sourceIp).c_str(),
                       interfaceText.c_str()),
              Variants({"Grandmaster ID: %s", "GM ID: %s", "GM: %s"}, PtpIdentityText(quality.grandmaster).c_str()),
              Variants({"Clock ID: %s", "Clk ID: %s", "Clk: %s"},
                       PtpIdentityText(master->key.clockIdentity).c_str())}) {
            lines.push_back({text, true});
        }
    }
    for (size_t i = 1; i < list_.GetClocks().size(); ++i) lines.push_back(DescribeBackup(list_.GetClocks()[i]));
    for (const Network& network : networks_) {
        for (size_t i = 0; i < kPorts.size(); ++i) {
            if (network.sockets[i].GetErrorText().empty()) continue;
            lines.push_back({Variants({"PTP port %i cannot be opened", "No port %i"}, kPorts[i]), true});
        }
    }
    return lines;
}

SxClockLine CSxClockPTP::DescribeBackup(const CSxPtpClock& clock) const {
    const std::string role = clock.IsFast() ? "Backup: " : "Too slow: ",
                      shortRole = clock.IsFast() ? "Bak: " : "Slow: ";
    const std::string priority = FormatString("Prio %i ", clock.quality.priority1);
    const std::string interval = PtpIntervalText(clock.logSyncInterval) + " sec ";
    const std::string identity = PtpIdentityText(clock.key.clockIdentity);
    const std::string address = FormatIpAddress(networks_[clock.key.interfaceIndex].ip), place = " @ I/f " + address;
    SxClockLine line;
    line.text.Variants = {role + priority + interval + identity + " " + FormatIpAddress(clock.sourceIp) + place,
                          role + priority + interval + identity + place,
                          role + interval + identity + place,
                          shortRole + interval + identity + place,
                          shortRole + identity + place,
                          shortRole + identity + " @ " + address,
                          shortRole + identity};
    return line;
}

}  // namespace aoip
