#include "nfcommonlib/net/packages/ClientThread.h"

#include <exception>
#include <stdexcept>
#include <utility>
#include <vector>

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/net/packages/TransportErrors.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfcommonlib/threads/ServerThreadSettings.h"
#include "platform/threads/Clock.h"

namespace SimpleComm {
namespace {

constexpr uint32_t kCallerWaitMs = 50;
constexpr uint32_t kPackageWaitMs = 100;
constexpr uint32_t kQueueWaitMs = 100;
constexpr uint32_t kBatchBytes = 32768;
constexpr uint32_t kLastWordsMs = 2000, kLastWordsPollMs = 5;
constexpr int kSendFreezeLimitMs = 40000;
constexpr int kSendFreezeGraceMs = 80000;

}  // namespace

CClientThread::CClientThread(std::unique_ptr<CClient> client)
    : host_(client->GetHost()), port_(client->GetPort()), receiveThread_("CClientThread::simpleThread", this) {
    SetClient(std::move(client));
}

CClientThread::CClientThread(std::string host, int port, HeaderForm form)
    : host_(std::move(host)), port_(port), form_(form), receiveThread_("CClientThread::simpleThread", this) {}

CClientThread::~CClientThread() {
    Stop();
}

void CClientThread::SetClient(std::unique_ptr<CClient> client) {
    ownedClient_ = std::move(client);
    client_ = ownedClient_.get();
}

bool CClientThread::StartSimpleThread() {
    receiveThread_.SetPriority(serverThreadSettings.transportPriority);
    return receiveThread_.Start() == 0;
}

bool CClientThread::StartSendThread() {
    sendThread_ = std::make_unique<CSimpleThread>("CClientThread::sendThread", this);
    sendThread_->SetPriority(serverThreadSettings.transportPriority);
    sendThread_->SetFreezeLimits(kSendFreezeLimitMs, kSendFreezeGraceMs);
    return sendThread_->Start() == 0;
}

void CClientThread::RequestStop() {
    receiveThread_.RequestStop();
    if (sendThread_) sendThread_->RequestStop();
    if (CClient* const client = client_) client->Shutdown();
}

void CClientThread::Stop() {
    RequestStop();
    receiveThread_.Stop();
    // The receive thread may have connected just now.
    RequestStop();
    if (sendThread_) sendThread_->Stop();
}

bool CClientThread::sendPackage(CPackage& package) {
    if (!sendThread_) {
        CClient* const client = client_;
        return client && client->SendPackage(package);
    }
    bool isIdle = false;  // else the send thread comes by anyway
    {
        const CGrabSimpleMutex guard(&sendMutex_, "CClientThread::sendPackage");
        isIdle = queue_.empty();
        queuedBytes_ += static_cast<uint32_t>(package.GetPayloadSize());
        ++queuedPackages_;
        queue_.emplace_back(package);
    }
    if (isIdle) sendThread_->Wake();
    return true;
}

void CClientThread::ThreadProc(CSimpleThread& thread) {
    if (&thread == &receiveThread_) {
        RunReceiveThread(thread);
    } else {
        RunSendThread(thread);
    }
}

std::unique_ptr<CClient> CClientThread::WaitForCaller(CSimpleThread& thread, std::string& error) {
    platform::CSocket listener = CClient::CreateListener("0.0.0.0", port_, &error);
    if (!listener.IsOpen()) return nullptr;
    while (thread.IsRunning()) {
        platform::NetAddress peer;
        if (!listener.WaitReadable(kCallerWaitMs)) continue;
        platform::CSocket socket = listener.Accept(&peer);
        const std::string host = FormatIpAddress(peer.ip);
        if (!socket.IsOpen()) {
            thread.WaitForStop(kCallerWaitMs);
        } else if (IsClientAllowed(host, peer.port)) {
            auto client =
                std::make_unique<CClient>(std::move(socket), host, peer.port, form_, CClient::Origin::Accepted);
            client->SetProtocol(*protocolOfCallers_);
            return client;
        }
    }
    return nullptr;
}

bool CClientThread::MakeConnection(CSimpleThread& thread) {
    std::string error;
    SetClient(protocolOfCallers_ ? WaitForCaller(thread, error)
                                 : CClient::Connect(host_, port_, form_, &error, &thread));
    // Whoever asked for the stop either found the client and shut it down, or is noticed here.
    if (!thread.IsRunning()) return false;
    if (!client_) {
        OnConnectFailed(error);
        return false;
    }
    if (sendThread_) sendThread_->Wake();
    if (protocolOfCallers_) OnAccepted();
    return true;
}

void CClientThread::Receive(CSimpleThread& thread) {
    CClient& client = *client_;
    while (thread.IsRunning()) {
        const std::unique_ptr<CPackage> package = client.ReceivePackage(kPackageWaitMs);
        if (!package && client.IsEndOfStream()) return;
        if (!package || HandlePackage(*package)) continue;
        // The peer is still told why.
        const platform::TickMs start = platform::TickCount();
        while (queuedPackages_ > 0 && platform::TickCount() - start < kLastWordsMs) {
            if (!thread.WaitForStop(kLastWordsPollMs)) break;
        }
        return;
    }
}

// The connection ends in an orderly way whatever a derived class throws.
template <class Step>
void CClientThread::Guard(Step step) {
    try {
        step();
    } catch (const std::exception& exception) {
        PrintTransportError("Client %s error: %s\n", host_.c_str(), exception.what());
    }
}

void CClientThread::RunReceiveThread(CSimpleThread& thread) {
    bool isConnected = client_ != nullptr;
    Guard([&] {
        if (!isConnected) isConnected = MakeConnection(thread);
        if (isConnected && OnConnected()) Receive(thread);
    });
    if (isConnected) Guard([this] { OnDisconnected(); });
    if (sendThread_) sendThread_->RequestStop();
    finished_ = true;
}

// Small packages that wait together leave together: a stream of audio is 750 of them a second.
void CClientThread::SendQueue(CSimpleThread& thread) {
    std::vector<CPackage*> batch;  // they stay where they are while others are queued
    while (thread.IsRunning()) {
        batch.clear();
        uint32_t bytes = 0;
        {
            const CGrabSimpleMutex guard(&sendMutex_, "CClientThread::sendThreadHandler FetchFront");
            for (CPackage& package : queue_) {
                const auto size = static_cast<uint32_t>(package.GetPayloadSize());
                if (!batch.empty() && bytes + size > kBatchBytes) break;
                batch.push_back(&package);
                bytes += size;
            }
        }
        if (batch.empty()) return;
        if (!client_.load()->SendPackages(batch)) throw std::runtime_error("sendPackage failed");
        const CGrabSimpleMutex guard(&sendMutex_, "CClientThread::sendThreadHandler PopFront");
        queuedBytes_ -= bytes;
        queuedPackages_ -= static_cast<int>(batch.size());
        for (size_t i = 0; i < batch.size(); ++i) queue_.pop_front();
    }
}

void CClientThread::RunSendThread(CSimpleThread& thread) {
    try {
        while (thread.WaitForStop(kQueueWaitMs)) {
            if (client_) SendQueue(thread);
        }
    } catch (const std::exception& exception) {
        // A connection that is being ended cannot send.
        if (!thread.IsRunning()) return;
        if (!client_.load()->HasPeerHungUp()) {
            PrintTransportError("Client %s send thread error: %s\n", host_.c_str(), exception.what());
        }
        DebugPrintf("CClientThread %s send thread error: %s\n%s\n", host_.c_str(), exception.what(),
                    client_.load()->GetLastError().c_str());
        receiveThread_.RequestStop();
        OnSendError();
    }
}

}  // namespace SimpleComm
