#include "newframeworklib/tree/NfObjectServer.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <thread>
#include <utility>

#include "newframeworklib/params/NfLocks.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/threads/Clock.h"

namespace {

constexpr uint32_t kNoticeIntervalMs = 125;

// Only the texts: identifier and values stay those of the object. One without an identifier keeps the name by which
// settings know it.
void CopyTexts(CNfTitle& to, const CNfTitle& from) {
    const CNfTextGuard guard("CopyTexts");
    to.first.Identifier = to.first.GetIdentifier();
    to.first.Variants = from.first.Variants;
    to.second.Variants = from.second.Variants;
}

CNfTitle CopyOf(const CNfTitle& title) {
    const CNfTextGuard guard("CopyOf");
    return title;
}

}  // namespace

// The notices that wait, and the thread that delivers them. Every block gets its settings here, so the fault of one
// ends only its own notice.
class CNfObjectServer::Maintenance : public CSimpleThreadHandler {
public:
    explicit Maintenance(CNfObjectServer& tree)
        : clientLock("CNfObjectServer::clients"), tree_(tree), thread_("CNfObjectServer::maintenancethread", this) {}
    ~Maintenance() override { thread_.Stop(); }

    void Queue(CNfParameterCallback* target, int kind) {
        const std::lock_guard guard(lock_);
        const Notice notice{target, kind};
        if (std::find(notices_.begin(), notices_.end(), notice) == notices_.end()) notices_.push_back(notice);
    }

    void DeliverAll() {
        std::unique_lock guard(lock_);
        while (!notices_.empty()) {
            const Notice notice = notices_.front();
            notices_.pop_front();
            running_.push_back({notice.target, std::this_thread::get_id()});
            guard.unlock();
            RunGuarded([&notice] { notice.target->NfParameterCallback(nullptr, nullptr, notice.kind, nullptr); });
            guard.lock();
            const auto isThis = [&](const Running& r) {
                return r.target == notice.target && r.thread == std::this_thread::get_id();
            };
            running_.erase(std::find_if(running_.begin(), running_.end(), isThis));
            delivered_.notify_all();
        }
    }

    void Remove(CNfParameterCallback* target) {
        std::unique_lock guard(lock_);
        std::erase_if(notices_, [target](const Notice& notice) { return notice.target == target; });
        delivered_.wait(guard, [&] {
            return std::none_of(running_.begin(), running_.end(), [&](const Running& r) {
                return r.target == target && r.thread != std::this_thread::get_id();
            });
        });
    }

    void ThreadProc(CSimpleThread& thread) override {
        while (thread.WaitForStop(kNoticeIntervalMs)) {
            DeliverAll();
            RunGuarded([this] { tree_.OnMaintenance(); });
        }
    }

    CSimpleThread& GetThread() { return thread_; }

    CRWLock clientLock;

private:
    struct Notice {
        CNfParameterCallback* target;
        int kind;
        bool operator==(const Notice&) const = default;
    };
    struct Running {
        CNfParameterCallback* target;
        std::thread::id thread;
    };

    CNfObjectServer& tree_;
    std::mutex lock_;
    std::condition_variable delivered_;
    std::deque<Notice> notices_;
    std::vector<Running> running_;
    CSimpleThread thread_;
};

CNfObjectServer::CNfObjectServer()
    : maintenance_(std::make_unique<Maintenance>(*this)),
      clients_(maintenance_->clientLock),
      timeOffset_(GetTimeOrigin()) {}

CNfObjectServer::~CNfObjectServer() {
    maintenance_->GetThread().Stop();
    DestroyParameters();
}

// --- The thread ------------------------------------------------------------------------------------------------------

void CNfObjectServer::StartMaintenanceThread() {
    maintenance_->GetThread().Start();
}
void CNfObjectServer::SignalMaintenanceThread() {
    maintenance_->GetThread().RequestStop();
}
void CNfObjectServer::StopMaintenanceThread() {
    maintenance_->GetThread().Stop();
}
void CNfObjectServer::Refresh() {
    maintenance_->GetThread().Wake();
}

void CNfObjectServer::QueueNotice(CNfParameterCallback* target, int kind) {
    if (target) maintenance_->Queue(target, kind);
}
void CNfObjectServer::RemoveNotices(CNfParameterCallback* target) {
    maintenance_->Remove(target);
}
void CNfObjectServer::ForceParameterUpdate() {
    maintenance_->DeliverAll();
}

uint32_t CNfObjectServer::GetSyncedTickCount() const {
    const uint32_t time = platform::TickCount() - timeOffset_;
    return time != 0 ? time : 1;
}
void CNfObjectServer::SetTimeOffset(uint32_t offset) {
    timeOffset_ = offset;
}

// --- Clients ---------------------------------------------------------------------------------------------------------

void CNfObjectServer::RegisterClient(CNfObjectClient* client) {
    clients_.Add(client);
}
void CNfObjectServer::UnregisterClient(CNfObjectClient* client) {
    clients_.Remove(client);
}

