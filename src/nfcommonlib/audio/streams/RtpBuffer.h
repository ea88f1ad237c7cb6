#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

#include "nfcommonlib/audio/PeakHoldWindows.h"
#include "nfcommonlib/audio/streams/RtpBufferLogic.h"

// Implemented by receivers. The first four and the last are called on the network thread, OnPacketMissing on the
// reader's.
class CRtpBufferCallback {
public:
    // Write one packet's samples to each channel.
    virtual void OnCopySamples(const RtpPacketEvent& event, int32_t* const* channels) = 0;
    virtual void OnGap(const RtpGapEvent& /*gap*/) {}
    // A packet that came late, but before it was needed. True counts it as used.
    virtual bool OnLatePacket(const void* /*data*/) { return false; }
    virtual void OnResync() {}
    virtual void OnPacketMissing(uint16_t /*sequence*/) {}
    virtual void OnPacketRejected(const RtpPacketEvent& /*event*/) {}

protected:
    ~CRtpBufferCallback() = default;
};

// Jitter buffer: packets go in as the network brings them, blocks of samples come out in order, with silence where a
// packet never came. One network thread calls CheckPacket or InsertNext, one reader calls the Read operations; there is
// no lock between them, and after Start no allocation.
class CRtpBuffer : public CRtpBufferLogic, private CRtpBufferLogic_Callback {
public:
    struct FixedStorage {
        int slots = 0;
        int blockSize = 0;
        int ringLength = 0;
    };

    CRtpBuffer();

    // Settings, to be made before Start together with those of the logic.
    int channelCount = 0;
    int blockSize = 0;   // samples that a read returns for each channel
    int ringLength = 0;  // wanted; the next common multiple of packet and block is taken
    int extraLatency = 0;
    bool priming = false;               // for ReadBlockPrimed
    bool toleratesDoubleWrite = false;  // two copies of each packet are usual
    FixedStorage fixedStorage;          // with a ring length: never allocate more than this
    CRtpBufferCallback* owner = nullptr;

    // False when there is no memory; every read fails then. Both threads must be quiet.
    bool Start();
    void ResetStatistics() override;
    void RequestReset() { resetRequested_ = true; }  // empties it at the next read

    bool HasBlock(int offset) const;  // offset in packets moves the limit towards the newest
    int GetAvailable(int offset) const;

    // On success the read pointers show the block inside the ring, valid until it has gone round.
    bool ReadBlock();
    const int32_t* const* GetReadPointers() const { return readPointers_.data(); }

    int GetRingLength() const { return length_; }
    bool HasNewData() const { return hasNewData_; }  // of the last packet: it wasn't there yet

    struct Counts {
        std::atomic<int> rejected{0};
        std::atomic<int> lateRefused{0};
        std::atomic<int> lateUsed{0};
        std::atomic<int> missing{0};
        std::atomic<int> excess{0};  // packets written too often, and skips
        std::atomic<int> underruns{0};
    };
    const Counts& GetCounts() const { return counts_; }

    // --- Idle: no program switches these on ---
    // For a writer on the same clock: waits until half a block and the extra latency are there, and skips ahead when
    // too much is. The read pointers show silence when it fails.
    bool ReadBlockPrimed();
    bool IsPrimed() const { return primed_; }
    int GetWriteMinFill() const;  // in priming mode, over some seconds; 0 when nothing was recorded
    int GetReadMinFill() const;

private:
    void OnPacketEvent(const RtpPacketEvent& event) override;
    void OnGapEvent(const RtpGapEvent& gap) override;
    void OnResync() override;

    bool ChooseLength();
    void ResetReader();
    void SkipTo(int position);
    void TakeSlot(int slot);
    void ShowSilence();
    int GetLatencySlot(int offset) const;

    int length_ = 0;                            // samples of each channel's ring
    std::vector<std::atomic<uint8_t>> writes_;  // how often each slot was written since it was read
    std::vector<int32_t> ring_;
    std::vector<int32_t> silence_;
    std::vector<int32_t*> writePointers_;
    std::vector<const int32_t*> readPointers_;
    std::atomic<int> readPosition_{0};
    std::atomic<bool> primed_{false};
    std::atomic<bool> resetRequested_{false};
    std::atomic<bool> hasNewData_{false};
    Counts counts_;
    CPeakHoldWindows writeFill_;
    CPeakHoldWindows readFill_;
    std::atomic<int> writeFillPeak_{0};
    std::atomic<int> readFillPeak_{0};
    std::atomic<bool> writeFillReset_{false};
};
