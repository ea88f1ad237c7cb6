#include "nfcommonlib/data/encodings/Compression.h"

#define ZLIB_CONST
#include <algorithm>
#include <bit>

#include <zlib.h>

#include "platform/threads/Clock.h"

namespace {

constexpr int64_t kFirstCompressed = 1024;
constexpr int64_t kFirstDecompressed = 16384;
// Input handed over between two pauses.
constexpr int kYieldPiece = 5552;

int64_t PowerOfTwo(int64_t n, int64_t least) {
    return static_cast<int64_t>(std::bit_ceil(static_cast<uint64_t>(std::max(n, least))));
}

}  // namespace

bool ZlibUtility::Grow(int64_t capacity) {
    return capacity <= INT32_MAX && output_.Alloc(static_cast<int>(capacity)) != nullptr;
}

// Feeds the input piece by piece and makes room for the output until the stream has ended.
template <class Stream, class Step>
bool ZlibUtility::Run(Stream& stream, const void* data, int length, int64_t capacity, Step step) {
    const int piece = yield_ ? kYieldPiece : length;
    int64_t produced = 0;
    int consumed = 0;
    stream.next_in = static_cast<const Bytef*>(data);
    while (Grow(capacity)) {
        if (stream.avail_in == 0 && consumed < length) {
            if (yield_ && consumed > 0) platform::SleepMs(1);
            const int n = std::min(piece, length - consumed);
            stream.avail_in = static_cast<uInt>(n);
            consumed += n;
        }
        stream.next_out = output_.GetData() + produced;
        stream.avail_out = static_cast<uInt>(capacity - produced);
        const int result = step(stream, consumed == length);
        produced = capacity - stream.avail_out;
        if (result == Z_STREAM_END) {
            outputLength_ = static_cast<int>(produced);
            return true;
        }
        // Z_BUF_ERROR only says that there was nothing to do; it is fatal when there is neither input nor a full
        // output.
        const bool isStuck = result == Z_BUF_ERROR && consumed == length && stream.avail_out > 0;
        if (isStuck || (result != Z_OK && result != Z_BUF_ERROR)) return false;
        if (stream.avail_out == 0) capacity *= 2;
    }
    return false;
}

bool ZlibUtility::Compress(const void* data, int length) {
    outputLength_ = 0;
    z_stream stream{};
    if (length < 0 || deflateInit(&stream, level_) != Z_OK) return false;
    const bool done = Run(stream, data, length, PowerOfTwo(length / 2, kFirstCompressed),
                          [](z_stream& s, bool isLast) { return deflate(&s, isLast ? Z_FINISH : Z_NO_FLUSH); });
    deflateEnd(&stream);
    return done;
}

bool ZlibUtility::Decompress(const void* data, int length) {
    outputLength_ = 0;
    z_stream stream{};
    if (length < 0 || inflateInit(&stream) != Z_OK) return false;
    const int64_t limit = maxOutput_;
    const bool done =
        Run(stream, data, length, PowerOfTwo(int64_t{length} * 2, kFirstDecompressed), [limit](z_stream& s, bool) {
            const int result = inflate(&s, Z_NO_FLUSH);
            return static_cast<int64_t>(s.total_out) > limit ? Z_DATA_ERROR : result;
        });
    inflateEnd(&stream);
    return done;
}
