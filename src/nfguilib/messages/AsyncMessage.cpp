#include "nfguilib/messages/AsyncMessage.h"

#include <atomic>
#include <cstdint>
#include <mutex>

#include "desktop/Desktop.h"
#include "nfguilib/messages/GuiSession.h"

// Messages wait in the loop's own queue. Each carries the generation of its server and of its client from when it was
// posted, and is delivered only if both are still the same; so nobody has to search a queue.
namespace nfgui {

struct CAsyncMessageServer::Gate : std::enable_shared_from_this<Gate> {
    bool Post(std::function<void()> task) {
        const std::scoped_lock lock(mutex);
        if (!loop) return false;
        loop->Post([gate = shared_from_this(), posted = generation, task = std::move(task)] {
            if (gate->generation == posted) task();
        });
        return true;
    }

    void SetLoop(platform::CEventLoop* newLoop) {
        const std::scoped_lock lock(mutex);
        loop = newLoop;
        ++generation;
    }

    std::mutex mutex;
    platform::CEventLoop* loop = nullptr;
    uint64_t generation = 0;  // written on the GUI thread only, which may therefore read it without the lock
};

struct CAsyncMessageClient::Inbox {
    std::mutex gateMutex;
    std::shared_ptr<CAsyncMessageServer::Gate> gate;
    std::recursive_mutex handlerMutex;  // held while the handler runs
    std::atomic<uint64_t> generation{0};
};

CAsyncMessageServer::CAsyncMessageServer() : gate_(std::make_shared<Gate>()) {}

CAsyncMessageServer::~CAsyncMessageServer() {
    CloseForMessages();
}

bool CAsyncMessageServer::PostTask(std::function<void()> task) const {
    return gate_->Post(std::move(task));
}

void CAsyncMessageServer::AsyncMessageClientDestroying(CAsyncMessageClient& client) {
    ++client.inbox_->generation;
    const std::scoped_lock waitForHandler(client.inbox_->handlerMutex);
}

void CAsyncMessageServer::OpenForMessages() {
    gate_->SetLoop(&Desktop());
}

void CAsyncMessageServer::CloseForMessages() {
    gate_->SetLoop(nullptr);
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
