#include <condition_variable>
#include <mutex>

#include <gtest/gtest.h>

#include "nfcommonlib/idle/system/DirectoryWatcher.h"
#include "support/TempFolder.h"

using DirectoryWatcher = CTempFolderTest;

TEST_F(DirectoryWatcher, ReportsChangesOnItsThread) {
    struct Callback : CDirectoryWatcherCallback {
        void OnDirectoryChange(const DirectoryChange& change) override {
            const std::scoped_lock lock(mutex);
            names.push_back(change.name);
            arrived.notify_all();
        }
        std::mutex mutex;
        std::condition_variable arrived;
        std::vector<std::string> names;
    } callback;
    CDirectoryWatcher watcher;
    EXPECT_FALSE(watcher.Start({.folder = "none", .notifyFileName = true, .callback = &callback}));
    ASSERT_TRUE(watcher.Start({.folder = folder_, .notifyFileName = true, .callback = &callback}));
    ASSERT_TRUE(platform::MakeFolders("ignored"));
    ASSERT_TRUE(platform::WriteWholeFile("new.amx", "x"));
    {
        std::unique_lock lock(callback.mutex);
        EXPECT_TRUE(callback.arrived.wait_for(lock, std::chrono::seconds(5), [&] { return !callback.names.empty(); }));
        EXPECT_EQ(callback.names, std::vector<std::string>{"new.amx"});
    }
    watcher.Stop();
    ASSERT_TRUE(platform::DeleteFile("new.amx"));
    EXPECT_EQ(callback.names.size(), 1u);
}
