#include "nfcommonlib/audio/samples/FileDumpInterface.h"

#include <algorithm>
#include <limits>

#include "platform/threads/Clock.h"

namespace {

constexpr int kPieceFrames = 1024;  // converted at a time
constexpr int kFifoSeconds = 5;
constexpr int kFifoSampleBytes = 4;
constexpr int kWriterWaitMs = 50;
constexpr int kSpaceWaitMs = 10;
constexpr int kBelowNormalPriority = -1;
constexpr int kIdlePriority = -15;

}  // namespace

CFileDumpInterface::CFileDumpInterface() = default;

CFileDumpInterface::~CFileDumpInterface() {
    thread_.Stop();
}

bool CFileDumpInterface::Start(const std::string& fileName, int channels, int sampleRate, ThreadMode mode) {
    CGrabSimpleMutex grab(&mutex_, "Start");
    if (active_ || channels < 1 || channels > kMaxChannels || sampleRate < 1) return false;
    limitReached_ = false;
    framesWritten_ = 0;
    failed_ = false;
    channels_ = channels;
    if (Open(fileName, channels, sampleRate) != 0) return false;
    scratch_.resize(static_cast<size_t>(kPieceFrames) * GetFrameBytes());
    writeBlock_.resize(std::max(GetWriteBlockBytes(), GetFrameBytes()));
    if (mode != ThreadMode::Direct) {
        fifo_ = std::make_unique<CFifo>(channels * sampleRate * kFifoSampleBytes * kFifoSeconds);
        fifo_->SetFrameBytes(GetFrameBytes());
        thread_.SetPriority(mode == ThreadMode::Idle          ? kIdlePriority
                            : mode == ThreadMode::BelowNormal ? kBelowNormalPriority
                                                              : 0);
        if (thread_.Start() != 0) {
            fifo_.reset();
            Close();
            return false;
        }
    }
    active_ = true;
    enabled_ = true;
    return true;
}

void CFileDumpInterface::CloseDump() {
    if (!active_) return;
    enabled_ = false;
    thread_.Stop();
    CGrabSimpleMutex grab(&mutex_, "CloseDump");
    if (!active_) return;
    while (fifo_ && !failed_ && fifo_->GetUsed() > 0 && WriteFromFifo(static_cast<int>(writeBlock_.size()))) {
    }
    fifo_.reset();
    Close();
    active_ = false;
    framesWritten_ = 0;
}

void CFileDumpInterface::ThreadProc(CSimpleThread& thread) {
    const int blockBytes = static_cast<int>(writeBlock_.size());
    while (thread.WaitForStop(kWriterWaitMs)) {
        while (enabled_ && !thread.IsStopping() && fifo_->GetUsed() >= blockBytes) {
            if (!WriteFromFifo(blockBytes)) return;
        }
    }
}

bool CFileDumpInterface::WriteFromFifo(int bytes) {
    const int taken = fifo_->Get(writeBlock_.data(), bytes);
    if (taken > 0 && Write(writeBlock_.data(), taken) == 0) return true;
    failed_ = true;
    return false;
}

void CFileDumpInterface::SetSizeLimit(int64_t limit) {
    CGrabSimpleMutex grab(&mutex_, "SetSizeLimit");
    SetLimit(limit);
}

void CFileDumpInterface::WriteInterleaved(const void* data, int frames) {
    const int frameBytes = GetFrameBytes();
    if (fifo_) {
        framesWritten_ += fifo_->Put(data, frames * frameBytes) / frameBytes;
    } else if (Write(data, frames * frameBytes) == 0) {
        framesWritten_ += frames;
    } else {
        failed_ = true;
    }
    if (failed_) CloseDump();
}

template <class Source>
void CFileDumpInterface::ConvertAndWrite(SampleType type, int stride, bool clip, int frames, Source source) {
    const SampleType fileType = GetFileSampleType();
    for (int first = 0; first < frames && IsFed(); first += kPieceFrames) {
        const int count = std::min(kPieceFrames, frames - first);
        for (int c = 0; c < channels_; ++c) {
            CSampleTypeConversion::Convert(
                CSampleTypeConversion::GetSamplePointer(source(c), type, stride, first, 0), stride, type,
                CSampleTypeConversion::GetSamplePointer(scratch_.data(), fileType, channels_, 0, c), channels_,
                fileType, clip, count);
        }
        WriteInterleaved(scratch_.data(), count);
    }
}

// Feeds are at home on audio threads: while the dump is being closed, which takes as long as the disk does, they must
// not wait for its lock.
template <class Action>
void CFileDumpInterface::WhileFed(const char* where, Action action) {
    if (!IsFed()) return;
    CGrabSimpleMutex grab(&mutex_, where);
    if (IsFed()) action();
}

