#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/vis/data/NfSpectrumDescription.h"
#include "newframeworklib/vis/data/NfVisData.h"

using testing::ElementsAre;
using Bytes = std::vector<uint8_t>;

namespace {

struct CReader : CNfVisDataClient {
    void OnItemRemoved(uint16_t id) override { removed.push_back(id); }
    std::vector<uint16_t> removed;
};

void Commit(CNfVisData& stream, uint32_t tag, size_t bytes = 1) {
    ASSERT_TRUE(stream.AllocItem(bytes));
    stream.CommitItem(tag);
}

TEST(VisMetadata, EachIdHasItsFormAndDamageChangesNothing) {
    CNfVisDataMetadataMgr written, read;
    EXPECT_TRUE(written.SetBytes(0xD000, Bytes{9, 8, 7}));
    EXPECT_TRUE(written.Set(0x8001, 0x0102030405060708));
    EXPECT_TRUE(written.SetFloat(0x6001, 1.0F));
    EXPECT_TRUE(written.Set(2, -2));
    EXPECT_FALSE(written.Set(2, -2));
    EXPECT_FALSE(written.SetString(3, MakeTitle("no room for it")));
    const Bytes encoding = {2, 0, 0xFE, 0xFF, 1, 0x60, 0, 0,    0x80, 0x3F, 1, 0x80, 8, 7,
                            6, 5, 4,    3,    2, 1,    0, 0xD0, 3,    0,    9, 8,    7};
    EXPECT_EQ(written.EncodeAll(100), encoding);
    EXPECT_EQ(written.EncodeAll(17).size(), 17U) << "all but the 64-bit item";

    read.Set(5, 1);
    for (const size_t size : {1U, 9U, 23U, 26U})
        EXPECT_FALSE(read.ReplaceAll(std::span(encoding).first(size), nullptr));
    EXPECT_EQ(read.EncodeAll(100), (Bytes{5, 0, 1, 0}));
    EXPECT_TRUE(read.ReplaceAll(encoding, nullptr));
    EXPECT_EQ(read.EncodeAll(100), encoding);
}

TEST(VisData, AReaderGetsTheFrameOfAMomentWithTheMetadataOfThatMoment) {
    CNfVisData stream({.slotCount = 3}, "s");
    CReader reader;
    reader.Attach(&stream);
    bool isNew = false;
    EXPECT_EQ(reader.GetRecord(1, &isNew), nullptr);
    stream.Set(7, 1);
    for (const uint32_t tag : {0xFFFFFFD0, 0xFFFFFFE0, 0xFFFFFFF0, 10U, 20U}) {  // the object time wraps
        if (tag == 10) stream.Remove(7);
        Commit(stream, tag);
    }
    const struct {
        uint32_t asked, found;
        bool isNew, hasItem;
    } kCases[] = {{0xFFFFFFD0, 0xFFFFFFF0, true, true},
                  {0xFFFFFFF0, 0xFFFFFFF0, false, true},
                  {1, 10, true, false},
                  {99, 20, true, false}};
    for (const auto& c : kCases) {
        const CNfVisDataItem* const item = reader.GetRecord(c.asked, &isNew);
        EXPECT_EQ(item->tag, c.found);
        EXPECT_EQ(item->metadataChanged, c.found == 10);
        EXPECT_EQ(isNew, c.isNew);
        EXPECT_EQ(reader.metadata.Find(7) != nullptr, c.hasItem);
    }
    EXPECT_THAT(reader.removed, ElementsAre(7));
}

TEST(VisData, MetadataGivesWayToTheData) {
    CNfVisData stream({}, "s");
    for (uint16_t id = 1; id <= 3; ++id) stream.Set(id, id);
    Commit(stream, 1, 1190);
    CNfVisDataItem item;
    ASSERT_TRUE(stream.LastItem(item));
    EXPECT_EQ(item.header, (Bytes{1, 0, 1, 0, 2, 0, 2, 0}));
    EXPECT_FALSE(stream.AllocItem(1201));
}

TEST(SpectrumStreams, DescriptionAndModes) {
    const Bytes bytes =
        NfSpectrumDescription{.binCount = 5, .audioSetKind = 6, .resolutionCount = 7, .modeFlags = 8}.Write();
    ASSERT_EQ(bytes.size(), 48U);
    EXPECT_THAT((Bytes{bytes[0], bytes[12], bytes[16], bytes[44]}), ElementsAre(5, 6, 7, 8));

    const std::pair<int, std::string> kCases[] = {{0, ""},
                                                  {2, "=;"},
                                                  {7, "Smp=;Olp Avg=_overlap_average;Olp Pk=_overlap_peak;"},
                                                  {6, "Olp Avg=;Olp Pk=_overlap_peak;"}};
    for (const auto& [flags, expected] : kCases) {
        std::string modes;
        for (const NfSpectrumMode& mode : MakeSpectrumModes(flags))
            modes += mode.title.GetShortest() + "=" + mode.suffix + ";";
        EXPECT_EQ(modes, expected);
    }
}

}  // namespace
