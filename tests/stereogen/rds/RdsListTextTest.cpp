#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "stereogen/rds/RdsListText.h"
#include "stereogen/rds/RdsTestBench.h"
#include "stereogen/rds/groups/AfList.h"

using testing::ElementsAre;
using testing::ElementsAreArray;

TEST(RdsListText, ReadsGroupSequences) {
    struct Case {
        const char* text;
        int main;
        int substitutes;
    };
    const std::string thirtyOne =
        "0A 1A 2A 3A 4A 5A 6A 7A 8A 9A 0A 1A 2A 3A 4A 5A 6A 7A 8A 9A 0A 1A 2A 3A 4A 5A 6A 7A 8A 9A 0A";
    const std::string thirtyTwo = thirtyOne + " 1A";
    const Case cases[] = {{"0A,2A:14A 1A", 4, 4},
                          {"", 0, 0},
                          {"2", -2, -2},
                          {"A", -1, -1},
                          {"0A/2A", -3, 3},
                          {"2 A", -2, -2},
                          {"16A", -3, -3},
                          {"0A;", -3, -3},
                          {"99999999999B", -12, -12},
                          {thirtyOne.c_str(), 31, 31},
                          {thirtyTwo.c_str(), 32, -95}};
    for (const auto& [text, main, substitutes] : cases) {
        RdsGroupSequence sequence;
        EXPECT_EQ(ParseGroupSequence(text, sequence), main) << text;
        EXPECT_EQ(sequence.count, std::max(main, 0)) << text;
        EXPECT_EQ(ParseGroupSubstitutes(text, sequence), substitutes) << text;
    }
}

TEST(RdsListText, ReadsTheFrequenciesOfOtherNetworks) {
    struct Case {
        const char* text;
        int result;
        std::vector<EonAfItem> items;
    };
    const Case cases[] = {
        {"4 105.3 104.8 95.0", 4, {{4, 227, 178}, {4, 173, 75}}},
        {"4 105.3 104.8;5 105.3:99.9", 6, {{4, 226, 178}, {4, 173, 205}, {5, 178, 124}}},
        {"4", 1, {{4, 224, 205}}},
        {"5 105.3", kEonAfIncomplete, {}},
        {"10 105.3 104.8", kEonAfBadMethod, {}},
        {"5 87.5 105.3", kEonAfBadFrequency, {}},
        {"4 105.35", -8, {}},
        {"4 105.3.1", -8, {}},
    };
    for (const auto& [text, result, items] : cases) {
        RdsTestBench bench;
        EXPECT_EQ(StGen_SetEonAfList(bench.rds, 0, text), result) << text;
        const EonEntry& entry = bench.rds.encoder->eon.GetEntry(256);
        const std::vector<EonAfItem> built(entry.afItems.begin(), entry.afItems.begin() + entry.afCount);
        EXPECT_EQ(built, items) << text;
    }
}

TEST(RdsListText, ReadsAndSendsMethodB) {
    RdsTestBench bench;
    RdsGenerator& rds = bench.rds;
    EXPECT_EQ(StGen_SetAfMethodBList(rds, 0, 0, "105.3 104.8"), 1024);
    EXPECT_EQ(StGen_SetAfMethodBList(rds, 0, 0, "87.5"), 2048);
    EXPECT_EQ(StGen_SetAfMethodBList(rds, 0, 0, "99.5"), 1);
    EXPECT_EQ(StGen_SetAfMethodBList(rds, 0, 1, "89.3 101.7 99.5 108.0"), 2048 + 3);
    EXPECT_EQ(StGen_SetAfMethodBList(rds, 0, 2, "102.6x"), 0);
    EXPECT_EQ(StGen_SetAfMethodBList(rds, 0, 2, "102.6"), 1);
    EXPECT_EQ(StGen_SetAfMethodBList(rds, 3, 0, "88.8"), 1);
    EXPECT_EQ(StGen_SetAfMethodBList(rds, 3, 1, "89.0 89.1 89.2 89.3 89.4 89.5 89.6 89.7 89.8 89.9 90.0 90.1 90.2"),
              13);
    StGen_SetAfMethod(rds, 2);

    // Seven frequencies: the main one, and three pairs that hold it. A regional one stands in falling order.
    std::vector<AfPair> pairs;
    int network = kRdsAfNetworks - 1;
    BuildAfPairs(rds.encoder->service, network, pairs);
    EXPECT_THAT(pairs, ElementsAre(AfPair{231, 120}, AfPair{18, 120}, AfPair{120, 142}, AfPair{151, 120}));

    BuildAfPairs(rds.encoder->service, network, pairs);
    EXPECT_EQ(network, 3);
    ASSERT_EQ(pairs.size(), 15u);
    EXPECT_EQ(pairs[0], (AfPair{249, 13})) << "the longest list";
    EXPECT_EQ(pairs[13], (AfPair{227, 13}));
}

TEST(RdsListText, SendsMethodAAndReceivedLists) {
    const auto build = [](const std::vector<int>& codes, const std::vector<uint8_t>& received) {
        RdsTestBench bench;
        for (size_t i = 0; i < codes.size(); ++i) StGen_SetAf(bench.rds, static_cast<int>(i), codes[i]);
        for (size_t i = 0; i < received.size(); ++i) StGen_SetUecpAfByte(bench.rds, static_cast<int>(i), received[i]);
        StGen_SetUecpAfListActive(bench.rds, !received.empty());
        std::vector<AfPair> pairs;
        int network = 0;
        BuildAfPairs(bench.rds.encoder->service, network, pairs);
        return pairs;
    };
    EXPECT_THAT(build({}, {}), ElementsAre(AfPair{224, 205}));
    EXPECT_THAT(build({178, -1, 173}, {}), ElementsAre(AfPair{226, 178}, AfPair{173, 205}));
    // 205 is the first long-wave channel, 220 the first one of medium wave.
    EXPECT_THAT(build({178, 173, 205, 220}, {}),
                ElementsAre(AfPair{228, 178}, AfPair{173, 205}, AfPair{250, 1}, AfPair{250, 16}));
    EXPECT_THAT(build({178}, {226, 10, 20, 205, 0, 99}), ElementsAre(AfPair{226, 10}, AfPair{20, 205}));
}
