#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/threads/Event.h"

namespace platform {

enum class FolderChangeKind { Added = 1, Removed = 2, Modified = 3, RenamedFrom = 4, RenamedTo = 5, Overflow = 6 };

// What is to be reported, as bits.
enum FolderWatchFilter : unsigned {
    kWatchFileNames = 0x1,
    kWatchFolderNames = 0x2,
    kWatchAttributes = 0x4,
    kWatchSize = 0x8,
    kWatchLastWrite = 0x10,
    kWatchSecurity = 0x100,
    kWatchAll = 0x11F,
};

struct FolderChange {
    FolderChangeKind kind;
    std::string name;  // relative to the watched folder; empty for Overflow: anything may have changed
};

// Idle. Reports what happens in one folder, and below it when asked. A file that was replaced whole (WriteWholeFile)
// shows as modified, also when it is new.
class CFolderWatch {
public:
    CFolderWatch();
    ~CFolderWatch();

    // The event is signalled when changes wait to be taken.
    [[nodiscard]] bool Start(const std::string& folder, bool withSubFolders, CEvent& changed,
                             unsigned filter = kWatchAll);
    void Stop();
    std::vector<FolderChange> TakeChanges();  // never waits

private:
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace platform
