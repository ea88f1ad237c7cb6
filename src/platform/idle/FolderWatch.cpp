#include "platform/idle/FolderWatch.h"

#include <array>
#include <atomic>
#include <cerrno>
#include <filesystem>
#include <map>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>

#include <poll.h>
#include <sys/eventfd.h>
#include <sys/inotify.h>
#include <unistd.h>

#include "platform/files/File.h"
#include "platform/text/ErrorNumbers.h"
#include "platform/text/TextCodec.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

constexpr uint32_t kWatchMask =
    IN_CREATE | IN_DELETE | IN_MOVED_FROM | IN_MOVED_TO | IN_MODIFY | IN_ATTRIB | IN_ONLYDIR | IN_EXCL_UNLINK;

// The second half of a rename may arrive a moment after the first.
constexpr int kRenameWaitMs = 20;

// The watched folder itself may be taken away and made again, by a restored backup for instance.
constexpr int kRootWaitMs = 1000;

}  // namespace

struct CFolderWatch::State {
    State(CEvent& changedEvent, bool subFolders, unsigned filterBits)
        : changed(changedEvent), withSubFolders(subFolders), filter(filterBits) {}
    ~State() {
        if (thread.joinable()) {
            eventfd_write(stopFd, 1);
            thread.join();
        }
        if (notifyFd >= 0) close(notifyFd);
        if (stopFd >= 0) close(stopFd);
    }

    bool Open(const std::string& nativeFolder) {
        notifyFd = inotify_init1(IN_CLOEXEC | IN_NONBLOCK);
        stopFd = eventfd(0, EFD_CLOEXEC);
        root = nativeFolder;
        if (notifyFd >= 0 && stopFd >= 0 && Watch("", false)) return true;
        SetLastError(ErrorFromErrno(errno));
        return false;
    }

    // A folder by its name below the root, "" or with "/" at its end. What a new folder already holds is reported,
    // since it may have come before the watch.
    bool Watch(const std::string& folder, bool isNew) {
        const int watch = inotify_add_watch(notifyFd, (root + "/" + folder).c_str(), kWatchMask);
        if (watch < 0) return false;
        folders[watch] = folder;
        std::error_code error;
        if (!withSubFolders) return true;
        for (const auto& entry : fs::directory_iterator(root + "/" + folder, error)) {
            const bool isFolder = entry.is_directory(error) && !entry.is_symlink(error);
            const std::string name = folder + entry.path().filename().native();
            if (isNew) Report(FolderChangeKind::Added, name, isFolder ? kWatchFolderNames : kWatchFileNames);
            if (isFolder) Watch(name + '/', isNew);
        }
        return true;
    }

    // After a folder left: its watches would go on under the old name.
    void StopWatching(const std::string& folder) {
        for (const auto& [watch, name] : folders) {
            if (name.starts_with(folder)) inotify_rm_watch(notifyFd, watch);
        }
    }

    void Report(FolderChangeKind kind, const std::string& nativeName, unsigned kinds) {
        if ((kinds & filter) == 0) return;
        const std::scoped_lock lock(mutex);
        changes.push_back({kind, TextFromName(nativeName)});
        hasNews = true;
    }