void CNfObjectServer::NotifyObjectClients(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) {
    clients_.ForEach([&](CNfObjectClient* client) {
        if (client != source) client->NfParameterCallback(source, parameter, kind, data);
    });
}

void CNfObjectServer::NotifyConnectionLost() {
    clients_.ForEach([](CNfObjectClient* client) { client->OnConnectionLost(); });
}

void CNfObjectServer::UpdateInstanceTitle(int instance, const CNfTitle& title) {
    Instance* const found = FindInstance(instance);
    if (!found) return;
    CopyTexts(found->descriptor.title, title);
    const CNfTitle copy = CopyOf(found->descriptor.title);
    clients_.ForEach([&](CNfObjectClient* client) { client->OnInstanceTitleChanged(instance, copy); });
}

void CNfObjectServer::UpdateCoreTitle(int instance, int core, const CNfTitle& title) {
    Core* const found = FindCore(instance, core);
    if (!found) return;
    CopyTexts(found->title, title);
    if (found->descriptor) CopyTexts(found->descriptor->title, title);
    const CNfTitle copy = CopyOf(found->title);
    clients_.ForEach([&](CNfObjectClient* client) { client->OnCoreTitleChanged(instance, core, copy); });
}

void CNfObjectServer::UpdateVisListTitle(int list, const CStringAbbr& title) {
    if (!SetVisListTitle(list, title)) return;
    clients_.ForEach([&](CNfObjectClient* client) { client->OnVisListTitleChanged(list, title); });
}

void CNfObjectServer::UpdateAudioListTitle(int list, const CStringAbbr& title) {
    if (!SetAudioListTitle(list, title)) return;
    clients_.ForEach([&](CNfObjectClient* client) { client->OnAudioListTitleChanged(list, title); });
}

void CNfObjectServer::UpdateVisGraphDataListTitle(CNfVis* vis, int list) {
    clients_.ForEach([&](CNfObjectClient* client) { client->OnVisGraphDataListTitleChanged(vis, list); });
}

void CNfObjectServer::OnAudioSetTitleChanged(CNfAudioSet* set) {
    clients_.ForEach([set](CNfObjectClient* client) { client->OnAudioSetTitleChanged(set); });
}
void CNfObjectServer::OnAudioSetMetadataChanged(CNfAudioSet* set) {
    clients_.ForEach([set](CNfObjectClient* client) { client->OnAudioSetMetadataChanged(set); });
}
void CNfObjectServer::OnAudioSetStatusChanged(CNfAudioSet* set) {
    clients_.ForEach([set](CNfObjectClient* client) { client->OnAudioSetStatusChanged(set); });
}

// --- Changes ---------------------------------------------------------------------------------------------------------

void CNfObjectServer::BeforeClientChange(CNfParameter* parameter, CNfParameterCallback*, int setFlags) {
    // An update from the engine brings its own stored values.
    if (IsMirror() && (setFlags & NF_FORCE)) return;
    CNfCoreDescriptor* const descriptor = FindCoreDescriptor(parameter->instance, parameter->core);
    if (!descriptor || parameter == descriptor->presetName) return;
    const std::vector<CNfParameter*> changed = descriptor->KeepBackup();
    if (IsMirror()) return;
    for (CNfParameter* const backedUp : changed) NotifyObjectClients(descriptor, backedUp, NfKind::Changed, nullptr);
}

void CNfObjectServer::OnClientChange(CNfParameter* parameter) {
    CNfCoreDescriptor* const descriptor = FindCoreDescriptor(parameter->instance, parameter->core);
    if (descriptor && parameter != descriptor->presetName && !IsMirror()) descriptor->NoteChange();
}

void CNfObjectServer::AfterChange(CNfParameter* parameter, CNfParameterCallback* sender, int kind) {
    CNfCoreDescriptor* const descriptor = FindCoreDescriptor(parameter->instance, parameter->core);
    if (descriptor && parameter == descriptor->presetName) {
        descriptor->OnPresetNameChanged();
    } else if (descriptor && kind == NfKind::ClientChanged && !IsMirror() && parameter->IsPresetParameter()) {
        descriptor->MarkName();
    }
    CNfParameterCallback* const owner = parameter->GetOwner();
    const bool isReadout = parameter->controlType == nftext || parameter->controlType == nfalarm;
    if (owner && owner != sender && !isReadout && !IsMirror() && noticesOpen_) QueueNotice(owner, kind);
}

// --- Cores -----------------------------------------------------------------------------------------------------------

int CNfObjectServer::GetInstanceCount() {
    return static_cast<int>(instances_.size());
}

int CNfObjectServer::GetCoreCount(int instance) {
    const Instance* const found = FindInstance(instance);
    return found ? static_cast<int>(found->cores.size()) : 0;
}

