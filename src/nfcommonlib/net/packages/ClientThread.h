#pragma once

#include <atomic>
#include <cstdint>
#include <deque>
#include <memory>
#include <string>

#include "nfcommonlib/net/packages/Client.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfcommonlib/threads/SimpleThread.h"

namespace SimpleComm {

// A connection with threads of its own: one receives and calls HandlePackage, and, when started, another sends what was
// queued, so that a slow peer holds up nobody else. It is never connected again; make a new one.
//
// Whoever owns it calls Stop before it is destroyed (servers do), since the threads call the derived class.
class CClientThread : public CSimpleThreadHandler {
public:
    explicit CClientThread(std::unique_ptr<CClient> client);
    // Connects out when it is started, or waits for one caller on the port in listen mode.
    CClientThread(std::string host, int port, HeaderForm form = HeaderForm::Compact);
    ~CClientThread() override;

    void SetListenMode(const WireProtocol& ofCallers) { protocolOfCallers_ = &ofCallers; }

    bool StartSendThread();  // before the other one
    bool StartSimpleThread();

    // Ends the connection whatever the peer does; packages still queued are lost. RequestStop doesn't wait.
    void RequestStop();
    void Stop();
    bool IsFinished() const { return finished_; }

    // From any thread. Queues a copy when there is a send thread (see CPackage::SetHandOver), else sends at once. The
    // queue has no limit: watch it where the peer decides how fast it is emptied.
    bool sendPackage(CPackage& package);
    bool sendPackage(CPackage&& package) {
        package.SetHandOver(true);
        return sendPackage(package);
    }
    uint32_t GetQueuedBytes() const { return queuedBytes_; }  // of payload, with the package being sent
    int GetQueuedPackages() const { return queuedPackages_; }

    const std::string& GetHost() const { return host_; }
    int GetPort() const { return port_; }
    platform::CSocket* GetSocket() const { return client_ ? &client_.load()->GetSocket() : nullptr; }

    // A send has failed (on the send thread), or the server is about to stop: give up what is under way. Must not wait.
    virtual void OnSendError() {}

protected:
    void ThreadProc(CSimpleThread& thread) override;  // of both threads

    // All are called on the receive thread.
    virtual void OnAccepted() {}                                            // listen mode
    virtual bool IsClientAllowed(const std::string&, int) { return true; }  // listen mode: host and port
    virtual bool OnConnected() { return true; }                             // false ends the connection
    virtual void OnConnectFailed(const std::string& /*error*/) {}           // nothing else follows
    virtual void OnDisconnected() {}                                        // once, after OnConnected
    virtual bool HandlePackage(CPackage& package) = 0;                      // false ends the connection

    CClient* GetClient() const { return client_; }  // null until it is connected
    CSimpleThread& GetReceiveThread() { return receiveThread_; }

private:
    void SetClient(std::unique_ptr<CClient> client);
    std::unique_ptr<CClient> WaitForCaller(CSimpleThread& thread, std::string& error);
    bool MakeConnection(CSimpleThread& thread);
    void Receive(CSimpleThread& thread);
    template <class Step>
    void Guard(Step step);
    void RunReceiveThread(CSimpleThread& thread);
    void SendQueue(CSimpleThread& thread);
    void RunSendThread(CSimpleThread& thread);

    const std::string host_;
    const int port_;
    const HeaderForm form_ = HeaderForm::Compact;
    const WireProtocol* protocolOfCallers_ = nullptr;  // null: it connects out
    std::atomic<bool> finished_{false};
    std::unique_ptr<CClient> ownedClient_;
    std::atomic<CClient*> client_{nullptr};

    CSimpleMutex sendMutex_{"CClientThread::sendMutex"};
    std::deque<CPackage> queue_;
    std::atomic<uint32_t> queuedBytes_{0};
    std::atomic<int> queuedPackages_{0};

    CSimpleThread receiveThread_;
    std::unique_ptr<CSimpleThread> sendThread_;
};

}  // namespace SimpleComm
