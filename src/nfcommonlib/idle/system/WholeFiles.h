#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

class CMemoryBuffer;

// Idle; ReadWholeFile and WriteWholeFile (platform/files/File.h) are what runs.

// Files read and written as a whole. Each returns false when it fails.

// A file above the largest size isn't read at all. The output is empty after a failure.
[[nodiscard]] bool ReadFileToBuffer(const std::string& path, uint64_t maxBytes, CMemoryBuffer& out);
[[nodiscard]] bool ReadFileToString(const std::string& path, uint64_t maxBytes, std::string& out);

// Replaces the content of the file; with flushed the data is on the medium afterwards.
[[nodiscard]] bool WriteBufferToFileEx(const std::string& path, std::span<const uint8_t> data, bool flushed);
[[nodiscard]] inline bool WriteBufferToFile(const std::string& path, std::span<const uint8_t> data) {
    return WriteBufferToFileEx(path, data, false);
}
[[nodiscard]] inline bool WriteFileFlushed(const std::string& path, std::span<const uint8_t> data) {
    return WriteBufferToFileEx(path, data, true);
}

// Where the system finds a program or library file of this name: beside the running program, then along the search
// path; empty when nowhere.
std::string SearchPathString(const std::string& name);
