#pragma once

#include <algorithm>
#include <list>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "nfcommonlib/net/packages/ClientThread.h"
#include "nfcommonlib/net/packages/Server.h"
#include "nfcommonlib/threads/SimpleMutex.h"

namespace SimpleComm {

// A server with one connection object for each client. Connection is a CClientThread that is built from the client and
// the owner. Stop the accepting thread before the server is destroyed; that ends all connections.
template <class Connection, class Owner>
class CThreadServer : public CServer {
public:
    CThreadServer(const WireProtocol& protocol, Owner& owner) : CServer(protocol), owner_(owner) {}
    ~CThreadServer() override { cleanup(); }

    void SetUseSendThread(bool use) { useSendThread_ = use; }
    void SetMaxConnections(int count) { maxConnections_ = static_cast<size_t>(count); }  // 0 is no limit

    bool hasConnectionTo(const std::string& host, int port) override {
        const CGrabSimpleMutex guard(&mutex_, "hasConnectionTo");
        return std::any_of(connections_.begin(), connections_.end(), [&](const auto& connection) {
            return connection->GetHost() == host && connection->GetPort() == port;
        });
    }

    bool connectionAccepted(std::unique_ptr<CClient> client) override {
        const CGrabSimpleMutex guard(&mutex_, "connectionAccepted");
        if (maxConnections_ != 0 && connections_.size() >= maxConnections_) return false;
        auto connection = std::make_unique<Connection>(std::move(client), owner_);
        const bool started = (!useSendThread_ || connection->StartSendThread()) && connection->StartSimpleThread();
        if (!started) {
            connection->Stop();
            return false;
        }
        connections_.push_back(std::move(connection));
        return true;
    }

    // Asks all connections to end and waits for none.
    void primeKill() {
        const CGrabSimpleMutex guard(&mutex_, "primeKill");
        for (const auto& connection : connections_) {
            connection->RequestStop();
            connection->OnSendError();
        }
    }

protected:
    // In the order of coming. They stay valid until the accepting thread calls periodic again.
    std::vector<platform::CSocket*> GetSockets() {
        const CGrabSimpleMutex guard(&mutex_, "GetSockets");
        std::vector<platform::CSocket*> sockets;
        for (const auto& connection : connections_) sockets.push_back(connection->GetSocket());
        return sockets;
    }

    bool hasConnections() override {
        const CGrabSimpleMutex guard(&mutex_, "hasConnections");
        return !connections_.empty();
    }

    void periodic() override {
        Delete("periodic", [](const Connection& connection) { return connection.IsFinished(); });
    }

    void cleanup() override {
        Delete("cleanup", [](const Connection&) { return true; });
    }

private:
    using List = std::list<std::unique_ptr<Connection>>;

    // Connections end outside the lock, so their last callbacks may still ask for others.
    template <class Condition>
    void Delete(const char* where, Condition condition) {
        List ended;
        {
            const CGrabSimpleMutex guard(&mutex_, where);
            for (auto next = connections_.begin(); next != connections_.end();) {
                const auto current = next++;
                if (condition(**current)) ended.splice(ended.end(), connections_, current);
            }
        }
        for (const auto& connection : ended) connection->RequestStop();
        for (const auto& connection : ended) connection->Stop();
    }

    Owner& owner_;
    CSimpleMutex mutex_{"CThreadServer::mutexList"};
    List connections_;
    bool useSendThread_ = false;
    size_t maxConnections_ = 0;
};

}  // namespace SimpleComm
