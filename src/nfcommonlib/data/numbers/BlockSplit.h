#pragma once

#include <cstdint>

// Cuts a length into blocks that differ by one at most and are never longer than a maximum, for audio paths that
// process an oversized buffer piece by piece.
class CBlockSplit {
public:
    // When maximum and fixed length are equal, all blocks must have that length: a total that is no whole multiple
    // then gives no blocks.
    void Init(int total, int maximum, int fixedLength);

    // Goes on to the next block; false when there is none.
    bool Next();

    int offset = 0;  // of the current block
    int length = 0;

    bool IsValid() const { return count_ > 0; }
    int GetCount() const { return count_; }

private:
    int64_t total_ = 0;
    int count_ = 0;
    int next_ = 0;
};
