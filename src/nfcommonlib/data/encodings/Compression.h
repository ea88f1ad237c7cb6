#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "nfcommonlib/data/buffers/MemoryBuffer.h"

// Packs and unpacks one block at a time as a zlib stream. The result stays valid until the next call.
class ZlibUtility {
public:
    static constexpr int kDefaultMaxOutput = 256 << 20;

    ZlibUtility() = default;
    virtual ~ZlibUtility() = default;

    void SetLevel(int level) { level_ = level; }  // -1 is zlib's own choice
    // Pauses 1 ms now and then, so that a large block doesn't take a processor from the audio.
    void SetYield(bool yield) { yield_ = yield; }
    // What a stream from outside may unpack to at most.
    void SetMaxOutput(int bytes) { maxOutput_ = bytes; }

    [[nodiscard]] bool Compress(const void* data, int length);
    [[nodiscard]] bool Decompress(const void* data, int length);  // false unless the stream is whole and sound
    const uint8_t* GetOutput() const { return output_.GetData(); }
    int GetOutputLength() const { return outputLength_; }

private:
    bool Grow(int64_t capacity);
    template <class Stream, class Step>
    bool Run(Stream& stream, const void* data, int length, int64_t capacity, Step step);

    bool yield_ = false;
    int level_ = -1;
    int maxOutput_ = kDefaultMaxOutput;
    CMemoryBuffer output_;
    int outputLength_ = 0;
};
