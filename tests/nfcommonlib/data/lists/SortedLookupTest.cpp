#include <thread>

#include <gmock/gmock.h>

#include "nfcommonlib/data/lists/SortedLookup.h"
#include "nfcommonlib/text/KeyValueVector.h"

using testing::ElementsAreArray;

namespace {

struct Owner : CBinarySearchManagerCallback<std::string*> {
    int GetCount() override { return static_cast<int>(names.size()); }
    std::string* GetItem(int index) override { return &names[index]; }
    std::vector<std::string> names;
    CBinarySearchManager<std::string*> index{*this, [](std::string* name) { return name->c_str(); }};
};

}  // namespace

TEST(SortedLookup, FindsNamesAfterEveryChange) {
    Owner owner;
    EXPECT_EQ(owner.index.FindNoCase("a"), nullptr);
    owner.names = {"b", "A", "c", "a"};
    EXPECT_EQ(owner.index.FindNoCase("a"), &owner.names[1]);  // of equal names the first
    EXPECT_EQ(owner.index.FindNoCase("B"), &owner.names[0]);
    EXPECT_EQ(owner.index.FindNoCase("d"), nullptr);
    EXPECT_EQ(owner.index.FindNoCase(""), nullptr);
    owner.names.push_back("D");
    EXPECT_EQ(owner.index.FindNoCase("d"), &owner.names[4]);
    owner.names[4] = "E";
    owner.index.Invalidate();
    EXPECT_EQ(owner.index.FindNoCase("d"), nullptr);
    EXPECT_EQ(owner.index.FindNoCase("e"), &owner.names[4]);
}

TEST(SortedLookup, SearchesFromSeveralThreads) {
    Owner owner;
    for (int i = 0; i < 500; i++) owner.names.push_back(std::to_string(i * 7919 % 500));
    std::atomic<int> found{0};
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; i++)
        threads.emplace_back([&] {
            for (int k = 0; k < 500; k++) found += owner.index.FindNoCase(std::to_string(k).c_str()) != nullptr;
        });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(found, 2000);
}

TEST(KeyValueVector, ParsesQueries) {
    const struct {
        const char* query;
        int count;
        const char *key, *value;
    } cases[] = {
        {"a=1&B=2", 2, "b", "2"},    {"a=1&B=2", 2, "c", ""},    {"x=1=2", 1, "x=1", "2"},
        {"flag&a=1", 2, "flag", ""}, {"n=a%20b", 1, "n", "a b"}, {"n=a%3Db", 1, "n", "a=b"},
        {"n=a+b", 1, "n", "a+b"},    {"a=1&&b=2", 3, "b", "2"},  {"", 0, "", ""},
    };
    CStdStringKeyValueVector pairs;
    for (const auto& each : cases) {
        EXPECT_EQ(pairs.Parse(each.query), each.count) << each.query;
        EXPECT_EQ(pairs.GetValue(each.key), each.value) << each.query;
    }
    CSerialize out;
    CStdStringKeyValueVector::SerializePair({"k", ""}, out);
    const uint8_t expected[] = {0xE8, 0x03, 2, 0, 0, 0, 'k', 0, 0xE9, 0x03, 1, 0, 0, 0, 0};
    EXPECT_THAT(out.GetWritten(), ElementsAreArray(expected));
}
