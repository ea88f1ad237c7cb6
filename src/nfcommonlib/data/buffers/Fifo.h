#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>

#include "nfcommonlib/data/buffers/SharedKind.h"

// Byte ring between one thread that puts and one that gets, without locks. It may live in a named section that a second
// process opens. A FIFO without memory (an opened section that doesn't exist) answers 0 to everything.
//
// Put with discardOldest and Get with repeatOnUnderrun move the other side's position, and Reset moves both: unless one
// thread does both sides, call CreateLock first. The lock works inside this process only.
class CFifo {
public:
    explicit CFifo(int size, int userValue = 0, SharedKind kind = SharedKind::Heap, const char* sharedName = nullptr);
    virtual ~CFifo();
    CFifo(const CFifo&) = delete;
    CFifo& operator=(const CFifo&) = delete;

    // These return the number of bytes moved. Null data puts zeros, a null destination discards.
    int Put(const void* data, int n, bool discardOldest = false);
    int PutZeros(int n);  // as many as are free, without counting an overrun
    int Get(void* dest, int n, bool repeatOnUnderrun = false);
    int Peek(void* dest, int n, bool repeatOnUnderrun = false);
    int GetNewest(void* dest, int n);  // the last n bytes written, or 0 when fewer wait
    void Skip(int n);

    void Reset();
    void ResetTotals();
    int GetUsed() const;
    int GetFree() const;
    int GetSize() const { return block_ ? static_cast<int>(capacity_) - 1 : 0; }
    uint64_t GetTotalPut() const { return totalPut_.load(std::memory_order_relaxed); }
    uint64_t GetTotalGot() const { return totalGot_.load(std::memory_order_relaxed); }
    int GetEvents() const;   // overruns and underruns so far
    int GetBalance() const;  // bytes of all overruns less those of all underruns

    void SetName(const std::string& name) { name_ = name; }  // for the overrun lines
    void SetReportOverruns(bool report) { reportOverruns_ = report; }
    void CreateLock();

    // From now on only whole frames of this many bytes are moved, so that interleaved channels never change places.
    void SetFrameBytes(int frameBytes) { frameBytes_ = frameBytes > 1 ? static_cast<uint32_t>(frameBytes) : 1; }

    void MoveTo(CFifo& other);
    // 0: keep the present FIFO (which may be null), else the size to make a new one with.
    static int ComputeNewSize(const CFifo* fifo, int wanted, bool force, int granularity);

    // As Put and Get, for data that doesn't lie in one piece: source(offset, n) fills the piece, sink(offset, n) takes
    // it; n is at most pieceBytes, a multiple of the frame.
    template <class Source>
    int PutPieces(int n, bool discardOldest, int pieceBytes, void* piece, Source&& source) {
        Transfer transfer(*this);
        const int accepted = BeginPut(transfer, n, discardOldest);
        for (int offset = 0, k; offset < accepted; offset += k) {
            k = accepted - offset < pieceBytes ? accepted - offset : pieceBytes;
            source(offset, k);
            CopyIn(transfer, piece, k);
        }
        return EndPut(transfer, accepted);
    }
    template <class Sink>
    int GetPieces(int n, bool repeatOnUnderrun, int pieceBytes, void* piece, Sink&& sink) {
        Transfer transfer(*this);
        const int delivered = BeginGet(transfer, n, repeatOnUnderrun);
        for (int offset = 0, k; offset < delivered; offset += k) {
            k = delivered - offset < pieceBytes ? delivered - offset : pieceBytes;
            CopyOut(transfer, piece, k);
            sink(offset, k);
        }
        return EndGet(transfer, delivered);
    }

private:
    struct Shared;

    // One move of bytes: holds the lock, when there is one, and the position that is published at the end.
    struct Transfer {
        explicit Transfer(const CFifo& fifo) {
            if (fifo.lock_) lock = std::unique_lock(*fifo.lock_);
        }
        std::unique_lock<std::recursive_mutex> lock;
        uint32_t position = 0;
    };

    std::atomic_ref<uint32_t> Word(int offset) const;
    uint32_t LoadPosition(int offset) const;
    uint32_t Used() const;
    uint32_t Free() const;
    uint32_t WholeFrames(uint32_t n) const { return n - n % frameBytes_; }
    uint32_t Moved(uint32_t position, uint32_t n) const;
    void CountEvent(int32_t bytes);
    void Discard(uint32_t n);
    bool OpenShared(size_t blockBytes, SharedKind kind, const std::string& name);

    int BeginPut(Transfer& transfer, int n, bool discardOldest);
    void CopyIn(Transfer& transfer, const void* data, int n);
    int EndPut(const Transfer& transfer, int n);
    int BeginGet(Transfer& transfer, int n, bool repeatOnUnderrun, bool isPeek = false);
    void CopyOut(Transfer& transfer, void* dest, int n) const;
    int EndGet(const Transfer& transfer, int n);
    void SignalPut();
    void SignalGet();

    std::atomic<uint64_t> totalPut_{0};
    std::atomic<uint64_t> totalGot_{0};
    uint32_t* block_ = nullptr;  // header and ring
    uint8_t* ring_ = nullptr;
    uint32_t capacity_ = 0;  // of the ring, one more than the FIFO holds; never taken from shared memory again
    uint32_t frameBytes_ = 1;
    bool reportOverruns_ = false;
    std::string name_;
    std::unique_ptr<uint32_t[]> heap_;
    std::unique_ptr<Shared> shared_;
    std::unique_ptr<std::recursive_mutex> lock_;
};
