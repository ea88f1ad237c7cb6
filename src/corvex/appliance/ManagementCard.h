#pragma once

#include <cstdint>
#include <functional>
#include <optional>

#include "serialcommdev/blocks/QM468Nf.h"

class CLogMgrClient;

// The appliance's management card as this engine uses it. Unless the configuration names one, it does nothing and takes
// no time.
class CManagementCard {
public:
    using KeepWaiting = std::function<bool()>;

    void DeclareConfig(CNfBuilder& config) { card_.DeclareConfig(config); }
    void DeclareStatus(CNfBuilder& tree);  // a page of its own

    // Sets the card's clock, and waits up to ten seconds for it: the sound device follows that clock.
    void Start(int sampleRate, int clockMode, CLogMgrClient& log, const KeepWaiting& keepWaiting);
    bool IsRunning() const { return card_.IsRunning(); }
    void Reset(const KeepWaiting& keepWaiting) { card_.ResetCard(keepWaiting); }
    void Stop() { card_.Stop(); }

    // --- Any thread ---
    void SetBypass(bool on) { card_.SetBypass(on); }  // on: the programme passes the relay, not the computer
    void BypassNow() { card_.BypassNow(); }           // waits for nothing

    // --- Maintenance timers, every 100 ms while it runs ---
    void Maintain();
    // The inputs are active low. None before the card has told them.
    std::optional<uint8_t> ExchangeContacts(uint8_t outputs);

private:
    serialcommdev::CQM468Nf card_;
    CNfParameter* powerAlarm_ = nullptr;  // owned by the tree; null without a card
};
