#pragma once

#include <cstdint>
#include <mutex>
#include <vector>

#include "nfcommonlib/timers/UtilityTimer.h"

namespace aoip {

class CSxGPIO;

class CSxGPIO_Callback {
public:
    // Bits of either direction have changed, or were set for the first time. On the timer's thread, at most every 10
    // ms, with no lock held.
    virtual void OnSxGpioChanged(CSxGPIO& gpio) = 0;

protected:
    ~CSxGPIO_Callback() = default;
};

// What a contact reads, and why. Until the network tells of it, a contact of another device is taken to be open, which
// is high. Without a device a port is what routing controllers make of it, and that begins low.
struct SxContact {
    bool level = false;
    bool isTold = false;     // somebody has set it
    bool hasDevice = false;  // that it follows
};

// One contact. A pulse leaves it at the opposite level.
class CSxGPIObit {
public:
    const SxContact& Get() const { return contact_; }
    bool Set(bool value, int durationMs, platform::TickMs now);  // true when that is news
    bool Expire(platform::TickMs now);                           // true when a pulse has ended
    bool IsPulsing() const { return isPulsing_; }
    void SetHasDevice(bool hasDevice);

private:
    SxContact contact_;
    bool isPulsing_ = false, restoreValue_ = false;
    bool isFresh_ = false;  // a pulse outlives one tick of the timer, or the engine would never see a short one
    platform::TickMs dueTick_ = 0;
};

// The contacts that travel over the network, five to a port; pin i of port p is bit 5 p + i. The routing protocol names
// them as seen from outside: its GPO ports go from the network to the engine, its GPI ports the other way. Any thread
// but audio threads. Bits that do not exist read low and cannot be set.
class CSxGPIO final : private CUtilityTimerCallback {
public:
    static constexpr int kPinsPerPort = 5;

    ~CSxGPIO() { Stop(); }

    void Init(int networkToEnginePorts, int engineToNetworkPorts, CSxGPIO_Callback* callback);
    void Stop();  // the callback hears no more

    uint8_t GetPortBits(int port, bool engineToNetwork) const;                 // pin A is bit 0
    bool SetBit(int index, bool engineToNetwork, bool value, int durationMs);  // 0 ms: for good; true when it is news

    // Of the contacts that the network tells of.
    SxContact GetContact(int index) const;
    void SetHasDevice(int port, bool hasDevice);

    int NetworkToEnginePorts() const { return CountPorts(false); }
    int EngineToNetworkPorts() const { return CountPorts(true); }

    // --- Idle: no program switches these on ---
    bool GetBit(int index, bool engineToNetwork) const;

private:
    void OnTimer(CUtilityTimer* timer) override;
    int CountPorts(bool engineToNetwork) const;
    void SetPace(bool isBusy);

    mutable std::mutex mutex_;
    std::vector<CSxGPIObit> bits_[2];  // by engineToNetwork
    bool hasChanged_ = false, isRunning_ = false;
    CSxGPIO_Callback* callback_ = nullptr;
    CUtilityTimer timer_;
};

}  // namespace aoip
