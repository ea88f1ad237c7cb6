#include "aoip/send/SxSendSocket.h"

#include <utility>

#include "nfcommonlib/system/settings/RegistryHandler.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/net/DatagramOptions.h"

namespace aoip {

namespace {

constexpr int kTimeToLive = 64;
constexpr int kSmallPacketDscp = 48, kLargePacketDscp = 46;

// Small packets come often and tolerate the least waiting.
int ChooseDscp(size_t rtpBytes) {
    constexpr size_t kLargestSmallPacket = 256;
    return rtpBytes <= kLargestSmallPacket ? kSmallPacketDscp : kLargePacketDscp;
}

uint16_t InternetChecksum(Bytes header) {
    uint32_t sum = 0;
    for (size_t i = 0; i < header.size(); i += 2) sum += ReadField<uint16_t>(header, i);
    while (sum > 0xFFFF) sum = (sum & 0xFFFF) + (sum >> 16);
    return static_cast<uint16_t>(~sum);
}

}  // namespace

void WriteRawHeaders(std::span<uint8_t> datagram, uint32_t sourceIp, Endpoint destination, uint16_t sequence) {
    constexpr size_t kIpBytes = 20;
    constexpr uint8_t kVersionAndLength = 0x45, kUdp = 17;
    const std::span<uint8_t> ip = datagram.first(kIpBytes), udp = datagram.subspan(kIpBytes);
    std::fill_n(datagram.begin(), kRawHeaderBytes, 0);
    ip[0] = kVersionAndLength;
    ip[1] = static_cast<uint8_t>(ChooseDscp(datagram.size() - kRawHeaderBytes) << 2);
    WriteField<uint16_t>(ip, 2, datagram.size());
    WriteField<uint16_t>(ip, 4, sequence);
    ip[8] = kTimeToLive;
    ip[9] = kUdp;
    WriteField<uint32_t>(ip, 12, sourceIp);
    WriteField<uint32_t>(ip, 16, destination.ip);
    WriteField<uint16_t>(ip, 10, InternetChecksum(ip));
    WriteField<uint16_t>(udp, 0, destination.port);
    WriteField<uint16_t>(udp, 2, destination.port);
    WriteField<uint16_t>(udp, 4, udp.size());
}

int ReadRegistrySwitch(const char* name, int whenMissing) {
    int32_t value = whenMissing;
    CRegistryHandler::ReadDwordAt(platform::RegistryRoot::LocalMachine, "SOFTWARE\\ZiVudidu", name, value);
    return value;
}

void CSxSendSocket::Configure(const SxSendSocketSetup& setup) {
    setup_ = setup;
    setup_.prefersRaw = ReadRegistrySwitch("allow_rawmode", setup.prefersRaw) != 0;
    delayed_.reserve(kMaxDatagramBytes);
    SetUpThrottle(throttle_, setup.name + " packet problem");
    packetRate_.Start(250, 10, 2);
}

std::string CSxSendSocket::GetLogName() const {
    return setup_.name + " " + FormatChannelText(destination_, setup_.kind);
}

// --- Opening ---

bool CSxSendSocket::OpenSocket(uint32_t interfaceIp, std::string& errorText, int bufferBytes) {
    errorText.clear();
    if (interfaceIp != interfaceIp_) loggedOutcome_.clear();
    Close();
    interfaceIp_ = interfaceIp;
    bufferBytes_ = bufferBytes;
    if (interfaceIp == 0) return false;
    if (!socket_.Open(platform::CSocket::Kind::Udp)) {
        errorText = FormatString("Could not create socket : %d", lastError_ = socket_.GetLastError());
        DebugPrintf("CSxSendSocket::OpenSocket %s ERROR: %s\n", FormatAddressText(destination_, interfaceIp).c_str(),
                    errorText.c_str());
        LogOutcome(kLogError, FormatString("SxSend %s OpenSocket: %s", GetLogName().c_str(), errorText.c_str()));
        return false;
    }
    isRaw_ = setup_.prefersRaw && platform::MakeRawSender(socket_);
    socket_.SetBlocking(false);
    socket_.SetBufferSizes(bufferBytes, 0);
    socket_.SetMulticastSend(interfaceIp, kTimeToLive, true);
    platform::SetTimeToLive(socket_, kTimeToLive);
    JoinOwnGroup();
    LogOutcome(kLogInfo,
               "SxSend " + setup_.name + (isRaw_ ? " RAW socket opened." : " standard socket opened. bQwave=1"));
    return true;
}

// While a network is dead, its sockets are opened anew every minute.
void CSxSendSocket::LogOutcome(int level, const std::string& line) {
    if (std::exchange(loggedOutcome_, line) != line) log_.Log(level, "%s", line.c_str());
}

void CSxSendSocket::Reopen(bool force) {
    std::string errorText;
    if (force || !socket_.IsOpen()) OpenSocket(interfaceIp_, errorText, bufferBytes_);
}

void CSxSendSocket::Close() {
    flow_.Remove();
    socket_.Close();
    returnSocket_.Close();
    interfaceIp_ = 0;
    markedDscp_ = -1;
    errors_ = 0;
    hasSent_ = false;
}

void CSxSendSocket::SetDestination(const EndpointPair& wanted) {
    const Endpoint destination{wanted.ip, wanted.port == 0 ? kDefaultRtpPort : wanted.port};
    if (destination == destination_) return;
    packetRate_.Reset();
    if (std::exchange(destination_, destination).ip == destination.ip) return;
    log_.Log(kLogInfo, "SxSend %s: Channel %s", setup_.name.c_str(),
             FormatChannelText(destination, setup_.kind).c_str());
    JoinOwnGroup();
}

// Without a port of its own the socket is a member and receives nothing.
void CSxSendSocket::JoinOwnGroup() {
    returnSocket_.Close();
    if (!socket_.IsOpen() || !IsMulticast(destination_.ip)) return;
    const bool isCreated = returnSocket_.Open(platform::CSocket::Kind::Udp);
    if (isCreated && returnSocket_.JoinMulticast(destination_.ip, interfaceIp_)) return;
    const std::string error = FormatString(
        isCreated ? "SxSend return IP_ADD_MEMBERSHIP failed: %d" : "SxSend Could not create return socket : %d",
        returnSocket_.GetLastError());
    log_.Log(kLogError, "SxSend %s OpenReturnSocket: %s", GetLogName().c_str(), error.c_str());
    returnSocket_.Close();
}

// --- Sending ---

bool CSxSendSocket::Send(std::span<uint8_t> datagram, uint16_t sequence) {
    if (!IsOpen()) return false;
    MarkPriority(datagram.size() - kRawHeaderBytes);
    if (isRaw_) WriteRawHeaders(datagram, interfaceIp_, destination_, sequence);
    ReleaseDelayedPacket(sequence);
    if (!Impair(datagram, sequence) && !Transmit(datagram)) {
        log_.LogThrottled(throttle_, kLogWarning, "%s Send Error", GetLogName().c_str());
        return false;
    }
    packetRate_.AddSamples(1);
    lastSend_.Set(platform::TickCount());
    hasSent_ = true;
    return true;
}

void CSxSendSocket::MarkPriority(size_t rtpBytes) {
    const int dscp = ChooseDscp(rtpBytes);
    if (std::exchange(markedDscp_, dscp) == dscp) return;
    socket_.SetTypeOfService(dscp, 0);
    flow_.Assign(socket_, destination_, dscp == kSmallPacketDscp ? CQwaveFlow::kControl : CQwaveFlow::kAudioVideo);
}

bool CSxSendSocket::Transmit(Bytes datagram) {
    if (!isRaw_) datagram = datagram.subspan(kRawHeaderBytes);
    if (socket_.SendTo(datagram, destination_) == std::ssize(datagram)) return true;
    lastError_ = socket_.GetLastError();
    lastErrorTime_.Set(platform::TickCount());
    if (hasSent_) ++errors_;
    return false;
}

// True when the packet is not to leave now.
bool CSxSendSocket::Impair(Bytes datagram, uint16_t sequence) {
    if (packetsToDrop_ > 0) {
        --packetsToDrop_;
        log_.Log(kLogInfo, "%s Dropping Seq %i by user request", GetLogName().c_str(), sequence);
        return true;
    }
    if (delayRequest_ <= 0) return false;
    delayLeft_ = delayRequest_.exchange(0);
    delayed_.assign(datagram.begin(), datagram.end());
    delayedSequence_ = sequence;
    log_.Log(kLogInfo, "%s Delaying Seq %i for %i packets by user request", GetLogName().c_str(), sequence, delayLeft_);
    return true;
}

void CSxSendSocket::ReleaseDelayedPacket(uint16_t sequence) {
    if (delayLeft_ <= 0 || --delayLeft_ > 0) return;
    if (Transmit(delayed_)) {
        log_.Log(kLogInfo, "%s Delayed Seq %i sent at seq %i", GetLogName().c_str(), delayedSequence_, sequence);
    } else {
        log_.Log(kLogWarning, "%s Send Error - Delayed Seq %i failed to send at seq %i", GetLogName().c_str(),
                 delayedSequence_, sequence);
    }
}

// --- Status ---

CSxSendSocket::Status CSxSendSocket::GetStatus() const {
    const TickMs now = platform::TickCount();
    return {.errors = errors_,
            .lastError = lastError_,
            .packetRate = packetRate_.GetRate(),
            .hasRecentError = lastErrorTime_.IsYoungerThan(now, kProblemShownMs),
            .isSending = IsOpen() && lastSend_.IsYoungerThan(now, kStreamTimeoutMs)};
}

void CSxSendSocket::ResetCounters() {
    errors_ = lastError_ = 0;
    lastErrorTime_.Clear();
    packetRate_.Reset();
}

}  // namespace aoip
