#include "nfcommonlib/audio/resamplers/FrameFifo.h"

std::unique_ptr<CFifo> CFrameFifo::Make(int bytes) const {
    auto fifo = std::make_unique<CFifo>(bytes);
    fifo->SetFrameBytes(FrameBytes());
    fifo->SetName(name_);
    fifo->CreateLock();
    return fifo;
}

void CFrameFifo::Create(int channels, int frames, const char* name) {
    channels_ = std::clamp(channels, 1, kMaxChannels);
    name_ = name;
    fifo_ = Make(std::max(frames, 0) * FrameBytes());
}

int CFrameFifo::Put(const float* const* channels, int frames, bool discardOldest) {
    if (!fifo_) return 0;
    std::array<float, kPieceSamples> piece;
    const int frameBytes = FrameBytes();
    const auto interleave = [&](int offset, int bytes) {
        const int first = offset / frameBytes, count = bytes / frameBytes;
        if (channels_ == 2) {
            const float *left = channels[0] + first, *right = channels[1] + first;
            for (int i = 0; i < count; ++i) {
                piece[2 * i] = left[i];
                piece[2 * i + 1] = right[i];
            }
            return;
        }
        for (int channel = 0; channel < channels_; ++channel) {
            const float* source = channels[channel] + first;
            for (int i = 0; i < count; ++i) piece[i * channels_ + channel] = source[i];
        }
    };
    return fifo_->PutPieces(frames * frameBytes, discardOldest, PieceFrames() * frameBytes, piece.data(), interleave) /
           frameBytes;
}

void CFrameFifo::Clear() {
    if (fifo_) fifo_->Reset();
}

// --- Idle: no program switches these on ---

void CFrameFifo::Resize(int frames) {
    const int bytes = CFifo::ComputeNewSize(fifo_.get(), frames * FrameBytes(), false, FrameBytes());
    if (!fifo_ || bytes == 0) return;
    auto replacement = Make(bytes);
    fifo_->MoveTo(*replacement);
    fifo_ = std::move(replacement);
}

void CFrameFifo::Skip(int frames) {
    if (fifo_ && frames > 0) fifo_->Skip(frames * FrameBytes());
}
