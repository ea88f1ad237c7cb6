#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "nfcommonlib/data/buffers/SharedMemory.h"

struct CCircularBufferSettings {
    int latency = 0;       // frames from the fill position back to the output position, less than the ring
    int wantedLength = 0;  // of the ring, in frames; it becomes a multiple of both blocks
    int processBlock = 0;  // frames
    int deviceBlock = 0;   // frames
    bool checkSlots = false;
    std::vector<int> multipliers;  // 32-bit words a frame for each channel, ring channels first; empty: 1 for all
    int ringChannels = 0;
    int blockChannels = 0;  // one processing block each, which the processing thread writes
    std::string name;
    std::string description;  // at most 63 characters
    bool shared = false;
    int errorHoldoff = 12000;  // frames during which further errors aren't counted again
};

// First words of the block; other programs read it, so it never changes. After it stand the multipliers, a fill flag
// and a process flag for each slot, the ring channels and the block channels.
struct CCircularBufferHeader {
    int32_t totalBytes;
    int32_t processBlock;
    int32_t deviceBlock;
    int32_t latency;
    int32_t nextFill;  // fill position after the pending device block, -1 when none is pending
    int32_t fillPos;
    int32_t processPos;
    int32_t outputPos;
    int32_t ringLength;  // frames
    int32_t slots;       // 0 without checkSlots
    int32_t slotsPerDeviceBlock;
    int32_t slotsPerProcessBlock;
    int32_t processingStarted;
    int32_t ringChannels;
    int32_t blockChannels;
    int32_t ringUnitBytes;   // of a ring channel, for each word a frame
    int32_t blockUnitBytes;  // of a block channel
    char description[64];
    int32_t lastProcessPos;
    int32_t outputErrors;    // device blocks taken out that weren't processed exactly once
    int32_t fillErrors;      // device blocks filled into slots that weren't processed since
    int32_t errorEvents;     // the same, at most once in errorHoldoff frames
    int32_t startThreshold;  // 0: filling advances once processing has started; else once startCounter reaches it
    int32_t startCounter;    // the owner's
};
static_assert(sizeof(CCircularBufferHeader) == 156);

// Ring between an audio routine, which fills device blocks in and takes processed ones out a fixed latency later, and a
// processing thread, which works on it in place in blocks of its own length. Neither takes a lock; each calls only its
// own operations.
class CCircularBuffer {
public:
    virtual ~CCircularBuffer() = default;

    [[nodiscard]] bool Create(const CCircularBufferSettings& settings);  // false: invalid settings, or no memory
    void Close();
    bool IsReady() const { return header_ != nullptr; }
    void Clear();  // while both sides rest

    // Audio routine, once for each device block. The pointers are those of the ring channels.
    [[nodiscard]] bool BeginFill(int frames);  // false unless it is exactly one device block
    int32_t* const* GetFillPointers() const { return fillPointers_.data(); }      // to write the new block
    int32_t* const* GetOutputPointers() const { return outputPointers_.data(); }  // to read the processed one
    void CommitFill();

    // Processing thread. The pointers are those of the ring channels, then of the block channels.
    [[nodiscard]] bool BeginProcess();  // false while there is no whole block to process
    int32_t* const* GetProcessPointers() const { return processPointers_.data(); }
    int GetProcessBlockSize() const { return processBlock_; }
    void EndProcess();

    int32_t* GetRingFrame(int channel, int frame) const;
    CCircularBufferHeader* GetHeader() const { return header_; }
    int GetLatency() const { return header_ ? latency_ : 0; }

private:
    void LayOut(const CCircularBufferSettings& settings);
    bool CountSlots(int firstSlot, uint8_t* flags, bool isFill);

    std::vector<uint32_t> heap_;
    std::unique_ptr<CSharedMemory> shared_;
    platform::CNamedEvent event_;  // shared mode: held open for programs that wait for it
    CCircularBufferHeader* header_ = nullptr;
    // Private copies: what another program writes into the header must not lead out of the block.
    int ringLength_ = 0, processBlock_ = 0, deviceBlock_ = 0, latency_ = 0;
    int slots_ = 0, slotsPerDeviceBlock_ = 0, slotsPerProcessBlock_ = 0;
    int fillPos_ = 0, processPos_ = 0, lastProcessPos_ = 0;
    std::vector<int> multipliers_;
    uint8_t* fillFlags_ = nullptr;
    uint8_t* processFlags_ = nullptr;
    std::vector<int32_t*> channels_;  // ring channels, then block channels
    std::vector<int32_t*> fillPointers_, outputPointers_, processPointers_;
    int ringChannels_ = 0;
    int errorHoldoff_ = 12000;
    int holdoff_ = 0;
};
