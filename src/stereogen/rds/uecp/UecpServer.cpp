#include "stereogen/rds/uecp/UecpServer.h"

#include <algorithm>
#include <array>
#include <cctype>
#include <optional>
#include <utility>

#include "nfcommonlib/logs/EventWarnings.h"
#include "platform/net/StreamOptions.h"
#include "platform/text/TextCodec.h"
#include "platform/threads/Clock.h"
#include "stereogen/base/StGenLastError.h"
#include "stereogen/rds/RdsInterface.h"
#include "stereogen/rds/uecp/UecpElements.h"
#include "stereogen/rds/uecp/UecpLinkState.h"

namespace {

constexpr uint32_t kRetryMs = 5000;
constexpr uint32_t kNoDescriptorsPauseMs = 100;
constexpr size_t kMostCallers = 8;
constexpr size_t kChunkBytes = 65536;  // a whole datagram

bool Matches(const std::array<UecpLinkState::Address, kUecpAddresses>& own, int sent) {
    bool anyUsed = false;
    for (const auto& [used, address] : own) {
        if (!used) continue;
        anyUsed = true;
        if (address == 0 || sent == 0 || address == sent) return true;
    }
    return !anyUsed;
}

// Or nothing yet. It may be the beginning of a command, while any other text that a caller leaves is a line.
bool IsWord(std::span<const uint8_t> text) {
    return std::ranges::all_of(text, [](uint8_t byte) { return std::isalnum(byte) != 0; });
}

}  // namespace

UecpServer::UecpServer(int slot, UecpTransport transport, uint16_t port, UecpLinkState& link, RdsGenerator& rds,
                       uint32_t affinityMask)
    : slot_(slot), transport_(transport), port_(port), affinityMask_(affinityMask), link_(link), rds_(rds) {
    const auto body = [this] {
        // A fault costs the connection, not the server.
        while (!StGenGuardThread("UECP Server", [this] { Run(); })) {
            ClosePort();
            link_.slots[slot_].connected = false;
            wake_.Wait(kRetryMs);
        }
        ClosePort();
    };
    if (!thread_.Start("UECP Server", body)) StGenSetLastError("UECP server thread not started");
}

UecpServer::~UecpServer() {
    Stop();
}

void UecpServer::SignalStop() {
    stop_ = true;
    wake_.Set();
}

void UecpServer::Stop() {
    SignalStop();
    thread_.Join();
}

void UecpServer::Close() {
    Stop();
    const bool wasConnected = link_.slots[slot_].connected;
    link_.slots[slot_].connected = false;
    if (wasConnected) ReturnToStoredSettings();
    link_.slots[slot_].messageCount = 0;
}

void UecpServer::Run() {
    if (affinityMask_ != kAllProcessors) platform::SetThreadAffinity(platform::CurrentThreadId(), affinityMask_);
    for (bool isTold = false; !stop_ && !OpenPort(); wake_.Wait(kRetryMs)) {
        if (std::exchange(isTold, true)) continue;
        CEventWarnings().Warn("UECP: port %i cannot be opened. Another program may use it; it is tried again.", port_);
    }
    while (!stop_) {
        const bool hasRest = lines_.HasRest() ||
                             std::ranges::any_of(callers_, [](const Caller& caller) { return !caller.heard.empty(); });
        const bool woken = wake_.Wait(hasRest ? link_.unendedLineMs : platform::kForever);
        if (stop_) break;
        if (!woken) EndLine();
        if (transport_ == UecpTransport::Udp) {
            ReceiveDatagrams();
        } else {
            if (client_.IsOpen()) ReceiveFromClient();
            HearCallers(!woken);
            AcceptCaller();
            link_.slots[slot_].connected = client_.IsOpen() || !callers_.empty();
        }
    }
}

void UecpServer::ClosePort() {
    while (!callers_.empty()) DropCaller(callers_.begin());
    for (platform::CSocket* socket : {&client_, &portSocket_}) {
        if (socket->IsOpen()) wake_.Detach(*socket);
        socket->Close();
    }
}

bool UecpServer::OpenPort() {
    const bool isUdp = transport_ == UecpTransport::Udp;
    platform::CSocket socket;
    const bool ok = socket.Open(isUdp ? platform::CSocket::Kind::Udp : platform::CSocket::Kind::Tcp) &&
                    socket.Bind({.ip = 0, .port = port_}) && (isUdp || socket.Listen(4));
    if (!ok || !wake_.Attach(socket, platform::kReadable)) return false;
    if (isUdp) socket.SetBroadcast(true);
    socket.SetBlocking(false);
    portSocket_ = std::move(socket);
    return true;
}

void UecpServer::AcceptCaller() {
    platform::NetAddress peer;
    platform::CSocket newest = portSocket_.Accept(&peer);
    if (!newest.IsOpen()) {
        // Out of descriptors, the caller stays in line and would wake this thread without end.
        if (portSocket_.GetLastError() != platform::socket_error::kWouldBlock) platform::SleepMs(kNoDescriptorsPauseMs);
        return;
    }
    if (link_.mayConnect && !link_.mayConnect(peer.ip)) return;
    if (callers_.size() >= kMostCallers) {
        const auto silent = std::ranges::find_if_not(callers_, platform::HasPeerSpoken, &Caller::socket);
        DropCaller(silent == callers_.end() ? callers_.begin() : silent);
    }
    newest.SetBlocking(false);
    newest.SetKeepAlive(true);
    wake_.Attach(newest, platform::kReadable);
    callers_.push_back({std::move(newest), {GetProtocol(), peer.ip}});
}

