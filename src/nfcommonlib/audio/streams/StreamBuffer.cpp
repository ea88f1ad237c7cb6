#include "nfcommonlib/audio/streams/StreamBuffer.h"

#include <algorithm>

namespace {

constexpr int64_t kFirstPosition = 1'000'000;
constexpr int kErrorAverageLength = 64;
constexpr int kErrorWarmUp = 8;

int64_t Shift(int64_t frames, int shift) {
    return shift >= 0 ? frames << shift : frames >> -shift;
}

int ShiftOf(const std::vector<int>& shifts, int channel) {
    return shifts.empty() ? 0 : shifts[channel];
}

int64_t EndOf(const CStreamBufferBlock& block) {
    return block.position + block.GetFrames();
}

}  // namespace

CStreamBufferBlock::CStreamBufferBlock(int frames, int channelCount, const std::vector<int>& channelShifts)
    : frames_(frames) {
    std::vector<int64_t> offsets;
    int64_t total = 0;
    for (int c = 0; c < channelCount; ++c) {
        offsets.push_back(total);
        total += Shift(frames, ShiftOf(channelShifts, c));
    }
    samples_.assign(total, 0);
    for (int64_t offset : offsets) channels_.push_back(samples_.data() + offset);
}

CStreamBuffer::CStreamBuffer(CStreamBufferCallback* callback)
    : callback_(callback), newest_(blocks_.end()), reading_(blocks_.end()) {
    fillError_.SetLength(kErrorAverageLength, kErrorWarmUp);
}

CStreamBuffer::~CStreamBuffer() {
    Stop();
}

bool CStreamBuffer::Configure(const CStreamBufferSettings& settings) {
    Stop();
    if (!settings.channelShifts.empty() && static_cast<int>(settings.channelShifts.size()) != settings.channelCount) {
        return false;
    }
    {
        CGrabSimpleMutex grab(&mutex_, "Configure");
        settings_ = settings;
        output_ = std::make_unique<CStreamBufferBlock>(settings.outputBlockSize, settings.channelCount,
                                                       settings.channelShifts);
        readPosition_ = -1;
        newestPosition_ = 0;
        nextPosition_ = kFirstPosition;
        nextIndex_ = 0;
        fillError_.Reset();
        running_ = true;
        ticking_ = true;
    }
    if (settings.timerDriven) {
        timer_.SetConsumer(this);
        timer_.SetName("CStreamBuffer::tsr_pll");
        timer_.Setup(settings.sampleRate, settings.outputBlockSize, CTimerSyncRef::Mode::AdjustedBlocks);
    }
    return true;
}

void CStreamBuffer::Stop() {
    {
        CGrabSimpleMutex grab(&mutex_, "Stop");
        DropAll();
        running_ = false;
    }
    timer_.Stop();  // waits for a tick, which takes the lock
}

void CStreamBuffer::Clear() {
    CGrabSimpleMutex grab(&mutex_, "Clear");
    DropAll();
}

void CStreamBuffer::DropAll() {
    blocks_.clear();
    newest_ = reading_ = blocks_.end();
    active_ = false;
}

bool CStreamBuffer::IsActive() const {
    CGrabSimpleMutex grab(&mutex_, "IsActive");
    return active_;
}

void CStreamBuffer::AddBlock(std::unique_ptr<CStreamBufferBlock> block) {
    CGrabSimpleMutex grab(&mutex_, "AddBlock");
    if (!running_ || block->GetChannelCount() != settings_.channelCount) return;
    if (block->position < 0) {
        block->position = nextPosition_;
        block->index = nextIndex_++;
        nextPosition_ += block->GetFrames();
    }
    if (block->position < readPosition_) return;  // too late
    newestPosition_ = std::max(newestPosition_, block->position);
    Insert(std::move(block));
    if (active_ || EndOf(*blocks_.back()) - blocks_.front()->position < settings_.target) return;
    active_ = true;
    reading_ = blocks_.begin();
    readPosition_ = blocks_.front()->position;
}

void CStreamBuffer::Insert(std::unique_ptr<CStreamBufferBlock> block) {
    auto place = newest_;
    while (place != blocks_.end() && (*place)->position <= block->position) ++place;
    while (place != blocks_.begin() && (*std::prev(place))->position > block->position) --place;
    newest_ = blocks_.insert(place, std::move(block));
}

