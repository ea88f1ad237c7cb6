#pragma once

#include <map>
#include <vector>

#include "nftcp/client/NfTcpClientService.h"
#include "nftcp/client/vis/NfTcpVisClient.h"

class CNfTcpVisDataClient;

// The client's end of meters, graphs and data streams: hands each package to the object that it is for.
class CNfTcpVisClientService : public CNfTcpClientService {
public:
    explicit CNfTcpVisClientService(CNfTcpClient& client) : client_(client) {}

    bool ReadSnapshotItem(CSerialize& in, std::string& error) override;
    void OnTreeComplete() override;
    void OnSilence() override;
    void ReleaseTree() override;
    void OnVisWatched(CNfVis* vis, CNfVisClient* watcher) override;
    void OnVisUnwatched(CNfVis* vis, CNfVisClient*) override;
    bool HandlePackage(CNfTcpClientInterface&, const SimpleComm::CPackage& package, bool& error,
                       std::string& errorText) override;

private:
    bool ReadStreams(CSerialize& in);
    CNfTcpVisClient* FindVisClient(const CNfVis& vis);
    bool OnGraphPackage(SimpleComm::CPackageReader& reader);  // true when it is for a graph

    // Each answers whether the link lives on.
    bool OnMeterPackage(int type, SimpleComm::CPackageReader& reader, std::string& error);
    bool OnTick(SimpleComm::CPackageReader& reader, std::string& error);
    bool OnDataPackage(SimpleComm::CPackageReader& reader, std::string& error);

    CNfTcpClient& client_;
    // Complete before any other thread sees the tree.
    std::map<int, CNfTcpVisClientMeters> meters_;  // by vis number
    std::map<int, CNfTcpVisClientGraph> graphs_;
    std::vector<CNfTcpVisDataClient*> streams_;  // the tree's, in the order of the snapshot
};