void UecpServer::DropCaller(std::list<Caller>::iterator caller) {
    wake_.Detach(caller->socket);
    callers_.erase(caller);
}

void UecpServer::HearCallers(bool hasPaused) {
    constexpr uint8_t kLineEnd[] = {'\n'};
    std::array<uint8_t, 4096> buffer;
    for (auto next = callers_.begin(); next != callers_.end();) {
        const auto caller = next++;
        auto& [socket, check, heard] = *caller;
        const int received = socket.Receive(buffer);
        const bool isQuiet = received < 0 && socket.GetLastError() == platform::socket_error::kWouldBlock;
        const bool hasLeft = received <= 0 && !isQuiet;
        std::span<const uint8_t> bytes = std::span(buffer).first(static_cast<size_t>(std::max(received, 0)));
        if ((hasLeft || (isQuiet && hasPaused)) && !IsWord(heard)) bytes = kLineEnd;
        heard.insert(heard.end(), bytes.begin(), bytes.end());
        const bool isOurs = check.Admit(bytes);
        if (isOurs && check.IsSure()) {
            ReplaceClient(*caller);
            callers_.erase(caller);
        } else if (!isOurs || hasLeft) {
            DropCaller(caller);
        }
    }
}

void UecpServer::ReplaceClient(Caller& newest) {
    if (client_.IsOpen()) ReceiveFromClient();
    EndLine();  // of the client before it
    if (client_.IsOpen()) {
        wake_.Detach(client_);
        client_.Close();
    }
    client_ = std::move(newest.socket);
    check_ = std::move(newest.check);
    frames_.Reset();
    TakeBytes(newest.heard);
}

void UecpServer::ReceiveFromClient() {
    uint8_t buffer[4096];
    const int received = client_.Receive(buffer);
    if (received > 0) {
        const std::span bytes(buffer, static_cast<size_t>(received));
        if (check_->Admit(bytes)) return TakeBytes(bytes);
        lines_ = {};  // what came before belongs to it
        EndClient();
    } else if (received == 0 || client_.GetLastError() != platform::socket_error::kWouldBlock) {
        EndLine();
        EndClient();
    }
}

void UecpServer::ReceiveDatagrams() {
    std::vector<uint8_t> buffer(kChunkBytes);
    platform::NetAddress peer;
    for (int received; !stop_ && (received = portSocket_.ReceiveFrom(buffer, &peer)) >= 0;) {
        if (link_.mayConnect && !link_.mayConnect(peer.ip)) continue;
        TakeBytes(AdmitDatagram(GetProtocol(), peer.ip, std::span(buffer).first(received)));
        EndLine();
        link_.slots[slot_].connected = link_.slots[slot_].messageCount > 0;
    }
}

const WireProtocol& UecpServer::GetProtocol() const {
    return link_.slots[slot_].textMode ? kUecpText : kUecpFrames;
}

void UecpServer::EndClient() {
    wake_.Detach(client_);
    client_.Close();
    link_.slots[slot_].connected = false;
    ReturnToStoredSettings();
}

// When automation is gone altogether and the operator wants it so.
void UecpServer::ReturnToStoredSettings() {
    const bool othersConnected = std::any_of(link_.slots.begin(), link_.slots.end(),
                                             [](const UecpLinkState::Slot& slot) { return slot.connected; });
    if (!link_.useStoredOnDrop || othersConnected) return;
    StGen_ApplyStoredSettings(rds_);
}

void UecpServer::TakeBytes(std::span<const uint8_t> bytes) {
    if (link_.slots[slot_].textMode) {
        lines_.Read(bytes, [this](std::string_view line) { TakeLine(line); });
    } else {
        frames_.Read(bytes, [this](std::span<const uint8_t> stuffed) { TakeFrame(stuffed); });
    }
}

void UecpServer::CountMessage() {
    auto& count = link_.slots[slot_].messageCount;
    count = count + 1;
}

void UecpServer::EndLine() {
    lines_.End([this](std::string_view line) { TakeLine(line); });
}

void UecpServer::TakeLine(std::string_view line) {
    CountMessage();
    commands_.Apply(rds_, platform::DropByteOrderMark(line));  // some senders begin with one
}

void UecpServer::TakeFrame(std::span<const uint8_t> stuffed) {
    const std::optional<UecpFrame> frame = DecodeUecpFrame(stuffed);
    if (!frame) return;
    if (link_.filterOn && !(Matches(link_.sites, frame->site) && Matches(link_.encoders, frame->encoder))) return;
    std::span<const uint8_t> rest = frame->message;
    while (!rest.empty()) {
        CountMessage();
        const int length = UecpApplyElement(rds_, link_, rest);
        if (length == 0) break;
        rest = rest.subspan(length);
    }
}

std::unique_ptr<UecpServer> StGen_UecpStart(int slot, UecpTransport transport, uint16_t port, UecpLinkState& link,
                                            RdsGenerator& rds, uint32_t affinityMask) {
    return std::make_unique<UecpServer>(slot, transport, port, link, rds, affinityMask);
}

void StGen_UecpSignalStop(UecpServer& server) {
    server.SignalStop();
}
void StGen_UecpStop(UecpServer& server) {
    server.Stop();
}

void StGen_UecpClose(std::unique_ptr<UecpServer>& server) {
    if (server) server->Close();
    server.reset();
}