// Finds the block that holds the read position, from the last one that was read.
bool CStreamBuffer::FindReadBlock() {
    if (blocks_.empty()) return false;
    if (reading_ == blocks_.end()) reading_ = blocks_.begin();
    while (reading_ != blocks_.begin() && (*reading_)->position > readPosition_) --reading_;
    while (EndOf(**reading_) <= readPosition_) {
        if (std::next(reading_) == blocks_.end()) return false;
        ++reading_;
    }
    return (*reading_)->position <= readPosition_;
}

void CStreamBuffer::DropBefore(int64_t position) {
    while (!blocks_.empty() && EndOf(*blocks_.front()) <= position) {
        readPosition_ = std::max(readPosition_, EndOf(*blocks_.front()));
        if (newest_ == blocks_.begin()) newest_ = blocks_.end();
        if (reading_ == blocks_.begin()) ++reading_;
        blocks_.pop_front();
    }
}

void CStreamBuffer::ReadSamples(int32_t* const* channels, int frames) {
    CGrabSimpleMutex grab(&mutex_, "ReadSamples");
    if (!running_) return;
    if (active_ && !blocks_.empty()) {
        const int64_t newest = blocks_.back()->position;
        const int64_t limit = std::max(static_cast<int64_t>(settings_.target * settings_.catchUpFactor),
                                       static_cast<int64_t>(settings_.sampleRate * settings_.catchUpSeconds));
        if (readPosition_ < newest - limit) readPosition_ = newest - settings_.target;
    }
    int done = 0;
    while (active_ && done < frames) {
        if (!FindReadBlock()) {
            // What was played must not count towards the target, or it would be played again.
            active_ = false;
            DropBefore(readPosition_);
            break;
        }
        CStreamBufferBlock& block = **reading_;
        const int64_t offset = readPosition_ - block.position;
        const int count = static_cast<int>(std::min<int64_t>(frames - done, block.GetFrames() - offset));
        for (int c = 0; c < settings_.channelCount; ++c) {
            const int shift = ShiftOf(settings_.channelShifts, c);
            const int32_t* source = block.GetChannel(c);
            std::copy(source + Shift(offset, shift), source + Shift(offset + count, shift),
                      channels[c] + Shift(done, shift));
        }
        done += count;
        readPosition_ += count;
    }
    for (int c = 0; c < settings_.channelCount; ++c) {
        const int shift = ShiftOf(settings_.channelShifts, c);
        std::fill(channels[c] + Shift(done, shift), channels[c] + Shift(frames, shift), 0);
    }
    DropBefore(newestPosition_ - settings_.keepSpan);
}

void CStreamBuffer::SetTarget(int frames) {
    CGrabSimpleMutex grab(&mutex_, "SetTarget");
    settings_.target = frames;
    if (active_) readPosition_ = newestPosition_ - frames;
}

double CStreamBuffer::ChooseRate(double nominalRate, int target, int averageError) {
    if (target <= 0) return nominalRate;
    const double fill = (static_cast<double>(target) + averageError) / target;
    if (fill > 1.4) return nominalRate * 1.002;
    if (fill > 1.04) return nominalRate * 1.001;
    if (fill > 1.01) return nominalRate * 1.0005;
    if (fill < 0.5) return nominalRate / 1.002;
    if (fill < 0.96) return nominalRate / 1.001;
    if (fill < 0.99) return nominalRate / 1.0005;
    return nominalRate;
}

void CStreamBuffer::OnTimerSyncRef(CTimerSyncRef* reference, int samples) {
    bool active = false;
    {
        CGrabSimpleMutex grab(&mutex_, "OnTimerSyncRef");
        if (!running_ || !ticking_) return;
        active = active_;
        double rate = settings_.sampleRate;
        if (active && reading_ != blocks_.end()) {
            const int64_t error = newestPosition_ - (*reading_)->position - settings_.target;
            rate = ChooseRate(rate, settings_.target, fillError_.Add(static_cast<int>(error)));
        }
        reference->SetRate(rate);
    }
    samples = std::min(samples, output_->GetFrames());
    if (active) {
        ReadSamples(output_->GetChannels(), samples);
    } else {
        for (int c = 0; c < settings_.channelCount; ++c) {
            std::fill_n(output_->GetChannel(c), Shift(samples, ShiftOf(settings_.channelShifts, c)), 0);
        }
    }
    if (callback_) callback_->OnStreamBlock(*this, output_->GetChannels(), samples, active);
}
