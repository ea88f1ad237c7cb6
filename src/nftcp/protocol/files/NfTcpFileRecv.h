#pragma once

#include <map>
#include <string>

#include "nftcp/protocol/files/NfTcpFile.h"

// Receives the files of one end of a link, on its receive thread, and hands them to whoever claims them. Memory grows
// with what arrives, never with what a header announces.
class CNfTcpFileRecv : public CNfTcpPackageHandler, private CNfTcpFile {
public:
    explicit CNfTcpFileRecv(CNfTcpFileCallbackManager& callbacks) : callbacks_(callbacks) {}

    bool HandlePackage(CNfTcpClientInterface& link, const SimpleComm::CPackage& package, bool& error,
                       std::string& errorText) override;
    void OnLinkClosed(CNfTcpClientInterface&) override { files_.clear(); }

private:
    bool OnHeader(CNfTcpClientInterface& link, const SimpleComm::CPackage& package);
    bool OnBlock(const SimpleComm::CPackage& package);
    bool Acknowledge(CNfTcpIncomingFile& file);

    CNfTcpFileCallbackManager& callbacks_;
    std::map<int, CNfTcpIncomingFile> files_;
};
