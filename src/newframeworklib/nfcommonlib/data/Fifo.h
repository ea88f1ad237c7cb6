#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>

#include "nfcommonlib/data/SharedKind.h"

// Byte ring between one thread that puts and one that gets, without locks. It may live in a named section that a second
// process opens. A FIFO without memory (an opened section that doesn't exist) answers 0 to everything.
//
// Put with discardOldest and Get or Peek with repeatOnUnderrun move the other side's position, and so do Reset and
// Skip: unless one thread does both sides, call CreateLock first. The lock works inside this process only.
class CFifo {
public:
    CFifo(int size, int userValue = 0, SharedKind kind = SharedKind::Heap, const char* sharedName = nullptr);
    virtual ~CFifo();
    CFifo(const CFifo&) = delete;
    CFifo& operator=(const CFifo&) = delete;

    // All return the number of bytes moved. Null data puts zeros, a null destination discards.
    int Put(const void* data, int n, bool discardOldest = false);
    int PutZeros(int n);
    int Get(void* dest, int n, bool repeatOnUnderrun = false);
    int Peek(void* dest, int n, bool repeatOnUnderrun = false);
    int GetNewest(void* dest, int n);  // the last n bytes written, or 0
    void Skip(int n);

    void Reset();
    void ResetTotals();
    int GetUsed() const;
    int GetFree() const;
    int GetSize() const;
    uint64_t GetTotalPut() const { return totalPut_.load(std::memory_order_relaxed); }
    uint64_t GetTotalGot() const { return totalGot_.load(std::memory_order_relaxed); }
    int GetEvents() const;   // overruns and underruns so far
    int GetBalance() const;  // bytes of all overruns less those of all underruns

    void SetName(const std::string& name) { name_ = name; }  // for the overrun lines
    void SetReportOverruns(bool report) { reportOverruns_ = report; }
    void CreateLock();
    // From now on only whole frames of this many bytes are moved, so that interleaved channels never swap.
    void SetFrameBytes(int frameBytes) { frameBytes_ = frameBytes; }

    void MoveTo(CFifo& other);
    // 0: keep the present FIFO (which may be null), else the size to make a new one with.
    static int ComputeNewSize(const CFifo* fifo, int wanted, bool force, int granularity);

    // As Put and Get, for data that isn't in one piece: source(dest, offset, n) and sink(bytes, offset, n) are called
    // with at most kPieceBytes, whole frames, in order.
    static constexpr int kPieceBytes = 4096;
    template <class Source>
    int PutPieces(int n, bool discardOldest, Source&& source);
    template <class Sink>
    int GetPieces(int n, bool repeatOnUnderrun, Sink&& sink);

private:
    struct Shared;
    struct Cursor {
        uint32_t position;
        int bytes;
    };
    class Guard;

    Cursor BeginPut(int n, bool discardOldest);
    void CopyIn(Cursor& cursor, const void* data, int n);
    void EndPut(const Cursor& cursor, int n);
    Cursor BeginGet(int n, bool repeatOnUnderrun);
    void CopyOut(Cursor& cursor, void* dest, int n) const;
    void EndGet(const Cursor& cursor, int n);

    std::atomic<uint64_t> totalPut_{0};
    std::atomic<uint64_t> totalGot_{0};
    uint8_t* block_ = nullptr;
    uint8_t* ring_ = nullptr;
    uint32_t capacity_ = 0;
    int frameBytes_ = 1;
    bool reportOverruns_ = false;
    std::string name_;
    std::unique_ptr<uint8_t[]> heap_;
    std::unique_ptr<Shared> shared_;
};
