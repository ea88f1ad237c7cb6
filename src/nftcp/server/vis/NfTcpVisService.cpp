#include "nftcp/server/vis/NfTcpVisService.h"

#include <deque>
#include <map>

#include "nfcommonlib/data/encodings/Serialize.h"
#include "nfcommonlib/timers/UtilityTimer.h"
#include "nftcp/protocol/vis/NfTcpVisCommon.h"
#include "nftcp/server/NfTcpSrvConn.h"
#include "nftcp/server/vis/NfTcpVisServerGraph.h"
#include "nftcp/server/vis/NfTcpVisServerMeters.h"

using SimpleComm::CPackage;
using SimpleComm::CPackageReader;

namespace {

constexpr int kGradientCheckMs = 125;
constexpr int kFirstUnknownGraphVersion = 2;

// The servers of one connection, and which package goes to which.
class CVisSession : public CNfTcpStreamSession, private CUtilityTimerCallback {
public:
    CVisSession(CNfObjectServer& tree, const CNfTcpVisDataSrvMgr& dataServers, CNfTcpSrvConn& connection) {
        for (int number = 0; number < tree.GetVisCount(); ++number) {
            CNfVis* const vis = tree.GetVis(number);
            if (auto* const meters = dynamic_cast<CNfVisMeters*>(vis)) meters_.try_emplace(number, *meters, connection);
            if (auto* const graph = dynamic_cast<CNfVisGraph*>(vis)) graphs_.try_emplace(number, *graph, connection);
        }
        for (int i = 0; CNfVisGraph_TimeBase* const timeBase = tree.GetVisGraphMgr().GetTimeBase(i); ++i) {
            CNfTcpSrvGraphTimeBase& sender = timeBases_.emplace_back(*timeBase, connection);
            for (int position = 0; position < timeBase->GetGraphCount(); ++position) {
                sender.AddGraphServer(graphs_.at(timeBase->GetGraph(position)->index));
            }
        }
        for (int i = 0; i < dataServers.GetStreamCount(); ++i) subscriptions_.emplace_back(dataServers, i, connection);
    }

    void OnClientReady() override {
        for (CNfTcpSrvGraphTimeBase& timeBase : timeBases_) timeBase.Attach();
        gradientTimer_.SetName("CNfTcpVisServerGraph::gradientTimer");
        if (!graphs_.empty()) gradientTimer_.Start(this, kGradientCheckMs);
    }

    bool HandlePackage(CNfTcpClientInterface&, const CPackage& package, bool& error, std::string&) override {
        CPackageReader reader(package);
        switch (package.type) {
            case eNfTcp_StartMeterData:
            case eNfTcp_StopMeterData:
                return OnMeterPackage(package.type, reader);
            case eNfTcp_GraphData:
                return OnGraphPackage(reader);
            case eNfTcp_VisData:
                error = !OnDataPackage(reader);
                return true;
            default:
                return false;
        }
    }

private:
    bool OnMeterPackage(int type, CPackageReader& reader) {
        const auto server = meters_.find(static_cast<int>(reader.ReadU32()));
        if (server == meters_.end()) return false;
        type == eNfTcp_StartMeterData ? server->second.Start(reader.ReadU32()) : server->second.Stop();
        return true;
    }

    bool OnGraphPackage(CPackageReader& reader) {
        const NfTcpGraphHead head = NfTcpGraphHead::Read(reader);
        const auto server = graphs_.find(static_cast<int>(head.visNumber));
        if (head.version >= kFirstUnknownGraphVersion || server == graphs_.end()) return false;
        server->second.HandleCommand(head.command, reader.GetCurrent());
        return true;
    }

    bool OnDataPackage(CPackageReader& reader) {
        const std::optional<int> stream = NfTcpReadIndex(reader);
        if (!stream || *stream >= std::ssize(subscriptions_)) return false;
        subscriptions_[static_cast<size_t>(*stream)].HandleCommand(reader.ReadByte());
        return true;
    }

    void OnTimer(CUtilityTimer*) override {
        for (auto& [number, server] : graphs_) server.SendGradientIfChanged();
    }

    // Each stops sending in its destructor, before those above it go.
    std::map<int, CNfTcpVisServerMeters> meters_;  // by vis number
    std::map<int, CNfTcpVisServerGraph> graphs_;
    std::deque<CNfTcpSrvGraphTimeBase> timeBases_;
    std::deque<CNfTcpVisDataSrvConn> subscriptions_;
    CUtilityTimer gradientTimer_;
};

}  // namespace

std::unique_ptr<CNfTcpStreamSession> CNfTcpVisService::OpenSession(CNfTcpSrvConn& connection) {
    return std::make_unique<CVisSession>(tree_, dataServers_, connection);
}

void CNfTcpVisService::WriteSnapshotItems(SnapshotPlace place, CSerialize& snapshot) {
    if (place == SnapshotPlace::AfterAccessLevel) return dataServers_.WriteDescriptions(snapshot);
    const CNfVisGraphMgr& graphs = tree_.GetVisGraphMgr();
    if (graphs.GetTimeBaseCount() == 0) return;
    CSerialize form;
    graphs.Write(form);
    snapshot.AddSerialize(NfTcpSnapshotTag::GraphManager, form);
}
