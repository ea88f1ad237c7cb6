#pragma once

#include <vector>

#include "nfcommonlib/audio/resamplers/PolyphaseFilter.h"

// Moves a polyphase filter along a stream that comes in pieces, and keeps the samples that the filter still needs.
class CFilterStream {
public:
    using Rows = std::vector<std::vector<float>>;  // one for each channel

    // The history is what the filter reads on either side of an output sample.
    void Create(int channels, int historySamples, int longestPiece);
    void Rewind();   // the next piece follows silence
    void Silence();  // clears the history and keeps the phase

    float* GetPlace(int channel) { return &input_[channel][end_]; }  // for the next piece

    // With that piece in place of all channels. Returns the samples written to each row of the output.
    int Filter(const CPolyphaseFilter& filter, int pieceSamples, Rows& output);

private:
    Rows input_;
    int history_ = 0;
    int end_ = 0;        // of the samples in the input
    double time_ = 0.0;  // of the next output sample, in input samples
};
