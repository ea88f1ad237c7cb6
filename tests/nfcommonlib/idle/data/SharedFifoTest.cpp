#include <cstring>
#include <numeric>

#include <gmock/gmock.h>

#include "nfcommonlib/data/buffers/FifoStream.h"
#include "nfcommonlib/idle/data/SharedFifo.h"
#include "support/UniqueName.h"

using testing::ElementsAre;

TEST(SharedFifo, CarriesAStreamBetweenTwoObjects) {
    const auto created = CSharedFifo::Create(UniqueName("FifoTest"), 1001),
               opened = CSharedFifo::Open(UniqueName("FifoTest"));
    created->SetFrameBytes(4);
    ASSERT_EQ(opened->GetSize(), 1001);
    EXPECT_EQ(CountWrongWords(*created, *opened), 0u);
}

// Another program finds the section by its name and reads it word by word.
TEST(SharedFifo, HasTheLayoutThatOthersKnow) {
    uint8_t bytes[200];
    std::iota(std::begin(bytes), std::end(bytes), uint8_t{10});
    const auto fifo = CSharedFifo::Create(UniqueName("FifoLayoutTest"), 100, 77);
    fifo->Put(bytes, 60);
    fifo->Put(bytes + 100, 50);
    fifo->Get(nullptr, 20);
    platform::CSharedSection section;
    ASSERT_TRUE(section.Open(UniqueName("CFifo_Mapping_FifoLayoutTest")));
    ASSERT_GE(section.GetSize(), 285u);
    int32_t header[11];
    memcpy(header, section.GetData(), sizeof(header));
    // events, balance, start, end, write, read, user value, reserve, capacity, spare, pending
    EXPECT_THAT(header, ElementsAre(1, 10, 0, 101, 100, 20, 77, 0, 101, 0, 0));
    EXPECT_EQ(section.GetData()[176 + 20], 30);

    // A damaged header leads nowhere.
    const auto setWord = [&](int offset, int32_t value) { memcpy(section.GetData() + offset, &value, 4); };
    const auto good = CSharedFifo::Open(UniqueName("FifoLayoutTest"));
    setWord(16, 1 << 30);
    setWord(20, -5);
    setWord(32, 1 << 30);
    EXPECT_LE(good->Get(bytes, 200, true), 100);
    EXPECT_LE(good->Put(bytes, 200, true), 100);
    const auto bad = CSharedFifo::Open(UniqueName("FifoLayoutTest"));
    EXPECT_EQ(bad->GetSize(), 0);
    EXPECT_EQ(bad->Put(bytes, 10), 0);
    const auto missing = CSharedFifo::Open(UniqueName("FifoMissingTest"));
    EXPECT_EQ(missing->Get(bytes, 10, true) + missing->GetFree() + missing->PutZeros(5), 0);
}
