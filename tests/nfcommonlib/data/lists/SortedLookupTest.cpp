#include <thread>

#include <gtest/gtest.h>

#include "nfcommonlib/data/lists/SortedLookup.h"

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
