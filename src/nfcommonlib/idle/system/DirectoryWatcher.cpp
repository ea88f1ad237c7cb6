#include "nfcommonlib/idle/system/DirectoryWatcher.h"

#include <array>
#include <utility>

namespace {

constexpr uint32_t kLookAgainMs = 10000;
constexpr size_t kMaxNameLength = 259;

unsigned FilterOf(const DirectoryWatchSettings& settings) {
    const std::array<std::pair<bool, unsigned>, 6> kinds = {{
        {settings.notifyFileName, platform::kWatchFileNames},
        {settings.notifyDirName, platform::kWatchFolderNames},
        {settings.notifyAttributes, platform::kWatchAttributes},
        {settings.notifySize, platform::kWatchSize},
        {settings.notifyLastWrite, platform::kWatchLastWrite},
        {settings.notifySecurity, platform::kWatchSecurity},
    }};
    unsigned filter = 0;
    for (const auto& [isWanted, kind] : kinds) filter |= isWanted ? kind : 0;
    return filter;
}

}  // namespace

bool CDirectoryWatcher::Start(const DirectoryWatchSettings& settings) {
    callback_ = settings.callback;
    return callback_ &&
           watch_.Start(settings.folder, settings.watchSubtree, thread_.GetStopEvent(), FilterOf(settings)) &&
           thread_.Start() == 0;
}

void CDirectoryWatcher::Stop() {
    thread_.Stop();
    watch_.Stop();
}

void CDirectoryWatcher::ThreadProc(CSimpleThread& thread) {
    do {
        for (const platform::FolderChange& change : watch_.TakeChanges()) {
            callback_->OnDirectoryChange({change.kind, change.name.substr(0, kMaxNameLength), platform::TickCount()});
        }
    } while (thread.WaitForStop(kLookAgainMs));
}
