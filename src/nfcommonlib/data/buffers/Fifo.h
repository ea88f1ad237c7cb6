#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>

// Where a ring stands. The other fields and the order are those of rings that programs share (CSharedFifo in idle/); a
// change would need a new name for those, and touches nothing else.
struct CFifoHeader {
    std::atomic<int32_t> events{0};   // overruns and underruns
    std::atomic<int32_t> balance{0};  // bytes of all overruns less those of all underruns
    std::atomic<uint32_t> start{0}, end{0};
    std::atomic<uint32_t> write{0}, read{0};
    std::atomic<uint32_t> userValue{0};
    std::atomic<uint32_t> reserve{0};  // bytes held back from the free space
    std::atomic<uint32_t> capacity{0};
    uint32_t spare[35] = {};
};
static_assert(sizeof(CFifoHeader) == 176);

// Byte ring between one thread that puts and one that gets, without locks.
//
// Put with discardOldest moves the getter's position, Get with repeatOnUnderrun reads what may be overwritten
// meanwhile, and Reset moves both: unless one thread does both sides, call CreateLock first.
class CFifo {
public:
    explicit CFifo(int size);
    virtual ~CFifo();
    CFifo(const CFifo&) = delete;
    CFifo& operator=(const CFifo&) = delete;

    // These return the number of bytes moved. Null data puts zeros, a null destination discards. With discardOldest the
    // newest bytes stay, also of a block that is longer than the ring.
    int Put(const void* data, int n, bool discardOldest = false);
    int PutZeros(int n);  // as many as are free, without counting an overrun
    int Get(void* dest, int n, bool repeatOnUnderrun = false);
    int Peek(void* dest, int n, bool repeatOnUnderrun = false);
    void Skip(int n);  // a frame that is partly skipped goes whole

    void Reset();
    int GetUsed() const { return static_cast<int>(Used()); }
    int GetFree() const { return static_cast<int>(Free()); }
    int GetSize() const { return static_cast<int>(capacity_) - 1; }

    void SetName(const std::string& name) { name_ = name; }  // for the lines of SetReportOverruns
    void CreateLock();

    // From now on only whole frames of this many bytes are moved, so that interleaved channels never change places.
    void SetFrameBytes(int frameBytes) { frameBytes_ = frameBytes > 1 ? static_cast<uint32_t>(frameBytes) : 1; }

    // As Put and Get, for data that doesn't lie in one piece: source(offset, n) fills the piece, sink(offset, n) takes
    // it; n is at most pieceBytes, a multiple of the frame.
    template <class Source>
    int PutPieces(int n, bool discardOldest, int pieceBytes, void* piece, Source&& source) {
        Transfer transfer(*this);
        const int accepted = BeginPut(transfer, n, discardOldest);
        for (int offset = 0, k; offset < accepted; offset += k) {
            k = accepted - offset < pieceBytes ? accepted - offset : pieceBytes;
            source(transfer.first + offset, k);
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

    // --- Idle: no program switches these on ---
    int GetNewest(void* dest, int n);  // the last n bytes written, or 0 when fewer wait
    int GetEvents() const { return header_->events; }
    int GetBalance() const { return header_->balance; }
    uint64_t GetTotalGot() const { return totalGot_.load(std::memory_order_relaxed); }  // peeked bytes included
    void ResetTotals();
    void SetReportOverruns(bool report) { reportOverruns_ = report; }  // as debug texts
    void MoveTo(CFifo& other);
    // 0: keep the present FIFO (which may be null), else the size to make a new one with.
    static int ComputeNewSize(const CFifo* fifo, int wanted, bool force, int granularity);

protected:
    // Idle, too: for CSharedFifo, whose ring another process sees. Its memory takes the place of our own, and the other
    // side is told of each move.
    void UseMemory(CFifoHeader& header, uint8_t* ring, uint32_t capacity);
    virtual void OnPut() {}
    virtual void OnGot() {}

private:
    // One move of bytes: holds the lock, when there is one, and the position that is published at the end.
    struct Transfer {
        explicit Transfer(const CFifo& fifo) {
            if (fifo.lock_) lock = std::unique_lock(*fifo.lock_);
        }
        std::unique_lock<std::recursive_mutex> lock;
        uint32_t position = 0;
        int first = 0;  // of the bytes to put: those before it are too old for the ring
    };

    uint32_t Load(const std::atomic<uint32_t>& position) const;
    uint32_t Used() const;
    uint32_t Free() const;
    uint32_t WholeFrames(uint32_t n) const { return n - n % frameBytes_; }
    uint32_t Moved(uint32_t position, uint32_t n) const;
    void CountEvent(int32_t bytes);
    void Discard(uint32_t n);

    int BeginPut(Transfer& transfer, int n, bool discardOldest);
    void CopyIn(Transfer& transfer, const void* data, int n);
    int EndPut(const Transfer& transfer, int n);
    int BeginGet(Transfer& transfer, int n, bool repeatOnUnderrun, bool isPeek = false);
    void CopyOut(Transfer& transfer, void* dest, int n) const;
    int EndGet(const Transfer& transfer, int n);

    uint32_t capacity_;  // of the ring, one more than the FIFO holds
    std::unique_ptr<uint8_t[]> memory_;
    uint8_t* ring_;
    CFifoHeader ownHeader_;
    CFifoHeader* header_ = &ownHeader_;

    std::atomic<uint64_t> totalGot_{0};
    uint32_t frameBytes_ = 1;
    bool reportOverruns_ = false;
    std::string name_;
    std::unique_ptr<std::recursive_mutex> lock_;  // so that a source or sink might use the FIFO itself; none does
};
