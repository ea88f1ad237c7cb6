#include "nfcommonlib/audio/resamplers/FilterStream.h"

#include <algorithm>
#include <cstring>

#include "nfcommonlib/audio/resamplers/FrameFifo.h"

void CFilterStream::Create(int channels, int historySamples, int longestPiece) {
    history_ = historySamples;
    // History before the time, the same again as look-ahead, and the newest piece.
    input_.assign(channels, std::vector<float>(2 * historySamples + 2 + longestPiece));
    Rewind();
}

void CFilterStream::Rewind() {
    Silence();
    end_ = history_;
    time_ = history_;
}

void CFilterStream::Silence() {
    for (auto& samples : input_) std::fill(samples.begin(), samples.end(), 0.0f);
}

// Filters all but the look-ahead, then moves the rest to the front.
int CFilterStream::Filter(const CPolyphaseFilter& filter, int pieceSamples, Rows& output) {
    end_ += pieceSamples;
    const float* in[CFrameFifo::kMaxChannels];
    float* out[CFrameFifo::kMaxChannels];
    for (size_t c = 0; c < input_.size(); ++c) {
        in[c] = input_[c].data();
        out[c] = output[c].data();
    }
    const int count = filter.Process(in, out, static_cast<int>(input_.size()), time_, end_ - history_,
                                     static_cast<int>(output[0].size()));
    const int passed = static_cast<int>(time_) - history_;
    if (passed <= 0) return count;
    for (auto& samples : input_) {
        std::memmove(samples.data(), samples.data() + passed, (end_ - passed) * sizeof(float));
    }
    end_ -= passed;
    time_ -= passed;
    return count;
}
