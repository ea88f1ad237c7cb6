#include "nfguilib/messages/AsyncMessageServer.h"

#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/messages/MessageGate.h"

namespace nfgui {

bool CAsyncMessageServer::Gate::Post(std::function<void()> task) {
    const std::scoped_lock lock(mutex);
    if (!loop) return false;
    loop->Post([gate = shared_from_this(), posted = generation, task = std::move(task)] {
        if (gate->generation == posted) task();
    });
    return true;
}

void CAsyncMessageServer::Gate::SetLoop(platform::CEventLoop* newLoop) {
    const std::scoped_lock lock(mutex);
    loop = newLoop;
    ++generation;
}

CAsyncMessageServer::CAsyncMessageServer() : gate_(std::make_shared<Gate>()) {}

CAsyncMessageServer::~CAsyncMessageServer() {
    CloseForMessages();
}

bool CAsyncMessageServer::PostTask(std::function<void()> task) const {
    return gate_->Post(std::move(task));
}

void CAsyncMessageServer::OpenForMessages() {
    gate_->SetLoop(&Desktop());
}

void CAsyncMessageServer::CloseForMessages() {
    gate_->SetLoop(nullptr);
}

}  // namespace nfgui
