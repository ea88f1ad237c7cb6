#include <gtest/gtest.h>

#include "nfcommonlib/idle/system/LibraryLoader.h"

namespace {

TEST(LibraryLoader, FindsFunctionsOfLoadedLibraries) {
    DllLoader loader;
    double (*cosine)(double) = nullptr;
    EXPECT_FALSE(loader.GetProc(cosine, "cos"));
    ASSERT_TRUE(loader.Load("libm.so.6"));
    ASSERT_TRUE(loader.GetProc(cosine, "cos"));
    EXPECT_EQ(cosine(0.0), 1.0);
    EXPECT_EQ(loader.GetProc("no_such_function"), nullptr);

    EXPECT_FALSE(loader.Load("no_such_library.so"));
    EXPECT_EQ(loader.GetLastError(), 126u);
    EXPECT_EQ(loader.GetProc("cos"), nullptr);
}

}  // namespace
