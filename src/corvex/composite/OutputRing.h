#pragma once

#include <array>
#include <atomic>
#include <complex>
#include <cstdint>
#include <vector>

#include "nfcommonlib/data/buffers/CircularBuffer.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "platform/threads/Event.h"

// Where the programme waits for its composite. The stereo generator works in long blocks on threads of its own; what
// the audio thread puts in here comes out a fixed latency later, together with the composite that was made of it.
//
// The audio thread waits for nobody. Composite that comes too late is silence. A generator that is late for a while on
// end leaves out the programme that waits for it, but for the newest step, since it might never make up for it.
//
// The composite inputs travel with the programme, since the generator may take its RDS from them.
//
// Each thread works on copies of its own, and the ring itself is copied word by word as relaxed atomics. So a thread
// that is overtaken in the middle of its piece can spoil no more than frames whose time has passed.
//
// All lengths are frames of the programme; composite has four samples for each.
class COutputRing {
public:
    static constexpr int kCompositeFactor = 4;
    enum Row : int { kLeft, kRight, kExternal1, kExternal2, kComposite, kPilot, kRows };

    // Begins anew, with silence. While the audio thread rests, and not on it. The blocks are the audio thread's. The
    // delay is that by which the composite lags the programme that it is made of, and the step from one block of the
    // generator to the next, since they overlap by half. False for impossible sizes.
    [[nodiscard]] bool Restart(int blockFrames, int generatorDelay);
    int GetLatency() const { return latency_; }  // from GetInput to TakeOutput; 0 without a ring
    int GetBlockFrames() const { return blockFrames_; }
    // Gives the generator some 40 ms more, for good. The composite is silent for as long, and the programme repeats
    // itself. False at the limit. Any thread but the audio thread.
    [[nodiscard]] bool RaiseLatency();

    // --- Audio thread, once for each of its blocks, in this order ---
    [[nodiscard]] bool BeginBlock(int frames);  // false for another length: then nothing else may be called
    int32_t* const* GetInput() const { return input_.rows.data(); }  // up to kExternal2, to be written
    void CommitInput();                                              // hands the block to the processing thread
    // Whether the committed input completes a block of the generator. Before that there is no use in waking anybody.
    bool IsGeneratorDue() const;
    int32_t* const* TakeOutput();  // all rows, the caller's until the next block
    // Whether what the next block takes out is complete. For devices that can wait.
    bool AwaitNextBlock(uint32_t timeoutMs);

    // --- Processing thread ---
    // Calls work (rows, frames, isForGenerator) with the next piece, which is changed in place. What the generator
    // leaves out still goes to the processed outputs. False when there is none.
    template <class Work>
    bool ProcessNext(Work&& work) {
        const CGrabSimpleMutex guard(&ringLock_, "ProcessNext");
        if (!TakePiece()) return false;
        const bool isForGenerator = !isTooSlow_;
        work(piece_.rows.data(), ring_.GetProcessBlockSize(), isForGenerator);
        ReturnPiece(isForGenerator);
        return true;
    }

    // --- Thread of the generator ---
    // All that it delivers, from its first sample on.
    void AddComposite(const std::complex<float>* composite, const float* pilotReference, int samples);

    // Blocks that went out before their composite was there. A burst counts once a quarter of a second.
    int GetLateCount() const { return lateCount_; }

private:
    // Some frames of all rows, for one thread alone.
    struct Copy {
        void Create(int frames);

        std::vector<int32_t> samples;
        std::array<int32_t*, kRows> rows{};
    };

    bool IsComplete(int64_t endFrame) const { return endFrame <= 0 || endFrame * kCompositeFactor <= completeSamples_; }
    void CountLateBlock(int64_t endFrame);
    int64_t CountWaiting() const { return inputFrame_ - (fedFrames_ - firstFrame_); }  // with the piece in work
    void SkipLostRounds();
    bool TakePiece();
    void ReturnPiece(bool wasForGenerator);
    void WatchLateness(int64_t begin);

    CSimpleMutex ringLock_{"CCorvexInst::mutexRing"};
    CSimpleMutex compositeLock_{"CCorvexInst::mutexComposite"};  // in the lock order it comes last
    CCircularBuffer ring_;
    std::atomic<int> latency_{0}, blockFrames_{0};
    int leastLatency_ = 0, extraLatency_ = 0;
    int generatorDelay_ = 0;

    // The generator's count of everything since its start, and where the ring begins in it.
    int64_t fedFrames_ = 0;
    std::atomic<int64_t> firstFrame_{0};
    int64_t deliveredSamples_ = 0;
    int64_t lateSince_ = INT64_MAX;  // the ring's sample that was due when composite began to come too late
    std::atomic<bool> isTooSlow_{false};

    // Positions since the ring began.
    std::atomic<int64_t> inputFrame_{0};       // next frame that the audio thread writes
    std::atomic<int64_t> completeSamples_{0};  // composite is there up to here
    std::atomic<int64_t> goneSamples_{0};      // composite has been taken out up to here

    Copy input_, output_;  // the audio thread's
    Copy piece_;           // the processing thread's
    std::atomic<int> lateCount_{0};
    int holdOff_ = 0;
    platform::CEvent delivered_;
};
