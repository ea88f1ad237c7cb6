#pragma once

#include <map>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "nfcommonlib/net/TcpConsole.h"
#include "nfcommonlib/timers/UtilityTimer.h"

namespace aoip {

struct CSxRemoteSource;

struct SxAdvertisedSource {
    uint32_t id = 0;   // its stream's address
    std::string text;  // as in CSxRemoteSource
    uint32_t terminalId = 0;
    std::string terminalName;
    bool operator==(const SxAdvertisedSource&) const = default;
};

// On the timer's thread, with no lock held.
class CSxAdvListClient {
public:
    virtual void OnSourcesChanged(const std::vector<SxAdvertisedSource>& sources) = 0;  // or new
    virtual void OnSourcesDeleted(const std::vector<uint32_t>& ids) = 0;

protected:
    ~CSxAdvListClient() = default;
};

// Stands between the advertisement daemon and the lists that operators see. It hands changes over in batches, and
// delays deletions, so that a source does not flicker when its terminal advertises anew. A source that two terminals
// announce, a main and a backup device, stays for as long as either does. Any thread.
class CSxAdvListStabilizer final : private CUtilityTimerCallback {
public:
    static constexpr size_t kMaxSources = 10000;  // anybody can make them up

    ~CSxAdvListStabilizer() { Shutdown(); }

    void Init(int periodMs, CSxAdvListClient& client);
    void PrimeKill() { timer_.Suspend(); }
    void Shutdown();

    [[nodiscard]] bool Add(const CSxRemoteSource& source);  // false: no room
    void DeleteTerminals(std::span<const uint32_t> terminalIds, bool isQuick);
    void Purge();     // nobody listens any more
    void HandOver();  // what the timer does

private:
    using Announcement = std::pair<uint32_t, uint32_t>;  // source, terminal
    using CSxTermInfo = std::set<uint32_t>;              // its sources

    void OnTimer(CUtilityTimer* /*timer*/) override { HandOver(); }
    bool HasRoomFor(Announcement announcement) const;
    void ScheduleDeletion(const char* step, const SxAdvertisedSource& source, int seconds);
    std::vector<uint32_t> TakeDueDeletions();
    std::vector<SxAdvertisedSource> TakeAdditions();
    void Trace(const char* step, const SxAdvertisedSource& source, const std::string& outcome);

    CSxAdvListClient* client_ = nullptr;
    CSimpleMutex mutex_{"CSxAdvListStabilizer::mutex"};
    std::map<uint32_t, CSxTermInfo> terminals_;
    std::map<Announcement, SxAdvertisedSource> announced_;
    std::map<uint32_t, SxAdvertisedSource> additions_, known_;  // by source: to be handed over; handed over
    std::map<uint32_t, platform::TickMs> deletions_;            // by source: when it is due
    CTcpConsole console_;
    CUtilityTimer timer_;
};

}  // namespace aoip
