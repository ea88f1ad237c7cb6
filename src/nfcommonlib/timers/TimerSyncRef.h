#pragma once

#include <cstdint>
#include <string>

#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfcommonlib/timers/MultimediaTimer.h"

class CTimerSyncRef;

class ITimerSyncRef {
public:
    virtual void OnTimerSyncRef(CTimerSyncRef* reference, int samples) = 0;

protected:
    ~ITimerSyncRef() = default;
};

// Turns the ticks of a shared timer into a steady flow of sample counts, as an audio device would ask for them.
class CTimerSyncRef : public CTimerHandler {
public:
    enum class Mode {
        Blocks = 0,          // idle: whole blocks, in steps of 3 ms
        Multiples = 1,       // idle: what is due at each tick, in multiples of 4 samples
        AdjustedBlocks = 2,  // whole blocks at a rate that the consumer may change, in steps of 1 ms
    };

    CTimerSyncRef();
    ~CTimerSyncRef() override;

    void SetName(const std::string& name) { name_ = name; }
    void SetConsumer(ITimerSyncRef* consumer) { consumer_ = consumer; }
    void Setup(double sampleRate, int blockSize, Mode mode);  // and starts; does nothing without a rate and a block
    void SetRate(double sampleRate);                          // for AdjustedBlocks, from any thread
    void Stop();

    void OnTimer(CTimerBase* timer) override;
    void Deliver(int64_t nowUs);  // one tick at this time

private:
    void DeliverBlocks();

    std::string name_;
    ITimerSyncRef* consumer_ = nullptr;
    int blockSize_ = 0;
    double samplesPerStep_ = 0;  // of the modes with a fixed rate
    double samplesDue_ = 0;
    double samplesDelivered_ = 0;
    Mode mode_ = Mode::Blocks;
    CSimpleMutex lock_{"CTimerSyncRef::Mutex"};
    double samplesPerMs_ = 0;  // under the lock
    int stepMs_ = 3;
    int64_t startUs_ = 0;  // 0: no tick yet
    int64_t nextStepUs_ = 0;
    CSharedTimer timer_;  // last: it stops first
};