void CFileDumpInterface::FeedPlanar(SampleType type, const void* const* channels, int frames) {
    WhileFed("FeedPlanar",
             [&] { ConvertAndWrite(type, 1, ClipOnConvert(), frames, [&](int c) { return channels[c]; }); });
}

// --- Idle: no program switches these on ---

void CFileDumpInterface::RequestStop() {
    if (!active_) return;
    enabled_ = false;
    thread_.Wake();
}

int CFileDumpInterface::GetFreeFrames() const {
    CGrabSimpleMutex grab(&mutex_, "GetFreeFrames");
    return fifo_ ? fifo_->GetFree() / (channels_ * kFifoSampleBytes) : std::numeric_limits<int>::max();
}

int CFileDumpInterface::GetCapacityFrames() const {
    CGrabSimpleMutex grab(&mutex_, "GetCapacityFrames");
    return fifo_ ? fifo_->GetSize() / (channels_ * kFifoSampleBytes) : std::numeric_limits<int>::max();
}

void CFileDumpInterface::WaitForSpace(int frames) {
    while (thread_.IsActive() && GetFreeFrames() < std::min(frames, GetCapacityFrames())) {
        thread_.Wake();
        platform::SleepMs(kSpaceWaitMs);
    }
}

void CFileDumpInterface::FeedInterleaved(SampleType type, const void* data, int frames) {
    WhileFed("FeedInterleaved", [&] {
        ConvertAndWrite(type, channels_, false, frames,
                        [&](int c) { return CSampleTypeConversion::GetSamplePointer(data, type, channels_, 0, c); });
    });
}

void CFileDumpInterface::FeedTyped(SampleType type, const void* data, int bytes) {
    const int sampleBytes = CSampleTypeConversion::GetSampleSize(type);
    if (sampleBytes == 0) return;
    WhileFed("FeedTyped", [&] {
        const int frames = bytes / (sampleBytes * channels_);
        if (type == GetFileSampleType() &&
            (type == SampleType::Int16 || type == SampleType::Float32 || type == SampleType::UInt8)) {
            return WriteInterleaved(data, frames);
        }
        ConvertAndWrite(type, channels_, true, frames,
                        [&](int c) { return CSampleTypeConversion::GetSamplePointer(data, type, channels_, 0, c); });
    });
}

void CFileDumpInterface::FeedStereoInt16(const int16_t* data, int bytes) {
    WhileFed("FeedStereoInt16", [&] {
        if (channels_ == 2) ConvertAndWrite(SampleType::Int16, 2, true, bytes / 4, [&](int c) { return data + c; });
    });
}

void CFileDumpInterface::FeedStereoPlanar(SampleType type, const void* left, const void* right, int frames) {
    WhileFed("FeedStereoPlanar", [&] {
        if (channels_ == 2) ConvertAndWrite(type, 1, true, frames, [&](int c) { return c == 0 ? left : right; });
    });
}

void CFileDumpInterface::SetChannelBlock(int frames) {
    WhileFed("SetChannelBlock", [&] {
        channelBlocks_.resize(channels_);
        for (auto& block : channelBlocks_) block.resize(frames);
        nextChannel_ = 0;
    });
}

template <class Convert>
void CFileDumpInterface::AddChannel(int count, Convert convert) {
    WhileFed("AddChannel", [&] {
        if (nextChannel_ >= static_cast<int>(channelBlocks_.size())) return;
        std::vector<int32_t>& block = channelBlocks_[nextChannel_++];
        count = std::min(count, static_cast<int>(block.size()));
        for (int i = 0; i < count; ++i) block[i] = convert(i);
        if (nextChannel_ < channels_) return;
        const void* channels[kMaxChannels];
        for (int c = 0; c < channels_; ++c) channels[c] = channelBlocks_[c].data();
        FeedPlanar(SampleType::Int24In32, channels, count);
    });
}

void CFileDumpInterface::AddChannelFloat(const float* samples, float gain, int stride, int count) {
    AddChannel(count, [=](int i) { return static_cast<int32_t>(gain * 8388608.0f * samples[i * stride]); });
}

void CFileDumpInterface::AddChannelDouble(const double* samples, double gain, int stride, int count) {
    AddChannel(count, [=](int i) { return static_cast<int32_t>(gain * 8388608.0 * samples[i * stride]); });
}

void CFileDumpInterface::AddChannelInt(const int32_t* samples, bool is24Bit, int gain, int stride, int count) {
    const int shift = is24Bit ? 12 : 4;
    AddChannel(count, [=](int i) { return static_cast<int32_t>((int64_t{samples[i * stride]} * gain) >> shift); });
}

void CFileDumpInterface::AddChannelInt16(const int16_t* samples, int gain, int stride, int count) {
    AddChannel(count, [=](int i) { return static_cast<int32_t>((int64_t{samples[i * stride]} * gain) >> 4); });
}
