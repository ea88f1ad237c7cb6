#pragma once

#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "newframeworklib/audio/NfAudioListOwnerCallback.h"
#include "newframeworklib/params/NfParameterCallback.h"
#include "newframeworklib/params/NfParameterTree.h"
#include "newframeworklib/tree/base/NfObjectClient.h"
#include "newframeworklib/tree/base/NfObjectMgr.h"

// A tree that tells its clients what changes, and that sums changes up for the owners of parameters: at most every
// 125 ms an owner gets one notice without a parameter ("some of yours changed"), on the tree's own thread. Whole blocks
// apply their settings in it.
//
// The engine's tree is a CNfBuilder, the remote client's tree derives from this class too.
class CNfObjectServer : public CNfObjectMgr,
                        public CNfParameterCallback,
                        public CNfObjectMgr_CoreDescriptorInterface,
                        public CNfAudioListOwnerCallback,
                        protected CNfParameterTree {
public:
    CNfObjectServer();
    ~CNfObjectServer() override;

    CNfObjectServer* AsServer() override { return this; }

    // Unregistering returns when no other thread is inside the client any more.
    void RegisterClient(CNfObjectClient* client);
    void UnregisterClient(CNfObjectClient* client);

    // Queues Changed or ClientChanged without a parameter for this target; repeats before the delivery are merged.
    void QueueNotice(CNfParameterCallback* target, int kind);
    void RemoveNotices(CNfParameterCallback* target);  // the target is going away; waits for one that is running

    uint32_t GetSyncedTickCount() const;  // ms since the engine's tree was made, never 0; the same on both ends
    void SetTimeOffset(uint32_t offset);

    void NotifyConnectionLost();
    void UpdateInstanceTitle(int instance, const CNfTitle& title);
    void UpdateCoreTitle(int instance, int core, const CNfTitle& title);
    void UpdateVisListTitle(int list, const CStringAbbr& title);
    void UpdateAudioListTitle(int list, const CStringAbbr& title);
    void UpdateVisGraphDataListTitle(CNfVis* vis, int list);
    void OnAudioSetTitleChanged(CNfAudioSet* set) override;
    void OnAudioSetMetadataChanged(CNfAudioSet* set) override;
    void OnAudioSetStatusChanged(CNfAudioSet* set) override;

    // CNfObjectMgr_CoreDescriptorInterface
    int GetInstanceCount() override;
    int GetCoreCount(int instance) override;
    CNfTitle* GetInstanceTitle(int instance) override;
    CNfInstanceDescriptor* GetInstanceDescriptor(int instance) override;
    CNfCoreDescriptor* FindCoreDescriptor(int instance, int core) override;

    // What kind of tree this is, and hooks for the kinds.
    virtual void FinalizeLists();
    virtual void Refresh();  // wakes the tree's thread
    virtual bool IsLocalTree() { return true; }
    virtual bool IsRemoteHost() { return false; }
    bool IsMirror() override { return false; }
    // A preset was applied. A client passes that on after the values that it set, which may still wait to be sent.
    virtual void OnCoreDescriptorChanged(CNfCoreDescriptor*) {}
    virtual void AddLocalParameters() {}
    virtual void StopMaintenanceThread();  // and waits for it
    virtual CNfParameter* GetAudioBufferParameter() { return nullptr; }
    virtual int GetAudioBufferMs() { return 0; }

    void NfParameterCallback(CNfParameterCallback*, CNfParameter*, int, void*) override {}
    const char* GetCallbackName() override { return "CNfObjectServer"; }

    // --- Idle: no program switches these on ---
    void ForceParameterUpdate();  // delivers what is queued, on this thread

protected:
    // For a client that rebuilds an engine's tree: parameters in the order of their indexes, cores and descriptors,
    // then everything is put in its place and the thread started.
    CNfParameter* AppendMirroredParameter(std::unique_ptr<CNfParameter> parameter);
    CNfCoreDescriptor& NeedCoreDescriptor(int instance, int core);  // those that stay without parameters go again
    void CompleteMirror();
    void AddLocalParameter(std::unique_ptr<CNfParameter> parameter);

    void StartMaintenanceThread();
    void SignalMaintenanceThread();  // asks it to end
    virtual void OnMaintenance() {}  // on the tree's thread, about every 125 ms
    void DestroyParameters();        // in reverse order; notifies nobody

    // CNfParameterTree
    void NotifyObjectClients(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    void BeforeClientChange(CNfParameter* parameter, CNfParameterCallback* sender, int setFlags) override;
    void OnClientChange(CNfParameter* parameter) override;
    void AfterChange(CNfParameter* parameter, CNfParameterCallback* sender, int kind) override;
    CNfParameter* FindByIndex(int index) override { return GetParameter(index); }
    void OnParameterDestroyed(CNfParameter* parameter) override;

    CNfParameter& Append(std::unique_ptr<CNfParameter> parameter);
    void Append(CNfParameter& borrowed);
    template <class Call>
    void ForEachParameter(Call&& call) {
        for (CNfParameter* const parameter : parameters_) {
            if (parameter) call(*parameter);
        }
    }
    std::unique_ptr<CNfParameter> Release(CNfParameter* parameter);  // null for one that the tree does not own

    std::atomic<bool> noticesOpen_{false};  // owners have been told that their settings are loaded

private:
    void AttachToTree(CNfParameter& parameter, int index);

    class Maintenance;
    std::unique_ptr<Maintenance> maintenance_;
    CNfListenerList<CNfObjectClient> clients_;
    std::vector<std::unique_ptr<CNfParameter>> owned_;
    std::atomic<uint32_t> timeOffset_;
};
