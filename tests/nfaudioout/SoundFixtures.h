#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include <FLAC/stream_encoder.h>
#include <gtest/gtest.h>

#include "platform/files/File.h"

// Interleaved samples of this many bits.
inline void WriteFlac(const std::string& path, const std::vector<int32_t>& samples, unsigned channels, unsigned bits,
                      unsigned rate, unsigned blockSize = 4096) {
    FLAC__StreamEncoder* const encoder = FLAC__stream_encoder_new();
    FLAC__stream_encoder_set_channels(encoder, channels);
    FLAC__stream_encoder_set_bits_per_sample(encoder, bits);
    FLAC__stream_encoder_set_sample_rate(encoder, rate);
    FLAC__stream_encoder_set_streamable_subset(encoder, false);
    FLAC__stream_encoder_set_blocksize(encoder, blockSize);
    EXPECT_EQ(FLAC__stream_encoder_init_file(encoder, platform::NativePath(path).c_str(), nullptr, nullptr),
              FLAC__STREAM_ENCODER_INIT_STATUS_OK);
    const auto frames = static_cast<unsigned>(samples.size() / channels);
    EXPECT_TRUE(FLAC__stream_encoder_process_interleaved(encoder, samples.data(), frames));
    EXPECT_TRUE(FLAC__stream_encoder_finish(encoder));
    FLAC__stream_encoder_delete(encoder);
}
