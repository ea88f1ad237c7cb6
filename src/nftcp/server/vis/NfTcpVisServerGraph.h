#pragma once

#include <atomic>
#include <cstdint>
#include <span>
#include <vector>

#include "newframeworklib/vis/graph/NfVisGraph.h"
#include "newframeworklib/vis/graph/NfVisGraphMgr.h"
#include "nftcp/protocol/NfTcpLink.h"

// Serves one graph to one client: its history on request, its gradient whenever that changes.
class CNfTcpVisServerGraph : private CNfVisClientGraph {
public:
    CNfTcpVisServerGraph(CNfVisGraph& graph, CNfTcpClientInterface& link) : graph_(graph), link_(link) {}
    ~CNfTcpVisServerGraph() override { SetActive(false); }

    void HandleCommand(int command, std::span<const uint8_t> run);  // receive thread

    // Any thread.
    void SendGradientIfChanged();
    bool IsActive() const { return isActive_; }  // the client wants its new values
    const CNfVisGraph& GetGraph() const { return graph_; }

private:
    void SetActive(bool on);
    void AnswerRequest(std::span<const uint8_t> run);

    CNfVisGraph& graph_;
    CNfTcpClientInterface& link_;
    std::atomic<bool> isActive_{false};
    CSimpleCritSec gradientLock_{"CNfTcpVisServerGraph::mutexGradient"};
    int sentGradientVersion_ = 0;
};

// Tells one client of every tick of a time base, with the new values of the graphs that it watches. As long as the
// clock runs steadily that takes two bytes.
class CNfTcpSrvGraphTimeBase : private CNfVisGraph_TimeBase_Callback {
public:
    CNfTcpSrvGraphTimeBase(CNfVisGraph_TimeBase& timeBase, CNfTcpClientInterface& link)
        : timeBase_(timeBase), link_(link) {}
    ~CNfTcpSrvGraphTimeBase() override { timeBase_.UnregisterCallback(this); }

    // In the order in which the time base has the graphs; they outlive this.
    void AddGraphServer(const CNfTcpVisServerGraph& server) { servers_.push_back(&server); }
    void Attach();

private:
    void OnTimeBaseTick(CNfVisGraph_TimeBase*) override;
    void AppendTime(SimpleComm::CPackage& package);

    CNfVisGraph_TimeBase& timeBase_;
    CNfTcpClientInterface& link_;
    std::vector<const CNfTcpVisServerGraph*> servers_;
    // Of the vis thread: the time as the client reckons it.
    bool isClientTold_ = false;
    int64_t utc_ = 0, local_ = 0;
};
