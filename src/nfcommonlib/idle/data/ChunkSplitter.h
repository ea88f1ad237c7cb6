#pragma once

#include <cstdint>

// Idle; the analysers take a block as it comes (nfguivis/analysers/AnalyserFeed.h). Cuts a block of audio into pieces
// whose lengths differ by one sample at most:
//
//     CChunkSplitter pieces;
//     pieces.Init(count, 256);
//     while (pieces.Next()) Process(samples + pieces.GetStart(), pieces.GetLength());
class CChunkSplitter {
public:
    // Pieces are at most as long as the limit. Exact ones are all equal and at least as long; where a block cannot be
    // cut so, there are none.
    void Init(int total, int limit, bool exact = false) {
        *this = {};
        if (total <= 0 || limit <= 0) return;
        const int count = total / limit + (!exact && total % limit != 0);
        if (exact && (count == 0 || total % count != 0)) return;
        total_ = total;
        count_ = count;
    }

    bool Next() {
        if (next_ == count_) return false;
        start_ = GetEdge(next_++);
        length_ = GetEdge(next_) - start_;
        return true;
    }

    int GetStart() const { return start_; }
    int GetLength() const { return length_; }

private:
    int GetEdge(int piece) const { return static_cast<int>(int64_t{total_} * piece / count_); }

    int total_ = 0, count_ = 0, next_ = 0;
    int start_ = 0, length_ = 0;
};
