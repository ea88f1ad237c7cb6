#include "nfcommonlib/data/encodings/Crc32Skip.h"

#include <algorithm>

#include <zlib.h>

uint32_t Crc32Skip(const void* data, int length, int start, int skip) {
    const auto* bytes = static_cast<const Bytef*>(data);
    const int64_t leading = std::clamp<int64_t>(int64_t{start} - 1, 0, std::max(length, 0));
    const int64_t rest = std::max<int64_t>(int64_t{start} - 1 + skip, 0);
    uLong crc = crc32(0, bytes, static_cast<uInt>(leading));
    if (rest < length) crc = crc32(crc, bytes + rest, static_cast<uInt>(length - rest));
    return static_cast<uint32_t>(crc);
}