CNfInstanceDescriptor* CNfObjectServer::GetInstanceDescriptor(int instance) {
    Instance* const found = FindInstance(instance);
    return found ? &found->descriptor : nullptr;
}

CNfTitle* CNfObjectServer::GetInstanceTitle(int instance) {
    CNfInstanceDescriptor* const descriptor = GetInstanceDescriptor(instance);
    return descriptor ? &descriptor->title : nullptr;
}

CNfCoreDescriptor* CNfObjectServer::FindCoreDescriptor(int instance, int core) {
    const Core* const found = FindCore(instance, core);
    return found ? found->descriptor.get() : nullptr;
}

CNfCoreDescriptor& CNfObjectServer::NeedCoreDescriptor(int instance, int core) {
    Core& found = NeedCore(instance, core);
    if (!found.descriptor) found.descriptor = std::make_unique<CNfCoreDescriptor>(*this, instance, core);
    return *found.descriptor;
}

// --- The parameters --------------------------------------------------------------------------------------------------

void CNfObjectServer::AttachToTree(CNfParameter& parameter, int index) {
    parameter.tree_ = this;
    parameter.index = index;
}

CNfParameter& CNfObjectServer::Append(std::unique_ptr<CNfParameter> parameter) {
    Append(*parameter);
    return *owned_.emplace_back(std::move(parameter));
}

void CNfObjectServer::Append(CNfParameter& borrowed) {
    AttachToTree(borrowed, GetParameterCount());
    parameters_.push_back(&borrowed);
    EnterByKey(&borrowed);
}

std::unique_ptr<CNfParameter> CNfObjectServer::Release(CNfParameter* parameter) {
    const auto found = std::find_if(owned_.begin(), owned_.end(), [&](const auto& p) { return p.get() == parameter; });
    if (found == owned_.end()) return nullptr;
    std::unique_ptr<CNfParameter> released = std::move(*found);
    owned_.erase(found);
    return released;
}

void CNfObjectServer::FinalizeLists() {
    BuildIndexes();
}

CNfParameter* CNfObjectServer::AppendMirroredParameter(std::unique_ptr<CNfParameter> parameter) {
    return &Append(std::move(parameter));
}

void CNfObjectServer::AddLocalParameter(std::unique_ptr<CNfParameter> parameter) {
    AttachToTree(*parameter, -1);
    localParameters_.Add(parameter.get());
    owned_.push_back(std::move(parameter));
}

void CNfObjectServer::CompleteMirror() {
    for (CNfParameter* const parameter : parameters_) {
        if (parameter->instance >= 0 && parameter->core >= 0) NeedCoreDescriptor(parameter->instance, parameter->core);
    }
    for (const auto& instance : instances_) {
        for (const auto& core : instance->cores) {
            if (core->descriptor) core->title = core->descriptor->title;
        }
    }
    FinalizeLists();
    AddLocalParameters();
    FinalizeHoldings();
    for (CNfParameter* const parameter : parameters_) {
        parameter->Finalize();
        AddParameterToCoreList(parameter, parameter->instance, parameter->core);
    }
    for (const auto& instance : instances_) {
        for (const auto& core : instance->cores) {
            if (core->parameters.GetCount() == 0) core->descriptor.reset();
            if (!core->descriptor) continue;
            core->descriptor->FindParameters();
            if (core->descriptor->flags & CNfCoreDescriptor::TagFilter) {
                AddLocalParameter(core->descriptor->CreateTagFilter());
            }
        }
    }
    for (CNfParameter* const parameter : localParameters_) parameter->Finalize();
    StartMaintenanceThread();
}

void CNfObjectServer::OnParameterDestroyed(CNfParameter* parameter) {
    if (parameter->index >= 0 && parameter->index < GetParameterCount()) {
        parameters_[static_cast<size_t>(parameter->index)] = nullptr;
    }
    if (Core* const core = FindCore(parameter->instance, parameter->core)) {
        core->parameters.Remove(parameter);
        if (core->descriptor) core->descriptor->FindParameters();
    }
    localParameters_.Remove(parameter);
    BuildIndexes();
    (void)Release(parameter).release();  // somebody else is deleting it
    CNfParameterCallback* const owner = parameter->GetOwner();
    const auto hasOwner = [owner](const CNfParameter* p) { return p && p->GetOwner() == owner; };
    if (owner && std::none_of(parameters_.begin(), parameters_.end(), hasOwner)) RemoveNotices(owner);
}

void CNfObjectServer::DestroyParameters() {
    for (const auto& parameter : owned_) parameter->LeaveTree(true);
    for (CNfParameter* const parameter : parameters_) {
        if (parameter && parameter->GetTree()) parameter->LeaveTree(false);  // a member of something that lives on
    }
    while (!owned_.empty()) owned_.pop_back();
    parameters_.clear();
    localParameters_.Clear();
    instances_.clear();
    presetManagers_.Clear();
    BuildIndexes();
}
