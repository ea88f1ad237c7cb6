#pragma once

#include <string>

#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/idle/FolderWatch.h"
#include "platform/threads/Clock.h"

// Idle; programs look at a folder again now and then, with CReadDirectory (system/files/ReadDirectory.h).

struct DirectoryChange {
    platform::FolderChangeKind action = platform::FolderChangeKind::Modified;
    std::string name;  // relative to the folder; empty when changes were lost and anything may have changed
    platform::TickMs tickCount = 0;
};

// Called on the watcher's thread.
class CDirectoryWatcherCallback {
public:
    virtual void OnDirectoryChange(const DirectoryChange& change) = 0;

protected:
    ~CDirectoryWatcherCallback() = default;
};

struct DirectoryWatchSettings {
    std::string folder;
    bool notifyFileName = false;
    bool notifyDirName = false;
    bool notifyAttributes = false;
    bool notifySize = false;
    bool notifyLastWrite = false;
    bool notifySecurity = false;
    bool watchSubtree = false;
    CDirectoryWatcherCallback* callback = nullptr;
};

// Tells when something in a folder changes.
class CDirectoryWatcher : public CSimpleThreadHandler {
public:
    ~CDirectoryWatcher() override { Stop(); }

    // Once. False when the folder cannot be watched; nothing runs then.
    bool Start(const DirectoryWatchSettings& settings);
    void Wake() { thread_.Wake(); }
    void Stop();

private:
    void ThreadProc(CSimpleThread& thread) override;

    CDirectoryWatcherCallback* callback_ = nullptr;
    CSimpleThread thread_{"CDirectoryWatcher::thread", this};
    platform::CFolderWatch watch_;
};
