#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "nfcommonlib/data/buffers/MultiFifo.h"

namespace tamberlink2 {

// Decodes a connection's multichannel blocks (16-bit or ADPCM, channel by channel) into a FIFO of their own. The host's
// mixers do not play it: a sender of such blocks sees only that they are rejected once it is full. One thread.
class CKwlMultichannel {
public:
    enum class Result { Stored, Malformed, NoRoom };

    // A new size empties the FIFO. Memory is taken with the next block, or now by Prepare.
    void SetSize(int channels, int bufferSamples);
    void Prepare();

    Result OnBlock(std::span<const uint8_t> payload);
    CMultiFifo& GetFifo() { return fifo_; }

private:
    struct Channel {
        std::vector<int32_t> samples;
        int32_t lowPass = 0;  // of the ADPCM's de-emphasis, 256 to a step of the samples
    };
    bool DecodeSubBlock(std::span<const uint8_t> subBlock, size_t count);

    std::vector<Channel> channels_;
    int bufferSamples_ = 0;
    CMultiFifo fifo_;
};

}  // namespace tamberlink2
