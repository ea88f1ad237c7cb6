#pragma once

#include <cstdint>
#include <string>

#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/threads/Clock.h"
#include "snmp/agent/LinkProtocol.h"
#include "snmp/items/MibwrightItemList.h"

namespace SimpleComm {
class CPackage;
}

namespace snmp {

struct UpdateRecord {
    std::string humanPath;
    std::string text;
    int32_t integer = 0;
    bool isText = false;
};

// Called on the link's threads, with the value lock held.
class CMibwright_Generator_Callback : public CTrapReceiver {
public:
    virtual void OnItemNotFound(const std::string& /*humanPath*/) {}
    virtual bool WantsUpdateRecords() { return false; }
    virtual void OnUpdateRecord(const UpdateRecord&) {}

    // --- Idle: no program switches these on ---
    virtual void OnItemUpdated(const CMibwright_Item&) {}

protected:
    ~CMibwright_Generator_Callback() = default;
};

struct GeneratorSettings {
    std::string itemFile;
    std::string host = "127.0.0.1";
    int port = kLinkPort;
};

// Owns the items and fills them with the engine's values. Its thread connects again whenever the connection is lost,
// and notices when the engine falls silent.
class CMibwright_Generator final : private CSimpleThreadHandler {
public:
    explicit CMibwright_Generator(CMibwright_Generator_Callback& owner) : owner_(owner) {}
    ~CMibwright_Generator() override { Stop(); }

    // Once. False when the item file does not exist; there are no items then, and no thread.
    bool Setup(const GeneratorSettings& settings);
    void Stop() { thread_.Stop(); }

    // The list is fixed after Setup. Hold the lock while reading its items' values.
    const CMibwright_ItemList& GetItemList() const { return items_; }
    CSimpleMutex& GetValueLock() { return valueLock_; }

private:
    friend class CMibwright_TcpClient;

    void ReadItemFile();
    void ThreadProc(CSimpleThread& thread) override;
    void InvalidateItems();
    void CheckSilence();

    // On the connection's thread. False ends the connection.
    bool HandlePackage(const SimpleComm::CPackage& package);
    void OnClosed();

    // With the value lock held.
    bool HandleListStart(const SimpleComm::CPackage& package);
    void HandleKeepAlive();
    void HandleValue(const SimpleComm::CPackage& package);
    void NoteSignOfLife();
    void SetLinkItem(CMibwright_Item* item, int32_t value);

    CMibwright_Generator_Callback& owner_;
    GeneratorSettings settings_;
    CMibwright_ItemList items_;

    CSimpleMutex valueLock_{"CMibwright_Generator::mutexValues"};  // also of the two below
    platform::TickMs lastReceiveTick_ = 0;
    int keepAliveCount_ = 0;

    CSimpleThread thread_{"CMibwright_Generator::title", this};
};

}  // namespace snmp
