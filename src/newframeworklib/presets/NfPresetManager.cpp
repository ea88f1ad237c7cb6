#include "newframeworklib/presets/NfPresetManager.h"

#include "newframeworklib/params/NfLocks.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfcommonlib/threads/NeverDestroyed.h"
#include "nfcommonlib/threads/SimpleThread.h"

namespace {

CRWLock& CallbackListLock() {
    static CNeverDestroyed<CRWLock> lock("global mutexNfPresetManagerCbList");
    return lock.Get();
}

}  // namespace

CNfPresetManagerCallbackList::CNfPresetManagerCallbackList() : listeners_(CallbackListLock()) {}

CNfPresetManager::CNfPresetManager(const CStringAbbr& managerTitle)
    : title(managerTitle), lock_(std::make_unique<CSimpleMutex>("CNfPresetManager::lock")) {}
CNfPresetManager::~CNfPresetManager() = default;

void CNfPresetManager::RecallBackup(CNfCoreDescriptor& core) {
    DoInOneAct(core, [&core] { core.SwapWithBackup(); });
}

bool CNfPresetManager::DoInOneAct(CNfCoreDescriptor& core, const std::function<void()>& act) {
    const CGrabSimpleMutex guard(lock_.get(), "DoInOneAct");
    core.BeginPresetAct();
    const bool isDone = RunGuarded(act);
    core.EndPresetAct();
    return isDone;
}

CNfPresetManager::Entries CNfPresetManager::GetEntries() const {
    return *ShareEntries();
}

std::shared_ptr<const CNfPresetManager::Entries> CNfPresetManager::ShareEntries() const {
    const std::lock_guard guard(entriesLock_);
    return entries_;
}

bool CNfPresetManager::SetEntries(std::vector<CNfPresetEntry> entries) {
    {
        const std::lock_guard guard(entriesLock_);
        if (*entries_ == entries) return false;
        entries_ = std::make_shared<const Entries>(std::move(entries));
    }
    return true;
}

std::vector<CNfCoreDescriptor*> CNfPresetManager::GetCores() const {
    std::vector<CNfCoreDescriptor*> cores;
    for (int i = 0; tree && i < tree->GetInstanceCount(); ++i) {
        for (int c = 0; c < tree->GetCoreCount(i); ++c) {
            CNfCoreDescriptor* const core = tree->FindCoreDescriptor(i, c);
            if (core && core->manager == this) cores.push_back(core);
        }
    }
    return cores;
}

void CNfPresetManager::Notify(CNfParameterCallback* source, int event) {
    callbacks.listeners_.ForEach(
        [&](CNfPresetManagerCallback* callback) { callback->OnPresetManagerEvent(source, this, event); });
    if (event != CNfPresetManagerCallback::ListChanged) return;
    for (CNfCoreDescriptor* const core : GetCores()) core->Notify(source, CNfCoreDescriptorCallback::PresetListChanged);
}
