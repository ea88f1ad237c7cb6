#pragma once

#include <cstdint>

// CRC-32 (the one of ZIP files) of a buffer without a span in its middle, usually the place where the sum itself is
// stored. start counts from 1 and skip bytes are left out there; with both 0 the whole buffer counts.
uint32_t Crc32Skip(const void* data, int length, int start, int skip);
