#pragma once

#include <cstdint>
#include <string_view>

// Idle; platform/files/File.h is what runs.

// Writes everything that waits for this drive ("E:") or mounted folder ("/media/usb") to the medium, so that it can be
// pulled. False for other texts.
[[nodiscard]] bool FlushVolume(std::string_view drive);

int64_t GetFileSize64(std::string_view path);  // -1 when it cannot be read

// Of the first file that matches; the name may hold "*" and "?". 100 ns units since 1601, 0 when nothing matches.
int64_t GetFileWriteTime(std::string_view pathOrPattern);
