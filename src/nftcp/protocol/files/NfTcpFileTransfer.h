#pragma once

#include <string>

#include "newframeworklib/holdings/NfFileTransfer.h"
#include "nftcp/protocol/files/NfTcpFile.h"

class CNfObjectServer;

// Carries the file transfers of the object model over a link. In a client it is the tree's service itself. In the
// engine each connection has one that works for the tree's service and is no client of it, so that no peer can address
// another.
class CNfTcpFileTransfer : public CNfFileTransfer,
                           private CNfTcpPackageHandler,
                           private CNfFileTransfer_Client,
                           private CNfTcpFile_Callback {
public:
    static constexpr int32_t kFileKind = 0x33E022B;

    CNfTcpFileTransfer(CNfTcpClientInterface& link, CNfObjectServer& tree) : link_(link), tree_(tree) {}

    bool Init() override;
    void Shutdown() override;  // before it or its link is destroyed
    bool SendRequestToPeer(const std::string& name, CNfFileTransferJob& job, const std::string& answerName) override;
    bool SendFileToPeer(const std::string& name, CNfFileTransferJob& job) override;

private:
    bool HandlePackage(CNfTcpClientInterface& link, const SimpleComm::CPackage& package, bool& error,
                       std::string& errorText) override;
    void GetClientName(std::string& name) override;
    void DeliverFile(const std::string& name, CNfFileTransferJob& job) override { SendFileToPeer(name, job); }
    bool WantsFile(const CNfTcpIncomingFile& file) override;
    bool OnFileReceived(CNfTcpIncomingFile& file, NfTcpFileStatus status) override;

    bool IsOwn(const CNfTcpIncomingFile& file) const { return file.link == &link_ && file.kind == kFileKind; }
    bool PeerMayUse(const std::string& clientName);
    int GetLargestFile(const std::string& receiver);

    CNfTcpClientInterface& link_;
    CNfObjectServer& tree_;
};
