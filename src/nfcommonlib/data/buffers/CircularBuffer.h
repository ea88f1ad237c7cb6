#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "nfcommonlib/data/buffers/SharedMemory.h"

// Idle: what CCircularBuffer could do besides. The ring on the air leaves all of it as it is here.
struct CCircularBufferIdleSettings {
    int latency = 1;           // frames from the fill position back to the output pointers, less than the ring
    int blockChannels = 0;     // one processing block each, which the processing thread writes
    bool checkSlots = false;   // count the blocks that were filled or taken out unprocessed
    int errorHoldoff = 12000;  // frames during which further errors aren't counted again
    bool shared = false;       // keep the block where other processes see it
    std::string name;          // under which they find it
    std::string description;   // at most 63 characters
};

struct CCircularBufferSettings {
    int wantedLength = 0;          // of the ring, in frames; it becomes a multiple of both blocks
    int processBlock = 0;          // frames
    int deviceBlock = 0;           // frames
    std::vector<int> multipliers;  // 32-bit words a frame for each channel, ring channels first; empty: 1 for all
    int ringChannels = 0;
    CCircularBufferIdleSettings idle{};
};

// Begins the ring's block. After it stand the multipliers, a fill flag and a process flag for each slot, the ring
// channels and the block channels. This order is what another process would rely on that opens a shared ring; none does
// today, since the ring on the air is private to the engine.
struct CCircularBufferHeader {
    int32_t totalBytes;
    int32_t processBlock;
    int32_t deviceBlock;
    int32_t latency;   // idle
    int32_t nextFill;  // fill position after the pending device block, -1 when none is pending
    int32_t fillPos;
    int32_t processPos;
    int32_t outputPos;             // idle
    int32_t ringLength;            // frames
    int32_t slots;                 // idle: 0 without checkSlots, as the next two
    int32_t slotsPerDeviceBlock;   // idle
    int32_t slotsPerProcessBlock;  // idle
    int32_t processingStarted;     // until then the fill position stands still
    int32_t ringChannels;
    int32_t blockChannels;   // idle
    int32_t ringUnitBytes;   // of a ring channel, for each word a frame
    int32_t blockUnitBytes;  // idle: of a block channel
    char description[64];    // idle
    int32_t lastProcessPos;
    // All idle:
    int32_t outputErrors;    // device blocks taken out that weren't processed exactly once
    int32_t fillErrors;      // device blocks filled into slots that weren't processed since
    int32_t errorEvents;     // the same, at most once in errorHoldoff frames
    int32_t startThreshold;  // unless 0, filling advances once startCounter reaches it, and not with the processing
    int32_t startCounter;    // the owner's
};
static_assert(sizeof(CCircularBufferHeader) == 156);

// Ring between an audio routine, which fills device blocks in and later takes them out processed, and a processing
// thread, which works on it in place in blocks of its own length. Neither takes a lock; each calls only its own
// operations.
class CCircularBuffer {
public:
    virtual ~CCircularBuffer() = default;

    [[nodiscard]] bool Create(const CCircularBufferSettings& settings);  // false: invalid settings, or no memory
    void Close();
    bool IsReady() const { return header_ != nullptr; }
    void Clear();  // while both sides rest

    // Audio routine, once for each device block. The pointers are those of the ring channels.
    [[nodiscard]] bool BeginFill(int frames);  // false unless it is exactly one device block
    int32_t* const* GetFillPointers() const { return fillPointers_.data(); }  // to write the new block
    void CommitFill();

    // Processing thread. The pointers are those of the ring channels, then of the block channels.
    [[nodiscard]] bool BeginProcess();  // false while there is no whole block to process
    int32_t* const* GetProcessPointers() const { return processPointers_.data(); }
    int GetProcessBlockSize() const { return processBlock_; }
    void EndProcess();

    int32_t* GetRingFrame(int channel, int frame) const;
    CCircularBufferHeader* GetHeader() const { return header_; }

    // --- Idle: no program switches these on ---
    int32_t* const* GetOutputPointers();  // between BeginFill and CommitFill: what is due now
    int GetLatency() const { return header_ ? latency_ : 0; }

private:
    int64_t CountBytes(int64_t ringLength) const;
    void* AllocateOnHeap(int64_t bytes);
    void WriteHeader(int64_t totalBytes, const std::string& description);
    void LayOutChannels();

    std::vector<uint32_t> heap_;
    CCircularBufferHeader* header_ = nullptr;
    // Private copies: what another program writes into the header must not lead out of the block.
    int ringLength_ = 0, processBlock_ = 0, deviceBlock_ = 0;
    int fillPos_ = 0, processPos_ = 0, lastProcessPos_ = 0;
    int ringChannels_ = 0;
    std::vector<int> multipliers_;
    std::vector<int32_t*> channels_;  // ring channels, then block channels
    std::vector<int32_t*> fillPointers_, processPointers_;

    // --- Idle: no program switches these on ---
    void* AllocateShared(const std::string& name, int64_t bytes);
    bool HasReachedThreshold() const;
    int FindOutput() const;
    void PlanSlots(int64_t processBlocks, int64_t deviceBlocks);
    void CheckSlots();
    bool CountSlots(int firstSlot, uint8_t* flags, bool isFill);
    void MarkProcessed();

    std::unique_ptr<CSharedMemory> shared_;
    platform::CNamedEvent event_;  // held open for programs that wait for it
    int latency_ = 1;
    std::vector<int32_t*> outputPointers_;
    int64_t slots_ = 0;
    int slotsPerDeviceBlock_ = 0, slotsPerProcessBlock_ = 0;
    uint8_t* fillFlags_ = nullptr;
    uint8_t* processFlags_ = nullptr;
    int errorHoldoff_ = 12000;
    int holdoff_ = 0;
};
