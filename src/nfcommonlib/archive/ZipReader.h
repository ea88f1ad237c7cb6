#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <variant>

#include "nfcommonlib/archive/ZipHandle.h"

// Reads ZIP archives, also such as come from outside: whatever is damaged or contradicts itself gives a result other
// than Ok. One thread at a time.

struct ZipItemInfo {
    int32_t number = 0;
    std::string name;         // with "/" between its parts; may be anything, so check it before using it as a path
    uint32_t attributes = 0;  // of Windows: 1 read-only, 0x10 folder, 0x20 archive, 0x80 always
    int64_t accessTime = 0;   // 100 ns units since 1601
    int64_t createTime = 0;
    int64_t writeTime = 0;
    int32_t compressedSize = 0;
    int32_t uncompressedSize = 0;
};

// The memory must stay until the archive is closed.
using ZipInput = std::variant<ZipFileName, ZipStream, std::span<const uint8_t>>;

// Null for what is no archive, and for one without entries.
ZipHandle ZipReaderOpen(const ZipInput& input);

// Entry -1 gives the number of entries in info.number.
[[nodiscard]] ZipResult ZipReaderGetItem(const ZipHandle& handle, int entry, ZipItemInfo& info);

// Into memory: an entry that fits comes whole, with Ok. Otherwise each call gives the next piece with MoreData, and a
// last one, that gets nothing, ends with Ok.
[[nodiscard]] ZipResult ZipReaderExtract(const ZipHandle& handle, int entry, std::span<uint8_t> buffer);

[[nodiscard]] ZipResult ZipReaderClose(ZipHandle& handle);

// --- Idle: no program switches these on ---

// Into a file. Folders of a relative name are made below the home folder, which it never leaves. A name with ".." in
// it, or an absolute one that the archive itself brought, is refused.
[[nodiscard]] ZipResult ZipReaderExtract(const ZipHandle& handle, int entry, const ZipFileName& target);
[[nodiscard]] ZipResult ZipReaderExtract(const ZipHandle& handle, int entry, const ZipStream& target);
