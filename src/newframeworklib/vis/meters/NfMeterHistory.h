#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "newframeworklib/vis/meters/NfMeterData.h"
#include "nfcommonlib/threads/SimpleMutex.h"

// Where a reader of a history is. Its owner guards it.
struct CNfMeterReader {
    int64_t lastFrame = -1;  // -1: none yet
    uint32_t lastTime = 0;
    // What its data was made from: tells whether other meters are shown.
    std::shared_ptr<const void> sources, order;
};

// The frames of the last seconds in a ring. What changes seldom, descriptions, order and texts, is shared by the
// frames. One thread appends, any number read.
class CNfMeterHistory {
public:
    explicit CNfMeterHistory(int size);
    void SetSize(int size);  // and clears it

    void Append(const CNfMeterData& data);
    void Clear();

    // The newest frame not later than the time. Levels are the highest since the reader's last one. False when there is
    // none that it has not read.
    bool Read(CNfMeterReader& reader, uint32_t time, CNfMeterData& out, bool& sourcesChanged) const;

    int GetSize() const;
    int GetWritePosition() const;
    uint32_t GetFrameTime(int position) const;              // 0 for an empty entry
    bool CopyFrame(int position, CNfMeterData& out) const;  // false for one

private:
    using Sources = std::vector<CNfMeterSource>;  // values in them mean nothing
    using Order = std::vector<uint16_t>;
    using Extensions = std::vector<std::shared_ptr<const CNfMeterDataItemExt>>;
    struct Frame {
        uint32_t time = 0;
        std::shared_ptr<const Sources> sources;
        std::shared_ptr<const Order> order;
        std::shared_ptr<const Extensions> extensions;  // of the items that can have one
        std::vector<uint16_t> values;                  // of all items, source after source
    };

    const Frame& GetFrame(int64_t number) const { return frames_[static_cast<size_t>(number) % frames_.size()]; }
    static void Restore(const Frame& frame, CNfMeterData& out);

    mutable CSimpleCritSec lock_{"CNfVisMeters::mutexFrames"};
    std::vector<Frame> frames_;
    int64_t count_ = 0;                       // appended so far
    int64_t first_ = 0;                       // the oldest since the last clearing
    std::shared_ptr<const Sources> sources_;  // of the latest frame
    std::shared_ptr<const Order> order_;
    std::shared_ptr<const Extensions> extensions_;
};
