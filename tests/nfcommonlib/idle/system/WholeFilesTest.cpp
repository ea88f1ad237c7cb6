#include <gtest/gtest.h>

#include "nfcommonlib/data/buffers/MemoryBuffer.h"
#include "nfcommonlib/idle/system/WholeFiles.h"
#include "support/TempFolder.h"

namespace {

class WholeFiles : public CTempFolderTest {
protected:
    bool Write(const std::string& name, std::string_view text) {
        return WriteFileFlushed(folder_ + name, {reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    }
    std::string Read(const std::string& name) {
        std::string text;
        return ReadFileToString(folder_ + name, 1000, text) ? text : "none";
    }
};

TEST_F(WholeFiles, ReadsAndWrites) {
    EXPECT_TRUE(Write("/a", std::string(101, 'a')));
    EXPECT_TRUE(Write("/a", "0123456789"));
    EXPECT_EQ(Read("/a"), "0123456789");
    CMemoryBuffer buffer;
    EXPECT_TRUE(ReadFileToBuffer(folder_ + "/a", 10, buffer));
    EXPECT_EQ(buffer.GetSize(), 10);
    EXPECT_FALSE(ReadFileToBuffer(folder_ + "/a", 9, buffer));
    EXPECT_EQ(buffer.GetSize(), 0);
    EXPECT_FALSE(Write("/missing/a", "x"));
    EXPECT_NE(SearchPathString("sh"), "");
    EXPECT_EQ(SearchPathString("no such program"), "");
}

}  // namespace
