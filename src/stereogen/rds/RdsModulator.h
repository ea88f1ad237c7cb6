#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <vector>

#include "nfcommonlib/threads/NfShared.h"

// Pilot, stereo subcarrier, RDS carrier and RDS baseband of one composite sample, all of one phase. Amplitudes are 1.
struct RdsSample {
    float pilot = 0;
    float subcarrierSine = 0;
    float carrier = 0;
    float baseband = 0;
    float subcarrierCosine = 0;
    float phase = 0;  // of the pilot, in cycles
};

// Makes the carriers and clocks the RDS data out of them: 16 pilot cycles are one bit, 1187.5 a second.
class RdsModulator {
public:
    using BitSource = std::function<bool(bool& bit)>;  // false when there is no data; a 0 is sent then

    explicit RdsModulator(BitSource nextBit);

    // externalSource: samples come from the ring; before the first and when it runs dry, the carriers go on without
    // data. Receivers hear a jump of the pilot as a tick. So the ring's carriers take over in the moment at which they
    // meet our own, some milliseconds after the first sample has been pushed, and ours go on where the ring ends.
    RdsSample NextSample(bool externalSource);

    // Not while another thread takes samples.
    void SetRate(double rate);

    // Reference 31250 instead of 19000 Hz, with the stereo subcarrier at the reference frequency itself. Takes effect
    // at the next SetRate.
    void SetPilot31250(bool on) { pilot31250_ = on; }
    bool GetPilot31250() const { return pilot31250_; }
    float GetCarrierPhaseOffset() const { return 0.0f; }  // the carrier is exactly the third harmonic
    void SetOutputEnabled(bool enabled) { outputEnabled_ = enabled; }

    // One producer. A full ring drops the sample.
    void PushExternalSample(const RdsSample& sample);

    // Of the last sample, in cycles from 0 to 1; -1 before the first.
    float GetPilotPhase() const { return lastPhase_; }

    // --- Idle: no program switches these on ---
    void ClearExternalSamples();

private:
    struct TableEntry {
        RdsSample sample;
        int32_t cycleStarts;  // reference cycles that begin at this sample
    };

    RdsSample ComputeSample(double phase) const;
    const RdsSample* PeekExternal() const;
    bool MeetsOwnPhase(const RdsSample& external) const;
    size_t FindTablePosition(double phase) const;
    void CountCycles(int cycles);
    void StartBit();

    const BitSource nextBit_;
    CNfShared<bool> outputEnabled_ = false;
    CNfShared<bool> pilot31250_ = false;
    CNfShared<float> lastPhase_ = -1.0f;

    double rate_ = 0;
    int reference_ = 0;
    bool subcarrierAtReference_ = false;
    double phase_ = 0;              // cycles; used without a table and after external samples
    bool isExternal_ = false;       // the last sample came from the ring
    bool followsExternal_ = false;  // and all since the last that did bridge a gap of it
    double meetingDistance_ = 0;    // cycles between phases that count as equal
    double phaseIncrement_ = 0;     // cycles a sample

    // One exact repeat period of the carriers; empty when the rate has none that is short enough.
    std::vector<TableEntry> table_;
    size_t tablePosition_ = 0;

    int cyclesOfBit_ = 0;
    bool symbol_ = false;
    float symbolSign_ = 0;
    std::vector<float> symbolShape_;
    size_t shapePosition_ = 0;

    std::vector<RdsSample> ring_;
    std::atomic<uint32_t> ringWritten_{0};
    std::atomic<uint32_t> ringRead_{0};
};
