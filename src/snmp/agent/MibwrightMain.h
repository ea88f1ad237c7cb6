#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <optional>
#include <span>
#include <string>

#include "nfcommonlib/net/TcpConsole.h"
#include "platform/threads/Event.h"
#include "snmp/agent/Messages.h"
#include "snmp/agent/MibwrightGenerator.h"

namespace snmp {

// The agent as its host sees it: it answers GET and GETNEXT with the engine's values, refuses every SET, and queues
// traps. What it does can be watched on its console, TCP port 3230. All operations are for the host's thread.
class CMibwrightMain final : private CMibwright_Generator_Callback {
public:
    // Beyond this the oldest traps are dropped: the newest tell the present state.
    static constexpr size_t kMaxQueuedTraps = 4096;

    ~CMibwrightMain() { Close(); }

    // Once. For "/x/Mibwright.so" the settings stand in "/x/Mibwright.ini" and, unless those name another file, the
    // items in "/x/Mibwright.xml". Without items the agent answers nothing and its region is empty.
    void Init(const std::string& libraryPath, int enginePort = kLinkPort);
    void Close();

    const Oid& GetRegion() const { return generator_.GetItemList().GetRoot(); }
    [[nodiscard]] QueryResult Query(PduType type, std::span<Binding> bindings);

    // The event is set whenever a trap is queued.
    platform::CEvent& GetTrapEvent() { return trapEvent_; }
    std::optional<TrapMessage> NextTrap();

private:
    struct QueuedTrap {
        const CMibwright_Item_Trap* trap;
        Value value;
    };

    void LogItems();
    ErrorStatus Answer(PduType type, Binding& binding);
    ErrorStatus Get(Binding& binding);
    ErrorStatus GetNext(Binding& binding);

    void OnTrap(const CMibwright_Item_Trap& trap) override;
    void OnItemNotFound(const std::string& humanPath) override;
    bool WantsUpdateRecords() override { return true; }
    void OnUpdateRecord(const UpdateRecord& record) override;

    CTcpConsole console_;
    int64_t startUs_ = 0;
    platform::CEvent trapEvent_;
    CSimpleMutex trapLock_{"CMibwrightMain::mutexTrapQueue"};  // taken inside the value lock
    std::deque<QueuedTrap> traps_;
    CMibwright_Generator generator_{*this};
};

}  // namespace snmp
