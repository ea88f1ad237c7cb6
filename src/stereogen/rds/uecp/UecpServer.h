#pragma once

#include <atomic>
#include <cstdint>
#include <list>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "nfcommonlib/net/ProtocolCheck.h"
#include "platform/net/Socket.h"
#include "platform/threads/Event.h"
#include "platform/threads/Thread.h"
#include "stereogen/rds/uecp/UecpFrame.h"
#include "stereogen/rds/uecp/UecpLineReader.h"
#include "stereogen/rds/uecp/UecpTextCommands.h"

class RdsGenerator;
struct UecpLinkState;

enum class UecpTransport { Tcp, Udp };

// Takes RDS data from station automation on one port, as binary UECP frames or as command lines. It never answers. One
// TCP client is served at a time. Another replaces it with its first words, if they are of this protocol; until then it
// waits beside it.
class UecpServer {
public:
    static constexpr uint32_t kAllProcessors = 0xFFFFFFFF;

    // Link state and RDS unit must outlive the server. A port that is taken is tried again until it is free.
    UecpServer(int slot, UecpTransport transport, uint16_t port, UecpLinkState& link, RdsGenerator& rds,
               uint32_t affinityMask = kAllProcessors);
    ~UecpServer();

    void SignalStop();  // does not wait
    void Stop();
    void Close();  // also clears the status of its slot

private:
    struct Caller {
        platform::CSocket socket;
        CProtocolCheck check;
        std::vector<uint8_t> heard = {};  // until the check is sure
    };

    void Run();
    bool OpenPort();
    void AcceptCaller();
    void DropCaller(std::list<Caller>::iterator caller);
    void HearCallers(bool hasPaused);
    void ReplaceClient(Caller& newest);
    void ReceiveFromClient();
    void ReceiveDatagrams();
    void EndClient();
    const WireProtocol& GetProtocol() const;
    void ClosePort();
    void ReturnToStoredSettings();

    void TakeBytes(std::span<const uint8_t> bytes);
    void TakeFrame(std::span<const uint8_t> stuffed);
    void TakeLine(std::string_view line);
    void EndLine();
    void CountMessage();

    const int slot_;
    const UecpTransport transport_;
    const uint16_t port_;
    const uint32_t affinityMask_;
    UecpLinkState& link_;
    RdsGenerator& rds_;

    std::atomic<bool> stop_{false};
    platform::CEvent wake_;  // socket traffic signals it too
    platform::CSocket portSocket_;
    platform::CSocket client_;
    std::optional<CProtocolCheck> check_;  // of the client
    std::list<Caller> callers_;            // oldest first
    UecpFrameReader frames_;
    UecpLineReader lines_;
    UecpTextCommands commands_;
    platform::CThread thread_;
};

std::unique_ptr<UecpServer> StGen_UecpStart(int slot, UecpTransport transport, uint16_t port, UecpLinkState& link,
                                            RdsGenerator& rds, uint32_t affinityMask = UecpServer::kAllProcessors);

// At shutdown, to all servers before the first is destroyed.
void StGen_UecpSignalStop(UecpServer& server);

// While the engine goes on: also clears the slot's status and frees the server.
void StGen_UecpClose(std::unique_ptr<UecpServer>& server);

// --- Idle: no program switches these on ---
void StGen_UecpStop(UecpServer& server);  // ends the thread, and keeps the rest
