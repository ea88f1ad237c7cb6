#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

// One buffer of 32-bit samples for each channel, with the table of pointers that blocks take.
class CChannelRows {
public:
    CChannelRows(int channels, int length) : samples_(static_cast<size_t>(channels) * (length + kPadding)) {
        for (int c = 0; c < channels; ++c) rows_.push_back(samples_.data() + c * (length + kPadding));
    }
    CChannelRows(CChannelRows&&) = default;

    int32_t* operator[](int channel) const { return rows_[channel]; }
    int32_t* const* Get() const { return rows_.data(); }

private:
    static constexpr int kPadding = 16;  // rows that lie a power of two apart would compete for the same cache lines

    std::vector<int32_t> samples_;
    std::vector<int32_t*> rows_;
};

// A row that is its own source stays as it is.
inline void CopyRows(const int32_t* const* from, int32_t* const* to, int channels, int count) {
    for (int c = 0; c < channels; ++c)
        if (from[c] != to[c]) std::copy_n(from[c], count, to[c]);
}

// Calls process(in, out, length) for pieces of a block that are as equal as can be, and none too long. Up to 8
// channels.
template <class Process>
void ForEachPiece(const int32_t* const* in, int32_t* const* out, int channels, int count, int longest,
                  const Process& process) {
    std::array<const int32_t*, 8> inPiece;
    std::array<int32_t*, 8> outPiece;
    for (int left = (count + longest - 1) / longest, done = 0; left > 0; --left) {
        const int length = (count - done) / left;
        for (int c = 0; c < channels; ++c) {
            inPiece[c] = in[c] + done;
            outPiece[c] = out[c] + done;
        }
        process(inPiece.data(), outPiece.data(), length);
        done += length;
    }
}
