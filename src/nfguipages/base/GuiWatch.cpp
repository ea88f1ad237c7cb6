#include "nfguipages/base/GuiWatch.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfObjectServer.h"

// Every handler is called through a copy, since it may delete the watcher that holds it.
namespace nfgui {

CGuiParameterWatch::CGuiParameterWatch(Handler handler, const char* name, bool isWidget)
    : handler_(std::move(handler)), name_(name), isWidget_(isWidget) {}

void CGuiParameterWatch::Watch(CNfParameter* parameter) {
    if (!parameter || std::ranges::count(watched_, parameter) > 0) return;
    watched_.push_back(parameter);
    parameter->AddCallback(this);
}

void CGuiParameterWatch::Stop() {
    for (CNfParameter* const parameter : std::exchange(watched_, {})) parameter->RemoveCallback(this);
    const std::scoped_lock lock(mutex_);
    waiting_.clear();
    relay_.DropPending();
}

// Commands are never merged. What precedes a change is left out, since it would come after it.
void CGuiParameterWatch::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (!parameter || kind == NfKind::BeforeChange || kind == NfKind::BeforeClientChange) return;
    const Notice notice{parameter, kind};
    const std::scoped_lock lock(mutex_);
    if (kind != NfKind::Command && std::ranges::find(waiting_, notice) != waiting_.end()) return;
    waiting_.push_back(notice);
    relay_.PostTask([this] { DeliverOldest(); });
}

void CGuiParameterWatch::DeliverOldest() {
    std::unique_lock lock(mutex_);
    const Notice notice = waiting_.front();
    waiting_.pop_front();
    lock.unlock();
    std::function{handler_}(*notice.parameter, notice.kind);
}

// --- Cores -----------------------------------------------------------------------------------------------------------

void CGuiCoreWatch::Watch(CNfCoreDescriptor* core) {
    if (core_) core_->callbacks.RemoveCallback(this);
    relay_.DropPending();
    core_ = core;
    if (core_) core_->callbacks.AddCallback(this);
}

void CGuiCoreWatch::OnCoreDescriptorEvent(CNfParameterCallback*, CNfCoreDescriptor*, int kind) {
    relay_.PostTask([handler = handler_, kind] { handler(kind); });
}

// --- Trees -----------------------------------------------------------------------------------------------------------

CGuiTreeWatch::CGuiTreeWatch(CNfObjectClient& target) : target_(target) {}

void CGuiTreeWatch::Watch(CNfObjectServer* tree) {
    if (tree_) tree_->UnregisterClient(this);
    relay_.DropPending();
    tree_ = tree;
    if (tree_) tree_->RegisterClient(this);
}

template <class Operation, class... Arguments>
void CGuiTreeWatch::Forward(Operation operation, const Arguments&... arguments) {
    relay_.PostTask([target = &target_, operation, arguments...] { (target->*operation)(arguments...); });
}

void CGuiTreeWatch::OnConnectionLost() {
    Forward(&CNfObjectClient::OnConnectionLost);
}

void CGuiTreeWatch::OnInstanceTitleChanged(int instance, const CNfTitle& title) {
    Forward(&CNfObjectClient::OnInstanceTitleChanged, instance, title);
}

void CGuiTreeWatch::OnCoreTitleChanged(int instance, int core, const CNfTitle& title) {
    Forward(&CNfObjectClient::OnCoreTitleChanged, instance, core, title);
}

void CGuiTreeWatch::OnVisListTitleChanged(int list, const CNfTitle& title) {
    Forward(&CNfObjectClient::OnVisListTitleChanged, list, title);
}

void CGuiTreeWatch::OnAudioListTitleChanged(int list, const CNfTitle& title) {
    Forward(&CNfObjectClient::OnAudioListTitleChanged, list, title);
}

void CGuiTreeWatch::OnAudioSetTitleChanged(CNfAudioSet* set) {
    Forward(&CNfObjectClient::OnAudioSetTitleChanged, set);
}

void CGuiTreeWatch::OnAudioSetMetadataChanged(CNfAudioSet* set) {
    Forward(&CNfObjectClient::OnAudioSetMetadataChanged, set);
}

void CGuiTreeWatch::OnAudioSetStatusChanged(CNfAudioSet* set) {
    Forward(&CNfObjectClient::OnAudioSetStatusChanged, set);
}

void CGuiTreeWatch::OnVisGraphDataListTitleChanged(CNfVis* vis, int list) {
    Forward(&CNfObjectClient::OnVisGraphDataListTitleChanged, vis, list);
}

// --- Files -----------------------------------------------------------------------------------------------------------

bool CGuiFileWatch::Watch(CNfFileTransfer& service) {
    Stop();
    if (service.AddClient(this)) service_ = &service;
    return service_ != nullptr;
}

void CGuiFileWatch::Stop() {
    if (service_) std::exchange(service_, nullptr)->RemoveClient(this);
    relay_.DropPending();
}

void CGuiFileWatch::DeliverFile(const std::string& name, CNfFileTransferJob& job) {
    relay_.PostTask([handler = handler_, name, job]() mutable { handler(name, job); });
}

}  // namespace nfgui