    void Handle(const inotify_event& event) {
        if ((event.mask & IN_Q_OVERFLOW) != 0) return Report(FolderChangeKind::Overflow, "", kWatchAll);
        const auto folder = folders.find(event.wd);
        if (folder == folders.end()) return;
        if ((event.mask & IN_IGNORED) != 0) {
            isRootLost = isRootLost || folder->second.empty();
            folders.erase(folder);
            return;
        }
        if (event.len == 0) return;
        const std::string entry = event.name;
        const std::string name = folder->second + entry;
        const bool isFolder = (event.mask & IN_ISDIR) != 0;
        const unsigned names = isFolder ? kWatchFolderNames : kWatchFileNames;
        if (isFolder && withSubFolders && (event.mask & (IN_CREATE | IN_MOVED_TO)) != 0) {
            Watch(name + '/', (event.mask & IN_CREATE) != 0);
        }

        // A file that the file layer replaces comes from a name of its own.
        const bool isOwn = entry.starts_with(".~");
        const bool isSecondHalf = (event.mask & IN_MOVED_TO) != 0 && renamed && renamed->cookie == event.cookie;
        if (!isSecondHalf) FlushRename();
        if (isOwn) {
            if ((event.mask & IN_MOVED_FROM) != 0) renamed = Renamed{event.cookie, "", names};
        } else if (isSecondHalf && renamed->name.empty()) {
            Report(FolderChangeKind::Modified, name, kWatchFileNames | kWatchSize | kWatchLastWrite);
        } else if (isSecondHalf) {
            Report(FolderChangeKind::RenamedFrom, renamed->name, names);
            Report(FolderChangeKind::RenamedTo, name, names);
        } else if ((event.mask & IN_MOVED_FROM) != 0) {
            renamed = Renamed{event.cookie, name, names};
        } else if ((event.mask & (IN_CREATE | IN_MOVED_TO)) != 0) {
            Report(FolderChangeKind::Added, name, names);
        } else if ((event.mask & IN_DELETE) != 0) {
            Report(FolderChangeKind::Removed, name, names);
        } else {
            const bool isContent = (event.mask & IN_MODIFY) != 0;
            Report(FolderChangeKind::Modified, name,
                   isContent ? kWatchSize | kWatchLastWrite : kWatchAttributes | kWatchSecurity | kWatchLastWrite);
        }
        if (isSecondHalf) renamed.reset();
    }

    // What was moved away and did not come back has left the watched folders.
    void FlushRename() {
        if (renamed && !renamed->name.empty()) {
            Report(FolderChangeKind::Removed, renamed->name, renamed->kinds);
            if (renamed->kinds == kWatchFolderNames) StopWatching(renamed->name + '/');
        }
        renamed.reset();
    }

    void ReadEvents() {
        alignas(inotify_event) std::array<char, 16384> buffer;
        const ssize_t size = read(notifyFd, buffer.data(), buffer.size());
        for (ssize_t at = 0; at < size;) {
            const auto& event = *reinterpret_cast<const inotify_event*>(buffer.data() + at);
            Handle(event);
            at += static_cast<ssize_t>(sizeof event + event.len);
        }
    }

    void Run() {
        std::array<pollfd, 2> sources = {pollfd{notifyFd, POLLIN, 0}, pollfd{stopFd, POLLIN, 0}};
        for (;;) {
            const int waitMs = renamed ? kRenameWaitMs : isRootLost ? kRootWaitMs : -1;
            const int ready = poll(sources.data(), sources.size(), waitMs);
            if (sources[1].revents != 0) return;
            if (ready == 0) FlushRename();
            if (ready > 0) ReadEvents();
            if (isRootLost && Watch("", false)) {
                isRootLost = false;
                Report(FolderChangeKind::Overflow, "", kWatchAll);
            }
            if (std::exchange(hasNews, false)) changed.Set();
        }
    }

    struct Renamed {
        uint32_t cookie;
        std::string name;  // empty for a file of the file layer's own
        unsigned kinds;
    };

    CEvent& changed;
    const bool withSubFolders;
    const unsigned filter;
    std::string root;  // native
    int notifyFd = -1, stopFd = -1;
    std::map<int, std::string> folders;  // by watch
    std::optional<Renamed> renamed;
    bool isRootLost = false;
    bool hasNews = false;

    std::mutex mutex;
    std::vector<FolderChange> changes;
    std::thread thread;
};

CFolderWatch::CFolderWatch() = default;
CFolderWatch::~CFolderWatch() = default;

bool CFolderWatch::Start(const std::string& folder, bool withSubFolders, CEvent& changed, unsigned filter) {
    auto state = std::make_unique<State>(changed, withSubFolders, filter);
    if (!state->Open(NativePath(folder))) return false;
    state->thread = std::thread([&state = *state] { state.Run(); });
    state_ = std::move(state);
    return true;
}

void CFolderWatch::Stop() {
    state_.reset();
}

std::vector<FolderChange> CFolderWatch::TakeChanges() {
    if (!state_) return {};
    const std::scoped_lock lock(state_->mutex);
    return std::exchange(state_->changes, {});
}

}  // namespace platform
