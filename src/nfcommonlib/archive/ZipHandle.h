#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <variant>

#include "platform/files/File.h"

// What the writer and the reader of ZIP archives share. Archives are plain ones: deflated or stored entries, no
// encryption, no ZIP64, one file.

enum class ZipResult : uint32_t {
    Ok = 0,
    DuplicateFailed = 0x00000100,
    FileError = 0x00000200,
    AllocFailed = 0x00000300,
    WriteError = 0x00000400,  // also when storing or compressing an entry failed
    MoreData = 0x00000600,    // the entry did not fit into the buffer; call again for the rest
    Corrupt = 0x00000700,     // the archive contradicts itself
    ReadError = 0x00000800,
    BadArgs = 0x00010000,
    NotInMemory = 0x00020000,
    MemorySize = 0x00030000,
    AlreadyFailed = 0x00040000,
    AlreadyEnded = 0x00050000,  // the archive is complete and takes no more entries
    WrongMode = 0x00080000,     // a reader where a writer is needed, or the other way round
    NotInitialised = 0x01000000,
    SeekError = 0x02000000,
    CannotRewrite = 0x04000000,  // a stored entry came out at another size than announced, and the output cannot seek
    InflateError = 0x05000000,   // an entry's data are damaged
};

// Where archives and entries come from and go to.
struct ZipFileName {
    std::string path;
};
struct ZipFolder {};
struct ZipStream {  // an open file, pipe or device; it stays the caller's and open
    platform::CFile& file;
    int64_t size = 0;  // when known before and not to be had from the file itself
};
struct ZipMemory {
    size_t size = 0;                // to begin with; it grows
    std::span<uint8_t> block = {};  // used instead, as long as it suffices
};

class ZipArchive {
public:
    virtual ~ZipArchive() = default;
};

// An open archive. Null stands for one that could not be opened and is accepted everywhere.
using ZipHandle = std::unique_ptr<ZipArchive>;

// True for a reader and for null. It tells callers of either kind which close to use.
bool ZipIsReader(const ZipHandle& handle);
