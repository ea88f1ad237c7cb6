#pragma once

#include <algorithm>
#include <array>
#include <memory>

#include "nfcommonlib/data/buffers/Fifo.h"

// Queue of float audio between the two sides of a resampler, with its channels interleaved. It has a lock, since both
// sides may discard. Amounts are frames.
class CFrameFifo {
public:
    static constexpr int kMaxChannels = 64;

    void Create(int channels, int frames, const char* name);
    void Destroy() { fifo_.reset(); }

    // Returns the frames written. With discardOldest, old frames make room.
    int Put(const float* const* channels, int frames, bool discardOldest);

    // Hands out what waits, up to this many frames, as sink(channel, firstFrame, samples, count) with every
    // GetChannels()th of the samples. Returns the frames taken.
    template <class Sink>
    int Get(int frames, Sink&& sink) {
        if (!fifo_) return 0;
        std::array<float, kPieceSamples> piece;
        const int frameBytes = FrameBytes();
        const int taken = fifo_->GetPieces(
            frames * frameBytes, false, PieceFrames() * frameBytes, piece.data(), [&](int offset, int bytes) {
                for (int channel = 0; channel < channels_; ++channel) {
                    sink(channel, offset / frameBytes, piece.data() + channel, bytes / frameBytes);
                }
            });
        return taken / frameBytes;
    }

    void Clear();

    int GetChannels() const { return channels_; }
    int GetFill() const { return fifo_ ? fifo_->GetUsed() / FrameBytes() : 0; }
    int GetFree() const { return fifo_ ? fifo_->GetFree() / FrameBytes() : 0; }

    // --- Idle: no program switches these on ---
    // Keeps the queued frames. Reallocates only when the ring is too small or far too big.
    void Resize(int frames);
    void Skip(int frames);

private:
    static constexpr int kPieceSamples = 1024;

    int FrameBytes() const { return channels_ * static_cast<int>(sizeof(float)); }
    int PieceFrames() const { return kPieceSamples / channels_; }
    std::unique_ptr<CFifo> Make(int bytes) const;

    std::unique_ptr<CFifo> fifo_;
    std::string name_;
    int channels_ = 1;
};
