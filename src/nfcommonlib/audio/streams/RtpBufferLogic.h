#pragma once

#include <atomic>
#include <cstdint>
#include <vector>

// What became of a packet. data is the receiver's own packet, handed back to it.
struct RtpPacketEvent {
    enum class Kind : uint8_t { Checked = 0, Inserted = 1 };
    Kind kind = Kind::Checked;
    uint16_t sequence = 0;
    uint32_t timestamp = 0;
    const void* data = nullptr;
    bool accepted = false;
    bool late = false;  // older than the newest
    bool outOfOrder = false;
    bool ahead = false;  // packets before it are missing so far
    int slot = -1;       // -1 when rejected
};

struct RtpGapEvent {
    uint16_t firstMissing = 0;
    uint16_t lastMissing = 0;
    const void* data = nullptr;
};

class CRtpBufferLogic_Callback {
public:
    virtual void OnPacketEvent(const RtpPacketEvent& event) = 0;
    virtual void OnGapEvent(const RtpGapEvent& gap) = 0;

protected:
    ~CRtpBufferLogic_Callback() = default;
};

// Judges packets by sequence number and timestamp and maps those it accepts to the slots of a ring. When too many
// packets in a row don't fit, the sender has started anew: the next one is taken as it comes.
//
// The network thread checks packets; the slots and counts may be read by the audio thread. Owners set the settings
// before the first packet.
class CRtpBufferLogic {
public:
    enum class Verdict { Valid = 0, TimeTooOld = 1, TimeTooNew = 2, SeqTooOld = 3, SeqTooNew = 4 };
    static const char* VerdictName(Verdict verdict);

    CRtpBufferLogic();
    virtual ~CRtpBufferLogic() = default;

    int samplesPerPacket = 0;  // by which timestamps advance
    int depth = 0;             // packets between reader and newest packet; older ones come too late
    int newPacketTolerance = 100;
    bool checkTimestamps = true;
    float resyncFraction = 0.8f;  // of the loss window that must be bad
    bool verbose = false;         // prints every verdict
    CRtpBufferLogic_Callback* callback = nullptr;

    bool CheckPacket(uint16_t sequence, uint32_t timestamp, const void* data);

    virtual void Reset();
    virtual void ResetStatistics();
    void SetSlots(int count);
    void ResetRing() { SetSlots(slots_); }
    void SetLossWindow(int packets);

    int GetResyncs() const { return resyncs_; }  // after the first synchronisation
    Verdict GetLastVerdict() const { return lastVerdict_; }
    int GetSlots() const { return slots_; }
    int GetNewestSlot() const { return newest_.load().slot; }
    bool IsFilling() const { return filling_; }

    // Always from 0 to b - 1.
    static int Mod(int64_t a, int b) { return static_cast<int>((a % b + b) % b); }

    // --- Idle: no program switches these on ---
    void InsertNext(const void* data);  // into the next slot, unchecked
    int GetRejected() const { return rejected_; }
    bool HasResynced() const { return resyncedNow_; }  // on the last packet

protected:
    virtual void OnResync() {}

    // The newest packet in order, for both threads.
    struct Newest {
        int32_t slot;
        uint32_t sequence;
    };
    Newest GetNewest() const { return newest_; }

private:
    Verdict Judge(int sequenceStep, int32_t timeStep) const;
    void CountLoss(bool good);
    bool Reject(RtpPacketEvent event, Verdict verdict);
    void MoveNewest();

    uint16_t expectedSequence_ = 0;
    uint32_t expectedTimestamp_ = 0;
    uint16_t lastSequence_ = 0;
    std::atomic<int> slots_{0};
    std::atomic<int> writeSlot_{0};
    std::atomic<Newest> newest_{Newest{}};
    std::atomic<bool> filling_{true};
    std::atomic<bool> resync_{true};

    std::vector<uint8_t> lossWindow_;  // 1 = good
    int goodPackets_ = 0;
    int lossIndex_ = 0;

    std::atomic<int> resyncs_{-1};
    std::atomic<int> rejected_{0};
    std::atomic<Verdict> lastVerdict_{Verdict::Valid};
    std::atomic<bool> resyncedNow_{false};
    std::atomic<bool> statisticsResetRequested_{false};
};
