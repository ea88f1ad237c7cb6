#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include <gtest/gtest.h>

using Rows = std::vector<std::vector<int32_t>>;

inline std::vector<int32_t*> Pointers(Rows& rows, int offset = 0) {
    std::vector<int32_t*> pointers;
    for (std::vector<int32_t>& row : rows) pointers.push_back(row.data() + offset);
    return pointers;
}

// Runs a stream through process(inputs, outputs, count) in blocks.
template <class Process>
Rows RunInBlocks(Rows input, size_t outputRows, int blockLength, Process&& process) {
    const int length = static_cast<int>(input[0].size());
    Rows output(outputRows, std::vector<int32_t>(input[0].size()));
    for (int done = 0; done < length; done += blockLength)
        process(Pointers(input, done).data(), Pointers(output, done).data(), std::min(blockLength, length - done));
    return output;
}

// Devices cut a stream into blocks of any length, which must not be heard. Make gives a fresh process.
template <class Make>
void ExpectSameInAnyBlocks(const Rows& input, size_t outputRows, Make&& make) {
    const Rows expected = RunInBlocks(input, outputRows, static_cast<int>(input[0].size()), make());
    for (const int blockLength : {1, 64, 97, 512})
        EXPECT_TRUE(RunInBlocks(input, outputRows, blockLength, make()) == expected) << blockLength;
}
