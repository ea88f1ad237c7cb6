#pragma once

#include <span>
#include <string_view>
#include <variant>

#include "nfcommonlib/archive/ZipHandle.h"

// Writes a ZIP archive that every unpacker reads:
//
//     ZipHandle zip = ZipWriterOpen(ZipFileName{"backup.zip"});
//     ZipWriterAdd(zip, "conf/corvex.ini", ZipFileName{iniPath});
//     ZipWriterAdd(zip, "info.txt", std::as_bytes(std::span(text)));
//     ZipWriterClose(zip);
//
// An entry that fails is left out; those before and after it are good. One thread at a time.

using ZipTarget = std::variant<ZipFileName, ZipStream, ZipMemory>;
using ZipSource = std::variant<ZipFileName, ZipStream, std::span<const std::byte>, ZipFolder>;

ZipHandle ZipWriterOpen(const ZipTarget& target);  // null when it cannot be written

// Names of at most 259 characters; "\" becomes "/". Files that are compressed already are stored as they are.
[[nodiscard]] ZipResult ZipWriterAdd(const ZipHandle& handle, std::string_view name, const ZipSource& source);

// Completes an archive in memory. The bytes stay valid until it is closed.
[[nodiscard]] ZipResult ZipWriterGetMemory(const ZipHandle& handle, std::span<const uint8_t>& bytes);

// Completes the archive; without its last part, which is written here, nobody can read it. A writer that is only
// destroyed leaves it incomplete.
[[nodiscard]] ZipResult ZipWriterClose(ZipHandle& handle);
