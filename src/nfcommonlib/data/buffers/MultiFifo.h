#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "nfcommonlib/data/buffers/Fifo.h"
#include "nfcommonlib/data/buffers/SharedKind.h"

// Queue of multichannel audio between threads and blocks of different lengths. Callers pass one array of 32-bit samples
// for each channel; inside they are interleaved in one CFifo, whose thread rules hold here too. Amounts are bytes per
// channel (4 a sample), except where said. Only whole frames are moved. Without a FIFO everything answers 0.
class CMultiFifo {
public:
    CMultiFifo() = default;
    virtual ~CMultiFifo() = default;

    void CreateUnnamed(int channels, int bytesPerChannel);
    void Create(int channels, int bytesPerChannel, const char* name);
    void Destroy();

    int PutSamples(const int32_t* const* channelData, int bytesPerChannel, bool discardOldest);
    int GetSamples(int32_t* const* channelData, int bytesPerChannel, bool repeatOnUnderrun);
    int PutSilence(int bytesPerChannel);  // returns the bytes of all channels
    void Skip(int bytesPerChannel);
    void Clear();

    int GetFill() const;
    int GetFreeSpace() const;
    int GetChannels() const { return channels_; }
    CFifo* GetFifo() const { return fifo_.get(); }

    // --- Idle: no program switches these on ---
    // In a section that another process can open (CSharedFifo, idle/data/SharedFifo.h).
    void CreateEx(int channels, int bytesPerChannel, const char* name, SharedKind kind, const char* sharedName);
    int GetSize() const;
    void ZeroChannels(void* const* channelData, int bytes) const;
    // 0 when the present FIFO will do, else the size in bytes of all channels to re-create it with.
    int ComputeNewSize(int bytesWanted, int samplesGranularity) const;
    // Moves what waits into the new FIFO and returns the old one.
    std::unique_ptr<CFifo> ReplaceFifo(std::unique_ptr<CFifo> replacement);

private:
    std::unique_ptr<CFifo> fifo_;
    int channels_ = 0;
};
