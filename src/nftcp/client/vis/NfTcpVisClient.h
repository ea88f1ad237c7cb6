#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "newframeworklib/vis/graph/NfVisGraph.h"
#include "newframeworklib/vis/meters/NfVisMeters.h"
#include "nfcommonlib/net/packages/PackageReader.h"

class CNfTcpClient;

// Feeds one vis object of the mirrored tree. The engine sends its data from the first watcher until the last has gone.
class CNfTcpVisClient {
public:
    explicit CNfTcpVisClient(CNfTcpClient& client) : client_(client) {}
    virtual ~CNfTcpVisClient() = default;

    // Threads of the GUI.
    void Watch(CNfVisClient& watcher);
    void Unwatch();

protected:
    virtual void StartStreaming(CNfVisClient& watcher) = 0;
    virtual void StopStreaming() = 0;

    CNfTcpClient& client_;

private:
    CSimpleCritSec lock_{"CNfTcpVisClient::mutex"};
    int watchCount_ = 0;
};

class CNfTcpVisClientMeters : public CNfTcpVisClient {
public:
    CNfTcpVisClientMeters(CNfTcpClient& client, CNfVisMeters& meters) : CNfTcpVisClient(client), meters_(meters) {}

    // Receive thread. False, with the text for the operator, fails the link.
    [[nodiscard]] bool OnHistory(std::span<const uint8_t> payload, std::string& error);
    void OnUpdate(std::span<const uint8_t> form);
    void EmptyBars();  // any thread

private:
    void StartStreaming(CNfVisClient& watcher) override;
    void StopStreaming() override;

    CNfVisMeters& meters_;
    CNfMeterData frame_;  // the latest; updates refer to it
    int unacknowledged_ = 0;
};

class CNfTcpVisClientGraph : public CNfTcpVisClient, private CNfVisGraph_DataRequest_Handler {
public:
    CNfTcpVisClientGraph(CNfTcpClient& client, CNfVisGraph& graph);
    ~CNfTcpVisClientGraph() override { graph_.SetRequestHandler(nullptr); }

    void HandleCommand(int command, std::span<const uint8_t> run);  // receive thread

private:
    void StartStreaming(CNfVisClient&) override;
    void StopStreaming() override;
    void RequestData(const CNfVisGraph_DataRequest& request) override;

    CNfVisGraph& graph_;
};

// Takes the ticks of one time base, on the receive thread. Graphs that a tick has no values for store them as missing.
class CNfTcpClientGraphTimeBase {
public:
    explicit CNfTcpClientGraphTimeBase(CNfVisGraph_TimeBase& timeBase) : timeBase_(timeBase) {}

    // The reader stands after the number of the time base. False when the package names a graph that is not there.
    [[nodiscard]] bool OnTick(SimpleComm::CPackageReader& reader);

private:
    bool ReadTime(SimpleComm::CPackageReader& reader);

    CNfVisGraph_TimeBase& timeBase_;
};
