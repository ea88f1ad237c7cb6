#pragma once

#include <memory>

#include "nfcommonlib/net/packages/ClientThread.h"
#include "tamberlink2/kwl/KWLaudio.h"

namespace tamberlink2 {

class CKWLhost;

// One sender's connection to a host: hands its messages to its audio, and answers for the host.
class CKWLhostConn final : public SimpleComm::CClientThread, private CKWLaudio::Connection {
public:
    CKWLhostConn(std::unique_ptr<SimpleComm::CClient> client, CKWLhost& host);

    void OnSendError() override { RequestStop(); }

private:
    bool OnConnected() override;
    void OnDisconnected() override;
    bool HandlePackage(SimpleComm::CPackage& package) override;

    void Report(SimpleComm::CPackage message) override;
    bool WaitForRoom() override;

    void Describe();
    void Answer(SimpleComm::CPackage message);

    CKWLhost& host_;
    std::unique_ptr<CKWLaudio> audio_;  // while connected
};

}  // namespace tamberlink2
