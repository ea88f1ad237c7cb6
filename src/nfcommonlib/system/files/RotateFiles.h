#pragma once

#include <cstdint>
#include <string>

// Keeps numbered copies of a file: name.ext becomes name.001, that name.002 and so on up to the number of copies, then
// the new file, when given, takes its name. With purge no copy stays.
bool RotateFiles(const std::string& path, const std::string& newFile, int copies, bool purge);

// For a log without an end: beyond this size it begins anew, and one numbered copy stays.
void RotateLargeFile(const std::string& path, uint64_t maxBytes);
