#pragma once

#include <memory>
#include <string>

#include "nfcommonlib/net/packages/Client.h"
#include "nfcommonlib/threads/SimpleThread.h"

namespace SimpleComm {

// A listening socket and the loop that accepts clients, which its owner runs on a thread of its own:
//
//     server.Bind(7300) && server.Listen();
//     thread.SetHandler(&server);
//     thread.Start();
//
// The port is free for a new server as soon as this one is destroyed.
class CServer : public CSimpleThreadHandler {
public:
    explicit CServer(const WireProtocol& protocol) : protocol_(protocol) {}

    void SetHeaderForm(HeaderForm form) { form_ = form; }  // of all clients

    // False, and the reason in the error text. Port 0 lets the system choose; address 0 is all of this machine.
    [[nodiscard]] bool Bind(int port, uint32_t address = 0);
    [[nodiscard]] bool Listen();
    int GetPort() const { return port_; }
    const std::string& GetErrorText() const { return errorText_; }

    // Null without an error text when nobody waits.
    std::unique_ptr<CClient> AcceptClient();

    void run(CSimpleThread& thread);

    virtual bool hasConnectionTo(const std::string& host, int port) = 0;
    // False when the client was turned away.
    virtual bool connectionAccepted(std::unique_ptr<CClient> client) = 0;

protected:
    virtual bool hasConnections() { return false; }  // periodic looks after them; who adds one elsewhere wakes the loop
    virtual void periodic() {}                       // after every wait for a client
    virtual void cleanup() {}                        // at the end of the loop

private:
    void ThreadProc(CSimpleThread& thread) override { run(thread); }
    bool Fail(int error);
    bool HandleAcceptError();

    const WireProtocol& protocol_;
    platform::CSocket socket_;
    HeaderForm form_ = HeaderForm::Compact;
    int port_ = 0;
    std::string errorText_;
    int errorNumber_ = 0;
    bool isErrorReported_ = false;
};

}  // namespace SimpleComm
