#include <cstring>
#include <functional>
#include <thread>

#include <gtest/gtest.h>

#include "nfcommonlib/audio/samples/FileDumpInterface.h"

namespace {

class CMemoryDump : public CFileDumpInterface {
public:
    ~CMemoryDump() override { CloseDump(); }

    bool HasRoom() override { return true; }
    int Open(const std::string&, int, int) override { return openResult; }
    int Write(const void* data, int bytes) override {
        if (duringWrite) duringWrite();
        if (writesLeft-- <= 0) return 1;
        const auto* samples = static_cast<const int16_t*>(data);
        written.insert(written.end(), samples, samples + bytes / 2);
        return 0;
    }
    void Close() override { ++closed; }
    int GetWriteBlockBytes() override { return 1000; }  // no whole number of frames
    void SetLimit(int64_t) override {}
    SampleType GetFileSampleType() override { return SampleType::Int16; }

    std::function<void()> duringWrite;
    int openResult = 0, closed = 0, writesLeft = INT32_MAX;
    std::vector<int16_t> written;
};

using Mode = CFileDumpInterface::ThreadMode;

}  // namespace

TEST(FileDumpInterface, WritesEveryFeedInOrder) {
    for (const Mode mode : {Mode::Direct, Mode::Normal}) {
        CMemoryDump dump;
        ASSERT_TRUE(dump.Start("name", 3, 48000, mode));
        EXPECT_FALSE(dump.Start("name", 3, 48000, mode));
        std::vector<int16_t> expected;
        std::vector<int32_t> planar[3], interleaved;
        for (int i = 0; i < 5000; ++i) {
            for (int c = 0; c < 3; ++c) {
                const int16_t value = static_cast<int16_t>(i * 3 + c);
                expected.push_back(value);
                planar[c].push_back(value * 256);
                interleaved.push_back(value);
            }
        }
        const void* channels[] = {planar[0].data(), planar[1].data(), planar[2].data()};
        dump.FeedPlanar(SampleType::Int24In32, channels, 5000);
        dump.FeedInterleaved(SampleType::Int16In32, interleaved.data(), 5000);
        dump.FeedTyped(SampleType::Int16, expected.data(), 30000);
        dump.SetChannelBlock(5000);
        for (int c = 0; c < 4; ++c) dump.AddChannelInt(planar[c % 3].data(), true, 4096, 1, 5000);  // one too many
        EXPECT_EQ(dump.GetTotal(), 20000);
        dump.CloseDump();
        EXPECT_EQ(dump.closed, 1);
        ASSERT_EQ(dump.written.size(), 4 * expected.size());
        for (int part = 0; part < 4; ++part) {
            EXPECT_EQ(std::memcmp(&dump.written[part * 15000], expected.data(), 30000), 0) << part;
        }
    }
}

TEST(FileDumpInterface, ClosesAfterAFailedWrite) {
    CMemoryDump dump;
    dump.openResult = 1;
    EXPECT_FALSE(dump.Start("name", 1, 48000, Mode::Direct));
    dump.openResult = 0;
    EXPECT_FALSE(dump.Start("name", 9, 48000, Mode::Direct));
    ASSERT_TRUE(dump.Start("name", 1, 48000, Mode::Direct));
    const float samples[] = {2.0f, -2.0f};
    dump.writesLeft = 1;
    dump.FeedTyped(SampleType::Float32, samples, sizeof(samples));
    EXPECT_EQ(dump.written, (std::vector<int16_t>{32767, -32768}));
    EXPECT_TRUE(dump.IsActive());
    dump.FeedTyped(SampleType::Float32, samples, sizeof(samples));
    EXPECT_FALSE(dump.IsActive());
    EXPECT_EQ(dump.closed, 1);
}

TEST(FileDumpInterface, ClosingHoldsUpNoAudioThread) {
    CMemoryDump dump;
    ASSERT_TRUE(dump.Start("name", 1, 48000, Mode::Normal));
    const int16_t sample = 1;
    dump.FeedTyped(SampleType::Int16, &sample, sizeof sample);
    // The rest is written while the dump closes; a disk may take long for that.
    dump.duringWrite = [&] { std::thread([&] { dump.FeedTyped(SampleType::Int16, &sample, sizeof sample); }).join(); };
    dump.CloseDump();
    EXPECT_EQ(dump.written.size(), 1u);
}
