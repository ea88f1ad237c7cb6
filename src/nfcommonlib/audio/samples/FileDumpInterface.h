#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "nfcommonlib/audio/samples/SampleTypeConversion.h"
#include "nfcommonlib/data/buffers/Fifo.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfcommonlib/threads/SimpleThread.h"

// Base of the audio recorders: takes blocks of any sample type, converts them to the one that the file wants and hands
// interleaved data to the derived writer, on the caller's thread or through a FIFO that a thread of its own drains.
//
// Writers call CloseDump in their own destructor: the base can't call them any more.
class CFileDumpInterface : public CSimpleThreadHandler {
public:
    static constexpr int kMaxChannels = 8;
    enum class ThreadMode { Direct = 0, Normal = 1, BelowNormal = 2, Idle = 3 };  // no program uses any but Direct

    CFileDumpInterface();
    ~CFileDumpInterface() override;

    // False when already active, with more than kMaxChannels channels, or when the file can't be opened.
    bool Start(const std::string& fileName, int channels, int sampleRate, ThreadMode mode);
    void CloseDump();
    bool IsActive() const { return active_; }
    bool HasReachedLimit() const { return limitReached_; }

    void SetSizeLimit(int64_t limit);  // 0: none; in the writer's units

    // Does nothing unless the dump is active. Without a thread of its own it waits for the file.
    void FeedPlanar(SampleType type, const void* const* channels, int frames);

    // The writer's part.
    virtual bool HasRoom() = 0;
    virtual int64_t GetTotal() { return framesWritten_; }
    virtual int Open(const std::string& fileName, int channels, int sampleRate) = 0;  // 0: done; as Write
    virtual int Write(const void* data, int bytes) = 0;
    virtual void Close() = 0;
    virtual int GetWriteBlockBytes() = 0;
    virtual void SetLimit(int64_t limit) = 0;
    virtual SampleType GetFileSampleType() = 0;
    virtual bool ClipOnConvert() { return true; }

    // --- Idle: no program switches these on ---
    void RequestStop();         // from any thread; the owner calls CloseDump later
    int GetFreeFrames() const;  // of the FIFO; the largest int without one
    int GetCapacityFrames() const;
    void WaitForSpace(int frames);
    void FeedInterleaved(SampleType type, const void* data, int frames);
    void FeedTyped(SampleType type, const void* data, int bytes);  // always clips
    void FeedStereoInt16(const int16_t* data, int bytes);
    void FeedStereoPlanar(SampleType type, const void* left, const void* right, int frames);

    // One channel after the other; the last one of a round writes the block.
    void SetChannelBlock(int frames);
    void AddChannelFloat(const float* samples, float gain, int stride, int count);
    void AddChannelDouble(const double* samples, double gain, int stride, int count);
    void AddChannelInt(const int32_t* samples, bool is24Bit, int gain, int stride, int count);  // gain in 1/4096
    void AddChannelInt16(const int16_t* samples, int gain, int stride, int count);

protected:
    void SetLimitReached() { limitReached_ = true; }

private:
    void ThreadProc(CSimpleThread& thread) override;
    bool IsFed() const { return active_ && enabled_; }
    int GetFrameBytes() { return CSampleTypeConversion::GetSampleSize(GetFileSampleType()) * channels_; }
    template <class Action>
    void WhileFed(const char* where, Action action);
    // source(channel) gives a channel's first sample.
    template <class Source>
    void ConvertAndWrite(SampleType type, int stride, bool clip, int frames, Source source);
    void WriteInterleaved(const void* data, int frames);
    bool WriteFromFifo(int bytes);
    // convert(i) gives a sample of the next channel as a 24-bit value.
    template <class Convert>
    void AddChannel(int count, Convert convert);

    mutable CSimpleMutex mutex_{"CFileDumpInterface::mutex"};
    CSimpleThread thread_{"CFileDumpInterface::simplethread", this};
    int channels_ = 0;
    std::unique_ptr<CFifo> fifo_;
    std::vector<std::byte> writeBlock_;  // of the thread that drains the FIFO
    std::vector<std::byte> scratch_;
    std::vector<std::vector<int32_t>> channelBlocks_;
    int nextChannel_ = 0;
    std::atomic<int64_t> framesWritten_{0};
    std::atomic<bool> enabled_{false};
    std::atomic<bool> active_{false};
    std::atomic<bool> failed_{false};
    std::atomic<bool> limitReached_{false};
};
