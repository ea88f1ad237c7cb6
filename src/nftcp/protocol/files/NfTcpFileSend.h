#pragma once

#include <map>
#include <memory>
#include <string>

#include "nfcommonlib/threads/SimpleMutex.h"
#include "nftcp/protocol/files/NfTcpFile.h"

// Sends the files of one end of a link. It looks at acknowledgements and passes them on.
class CNfTcpFileSend : public CNfTcpPackageHandler, private CNfTcpFile {
public:
    explicit CNfTcpFileSend(CNfTcpClientInterface& link) : link_(link) {}

    // Any thread. False, and the reason, when nothing was sent.
    [[nodiscard]] bool SendFile(CNfTcpOutgoingFile file, std::string& error);

    // Half a second of a slow link, and more for each doubling of the round trip on a fast one.
    static int GetBlockBytes(int linkRate, int roundTripMs);

    bool HandlePackage(CNfTcpClientInterface& link, const SimpleComm::CPackage& package, bool& error,
                       std::string& errorText) override;
    void OnLinkClosed(CNfTcpClientInterface&) override;  // forgets what is under way, and tells nobody

private:
    bool Continue(Ack ack);
    bool SendBlock(CNfTcpOutgoingFile& file);
    std::shared_ptr<CNfTcpOutgoingFile> Find(int id);
    void Forget(int id);

    CNfTcpClientInterface& link_;
    CSimpleMutex lock_{"CNfTcpFileSend::mutex"};
    std::map<int, std::shared_ptr<CNfTcpOutgoingFile>> files_;  // their contents belong to the receive thread
    int lastId_ = 0;
};
