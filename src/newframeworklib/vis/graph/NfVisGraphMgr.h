#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "newframeworklib/params/NfListenerList.h"
#include "nfcommonlib/threads/NfShared.h"

class CNfVisGraph;
class CNfVisGraph_TimeBase;
class CSerialize;

class CNfVisGraph_TimeBase_Callback {
public:
    virtual ~CNfVisGraph_TimeBase_Callback() = default;
    virtual void OnTimeBaseTick(CNfVisGraph_TimeBase* timeBase) = 0;  // vis thread; the graphs have their new values
};

// The clock of some graphs. Its counter says where a value lies in their rings, on the engine and on every client.
class CNfVisGraph_TimeBase {
public:
    enum Stamp : int { Utc, EngineLocal };
    static constexpr int kMinIntervalMs = 100, kMaxIntervalMs = 86'400'000;
    static constexpr int64_t kStampUnitsPerMs = 10'000;

    CNfVisGraph_TimeBase(int index, int intervalMs);

    int GetIndex() const { return index_; }
    int GetInterval() const { return intervalMs_; }
    int64_t GetCounter() const { return counter_; }
    int64_t GetStamp(int which) const { return which == Utc ? utc_ : local_; }  // of the last tick; 100 ns since 1601
    int GetGraphCount() const { return static_cast<int>(graphs_.size()); }
    CNfVisGraph* GetGraph(int position) const;  // in the order of their vis numbers; null out of range

    // Unregistering returns when no other thread is inside the callback any more.
    void RegisterCallback(CNfVisGraph_TimeBase_Callback* callback) { callbacks_.Add(callback); }
    void UnregisterCallback(CNfVisGraph_TimeBase_Callback* callback) { callbacks_.Remove(callback); }

    // Engine, vis thread: ticks as often as is due. After a long pause it goes on as if no time had passed.
    void Advance(uint32_t objectTime);
    // Client: the link tells the time.
    void SetStamps(int64_t counter, int64_t utc, int64_t engineLocal);

private:
    friend class CNfVisGraphMgr;
    void Tick();

    const int index_, intervalMs_;
    CNfShared<int64_t> counter_, utc_, local_;
    std::optional<uint32_t> due_;
    std::vector<CNfVisGraph*> graphs_;
    CNfListenerList<CNfVisGraph_TimeBase_Callback> callbacks_;
};

// The time bases of a tree. They are added before the tree is finalised.
class CNfVisGraphMgr {
public:
    CNfVisGraph_TimeBase* AddTimeBase(int intervalMs);  // null, with a log line, when it comes too late
    int GetTimeBaseCount() const { return static_cast<int>(timeBases_.size()); }
    CNfVisGraph_TimeBase* GetTimeBase(int i) const;  // null out of range

    // For the tree and its graphs. Join gives null when there is no such time base or no memory for the rings.
    CNfVisGraph_TimeBase* Join(CNfVisGraph& graph, int timeBase, int64_t ringBytes);
    void Finalize() { isFinalized_ = true; }
    void Advance(uint32_t objectTime);

    void Write(CSerialize& out) const;
    [[nodiscard]] bool Read(const void* bytes, int size);

private:
    std::vector<std::unique_ptr<CNfVisGraph_TimeBase>> timeBases_;
    // On a client: the vis numbers and time bases of the graphs that have joined in the engine.
    std::optional<std::vector<std::pair<int, int>>> announced_;
    int64_t ringBytes_ = 0;
    bool isFinalized_ = false;
};
