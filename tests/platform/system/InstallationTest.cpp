#include <filesystem>

#include "platform/system/Installation.h"
#include "platform/threads/NamedObjects.h"
#include "support/TempFolder.h"
#include "support/UniqueName.h"

namespace {

namespace fs = std::filesystem;
using Installation = CTempFolderTest;

// Whoever can open a lock can hold it, and keep the station off the air.
TEST_F(Installation, LocksLieWhereNoOtherUserReachesThem) {
    const std::string name = UniqueName("engine");
    platform::CUniqueName lock;
    ASSERT_TRUE(lock.Acquire(name));
    const fs::path folder = platform::NativePath(platform::RuntimeFolder());
    EXPECT_TRUE(fs::exists(folder / ".guard") && fs::exists(folder / ("unique-" + name)));
    EXPECT_EQ(fs::status(folder).permissions(), fs::perms::owner_all);
}

TEST_F(Installation, AFolderThatSomebodyElseHasPreparedIsNotUsed) {
    const std::string open = folder_ + "/open", link = folder_ + "/link", own = folder_ + "/own",
                      spare = folder_ + "/a/b";
    EXPECT_EQ(platform::MakePrivateFolder(own, spare), own);
    fs::create_directory(open);
    fs::permissions(open, fs::perms::all);
    fs::create_directory_symlink(own, link);
    for (const std::string& prepared : {open, link}) EXPECT_EQ(platform::MakePrivateFolder(prepared, spare), spare);
    EXPECT_EQ(fs::status(spare).permissions(), fs::perms::owner_all);
}

}  // namespace
