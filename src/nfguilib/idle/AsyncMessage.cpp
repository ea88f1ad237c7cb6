#include "nfguilib/idle/AsyncMessage.h"

#include <atomic>
#include <cstdint>
#include <mutex>

#include "nfguilib/messages/MessageGate.h"

namespace nfgui {

struct CAsyncMessageClient::Inbox {
    std::mutex gateMutex;
    std::shared_ptr<CAsyncMessageServer::Gate> gate;
    std::recursive_mutex handlerMutex;  // held while the handler runs
    std::atomic<uint64_t> generation{0};
};

void CAsyncMessageServer::AsyncMessageClientDestroying(CAsyncMessageClient& client) {
    ++client.inbox_->generation;
    const std::scoped_lock waitForHandler(client.inbox_->handlerMutex);
}

CAsyncMessageClient::CAsyncMessageClient() : inbox_(std::make_shared<Inbox>()) {}

CAsyncMessageClient::~CAsyncMessageClient() {
    SetServer(nullptr);
}

void CAsyncMessageClient::SetServer(CAsyncMessageServer* server) {
    {
        const std::scoped_lock lock(inbox_->gateMutex);
        inbox_->gate = server ? server->gate_ : nullptr;
    }
    if (!server) CAsyncMessageServer::AsyncMessageClientDestroying(*this);
}

bool CAsyncMessageClient::Post(std::unique_ptr<CAsyncMessage> message) {
    const std::shared_ptr<CAsyncMessage> shared = std::move(message);
    const std::scoped_lock lock(inbox_->gateMutex);
    return inbox_->gate && inbox_->gate->Post([this, inbox = inbox_, posted = inbox_->generation.load(), shared] {
        const std::scoped_lock running(inbox->handlerMutex);
        if (inbox->generation == posted) OnAsyncMessage(*shared);
    });
}

}  // namespace nfgui
