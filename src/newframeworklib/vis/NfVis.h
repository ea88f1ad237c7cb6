#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "newframeworklib/groups/NfParameterList.h"
#include "newframeworklib/params/NfListenerList.h"
#include "nfcommonlib/text/StringAbbr.h"

class CNfObjectServer;
class CNfVis;
class CSerialize;

enum : int {
    eNfVis_Meters,
    eNfVis_Oscilloscope,
    eNfVis_RTA,
    eNfVis_PpSpectrum,
    eNfVis_Graph,
    eNfVis_Blank,
    eNfVis_DataSpectrum,
    eNfVis_LocalCustom
};

// Shows a vis object, or sends it to a remote client.
class CNfVisClient {
public:
    virtual ~CNfVisClient() = default;

    // On the vis thread. Locks taken inside must not be held while registering or unregistering.
    virtual void OnVisUpdated(CNfVis*) {}
    virtual int GetVisKind() { return -1; }
    virtual bool QueryOption(int /*option*/, int32_t* /*out*/) { return false; }  // option 1: delay of its meters in ms
};

// One instrument that displays can show: meters, a graph, an oscilloscope. Engine blocks declare it through
// CNfBuilder::AddVis; the remote client's tree has a copy.
class CNfVis {
public:
    explicit CNfVis(const CStringAbbr& title = {});
    virtual ~CNfVis();
    CNfVis(const CNfVis&) = delete;
    CNfVis& operator=(const CNfVis&) = delete;

    virtual bool NeedsVisThread() { return false; }
    virtual bool IsIdle() { return false; }  // slow ticks will do for now
    virtual int GetKind() { return -1; }
    virtual void OnVisTick(uint32_t /*time*/) {}                          // vis thread, every 10 ms
    virtual void GetData(CNfVisClient* /*client*/, uint32_t /*time*/) {}  // what was to be seen at this object time
    virtual CNfParameterList* GetParameters() { return &parameters_; }    // settings of its displays
    virtual void Finalize() {}                                            // the tree is complete

    // The form in which a client gets it. A class adds its own items with the four operations below.
    void WriteDescriptor(CSerialize& out);
    [[nodiscard]] bool ReadDescriptor(const void* bytes, int size);
    virtual void WriteItems(CSerialize&) {}
    virtual void ResetItems() {}
    virtual bool ReadItem(CSerialize&) { return false; }  // true: taken; a damaged one sets the reader's error flag
    virtual bool FinishItems() { return true; }

    // Registering twice counts once. When UnregisterVisClient returns, no other thread is inside the client.
    void RegisterVisClient(CNfVisClient* client);
    void UnregisterVisClient(CNfVisClient* client);
    bool HasClients() const { return clients_.GetCount() > 0; }
    void FetchDelayed(CNfVisClient* client, int delayMs);
    void NotifyUpdated();

    std::string GetIdentifier() const { return title.GetIdentifier(); }
    std::string GetHelpId();  // of a meter in it: this, "_" and its GetHelpName

    int index = -1;                    // in the tree
    CNfObjectServer* owner = nullptr;  // the tree
    int instance = -1, core = -1;
    int attribute = -1;
    std::string helpName;
    CStringAbbr categoryTitle;  // "Instrumentation"
    CStringAbbr title;          // its identifier is the object's
    bool frontPanel = true;     // offered on the front panel
    bool local = false;         // fed inside the client

    // --- Idle: no program switches these on ---
    virtual void OnRegisterVisClient(CNfVisClient*) {}
    virtual void OnUnregisterVisClient(CNfVisClient*) {}

protected:
    void AddParameter(std::unique_ptr<CNfParameter> parameter);

private:
    CNfListenerList<CNfVisClient> clients_;
    std::vector<std::unique_ptr<CNfParameter>> ownedParameters_;
    CNfParameterList parameters_;
};

// An empty vis object of a kind.
std::unique_ptr<CNfVis> CreateVis(int kind);
