#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <optional>
#include <vector>

#include "nfcommonlib/threads/SimpleMutex.h"

enum NfAudioMetadataId : int {
    kNfAudioPreEmphasis = 1,    // -1 NRSC, 0 none, else microseconds
    kNfAudioSurroundPhase = 2,  // not 0: 90 degrees
    kNfAudioScopeLevels = 1024  // to 1027: level lines of the oscilloscope
};

struct CNfAudioMetadata {
    uint16_t id = 0;  // not 0
    int16_t value = 0;
    bool operator==(const CNfAudioMetadata&) const = default;
};

// Numbers that travel with an audio set. Audio threads look them up with each block, so they never wait; changes come
// from any other thread and answer whether they were one.
class CNfAudioMetadataTable {
public:
    static constexpr int kCapacity = 32;

    std::optional<int16_t> Find(int id) const;
    bool Set(int id, int value);  // false also for a full table, with a log line
    bool Remove(int id);
    bool Replace(const std::vector<CNfAudioMetadata>& list);
    std::vector<CNfAudioMetadata> GetAll() const;  // by ascending id

private:
    using Word = std::atomic<uint32_t>;
    Word* FindWord(int id);

    CSimpleCritSec lock_{"CNfAudioSet::mutexMetadata"};
    std::array<Word, kCapacity> words_{};  // id in the high half, value in the low one; 0: free
};
