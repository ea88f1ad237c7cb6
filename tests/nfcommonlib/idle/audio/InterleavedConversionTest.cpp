#include <numeric>

#include <gtest/gtest.h>

#include "nfcommonlib/idle/audio/InterleavedConversion.h"

using enum SampleType;

namespace {

class CBlockCounter : public IProcessBlockCallback {
public:
    void OnBlock(void* const* channels, int frames, int& channelCount, int, bool&) override {
        lengths.push_back(frames);
        for (int c = 0; c < channelCount; ++c) {
            for (int i = 0; i < frames; ++i) static_cast<float*>(channels[c])[i] *= -2.0f;
        }
    }
    std::vector<int> lengths;
};

}  // namespace

TEST(InterleavedConversion, GivesItsCallbackBlocks) {
    CBlockCounter counter;
    CInterleavedConversion conversion;
    conversion.Setup(
        {.processingType = Float32, .fixedBlockLength = 1, .maxBlockLength = 256, .channelCount = 2, .clip = true},
        &counter);
    std::vector<int16_t> audio(2000);
    std::iota(audio.begin(), audio.end(), int16_t{-1000});
    std::vector<int16_t> expected;
    for (int value : audio) expected.push_back(static_cast<int16_t>(-2 * value * 32767LL / 32768));
    audio[1999] = 20000, expected[1999] = -32768;
    conversion.ProcessInterleaved(audio.data(), 2, Int16, 1000, 0);
    EXPECT_EQ(counter.lengths, std::vector<int>(4, 250));
    EXPECT_EQ(audio, expected);

    conversion.ProcessInterleaved(audio.data(), 3, Int16, 600, 0);
    EXPECT_EQ(conversion.GetBlocksProcessed(), 0) << "more channels than the set-up has";
}
