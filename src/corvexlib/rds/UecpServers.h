#pragma once

#include <array>
#include <memory>
#include <mutex>

#include "nfcommonlib/net/WhitelistGate.h"
#include "stereogen/rds/uecp/UecpLinkState.h"

class RdsGenerator;
class UecpServer;
enum class UecpTransport;

// The servers through which station automation reaches the RDS unit. Any thread but those of the servers.
class CUecpServers {
public:
    struct Settings {
        UecpTransport transport{};
        bool textMode = false;  // command lines in place of binary frames
        int port = 0;           // 0: no server
        bool operator==(const Settings&) const = default;
    };

    CUecpServers();
    ~CUecpServers();

    void Bind(RdsGenerator* rds, UecpLinkState* link);  // before the rest; they outlive Stop

    void Apply(int slot, const Settings& wanted);  // starts, restarts or ends the server of the slot
    void SignalStop();
    void Stop();  // for good

private:
    struct Slot {
        Settings settings;
        std::unique_ptr<UecpServer> server;
    };

    CWhitelistGate gate_{"UECP"};
    std::mutex mutex_;
    std::array<Slot, kUecpSlots> slots_;
    RdsGenerator* rds_ = nullptr;
    UecpLinkState* link_ = nullptr;
};
