#pragma once

#include <atomic>
#include <cstdint>

#include "nfcommonlib/data/buffers/MultiFifo.h"

// The FIFO from the player's thread to the audio thread. Its audio runs from when it is half full until it is empty.
class CPlaybackOutput {
public:
    CPlaybackOutput(int channels, int frames);

    // --- The player ---
    int GetRoom() const;  // frames
    void Put(const int32_t* const* rows, int frames);
    void SetComplete() { isComplete_ = true; }  // no more comes for now: it starts with what there is
    // What waits will not be heard. Running audio fades out, and silence bridges the moment until there is more.
    void Drop() { dropUpTo_ = put_; }
    bool IsDrained() const { return fifo_.GetFill() == 0 && !isRunning_; }

    // --- The audio thread, one of them in every block ---
    bool Read(int32_t* const* rows, int frames);  // false, and silence, while it does not run
    void Rest();                                  // it keeps its place
    bool IsReady() const;                         // the next Read would give audio

private:
    int GetFill() const;
    void Take(int32_t* const* rows, int frames);
    void SkipDropped(int64_t upTo);

    const int channels_, capacity_;
    CMultiFifo fifo_;
    int64_t put_ = 0, taken_ = 0;  // frames ever
    std::atomic<int64_t> dropUpTo_{0};
    std::atomic<bool> isComplete_{false}, isRunning_{false};
    int bridgeFrames_ = 0;
};
