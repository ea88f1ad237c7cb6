#pragma once

#include <atomic>
#include <cstdint>

// Milliseconds of the system, never 0, so that 0 can mean "not set".
uint32_t GetTickCountNonZero();

// Tick of the last event of some kind (a packet, a clock message, a log write). Its age outlives the wrap of the ticks:
// whoever asks for it at least every 49 days never takes an old event for a new one. Callers pass TickCount() as now.
// All operations may be called from any thread, audio threads included.
class CDraggedTimestamp {
public:
    void Set(uint32_t now);
    void Clear() { stamp_ = 0; }
    bool IsSet() const { return stamp_ != 0; }

    // Milliseconds less the offset, so an event of this moment is a little below 0; maxAge when not set.
    int32_t GetAge(uint32_t now) const;
    bool IsYoungerThan(uint32_t now, int32_t ms) const { return IsSet() && GetAge(now) < ms; }

    int32_t offset = 50;          // ms taken off every age
    int32_t maxAge = 0x40000000;  // ms, about 12 days

private:
    mutable std::atomic<uint32_t> stamp_{0};
};

// --- Idle: no program switches these on ---

// Elapsed time beyond the 49.7 days of a tick count, when it is read at least that often. For one thread.
class CTickElapsed64 {
public:
    CTickElapsed64() { Reset(); }
    void Reset();
    uint64_t GetElapsedMs();

private:
    uint32_t start_ = 0;
    uint32_t last_ = 0;
    uint64_t carry_ = 0;
};
