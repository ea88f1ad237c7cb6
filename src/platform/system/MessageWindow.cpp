#include "platform/system/MessageWindow.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstddef>
#include <cstring>
#include <iterator>
#include <mutex>
#include <utility>
#include <vector>

#include <dirent.h>
#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include "platform/files/File.h"
#include "platform/system/Installation.h"
#include "platform/text/ErrorNumbers.h"
#include "platform/text/Format.h"
#include "platform/threads/Clock.h"
#include "platform/threads/NamedObjects.h"
#include "platform/threads/Thread.h"

// A window is a local datagram socket whose name is its handle: a file in the folder that only this user's programs and
// the administrator's write to, so that nobody else can take it first.
namespace platform {
namespace {

constexpr size_t kMaxTextBytes = 1024;

// Both ways: the answer stands in wParam. Machine order, since it never leaves the machine. A text may follow it.
struct Packet {
    uint32_t message;
    int32_t wParam;
    int32_t lParam;
    uint32_t question;  // 0 wants no answer
};

std::string NameOf(WindowHandle window) {
    return FormatText("window-%08x", window);
}

struct Address {
    sockaddr_un name = {.sun_family = AF_UNIX, .sun_path = {}};
    socklen_t size = offsetof(sockaddr_un, sun_path);

    static Address OfWindow(WindowHandle window) { return OfFile(NameOf(window)); }
    static Address OfOwner(WindowHandle window, uint32_t processId) {
        return OfFile(NameOf(window) + "-of-" + std::to_string(processId));
    }
    static Address OfFile(const std::string& file) {
        std::string path = NativePath(RuntimeFolder()) + "/" + file;
        Address out;
        if (path.size() >= sizeof out.name.sun_path) path = "/";  // no socket: such a folder has no windows
        out.size += static_cast<socklen_t>(path.copy(out.name.sun_path, path.size()) + 1);
        return out;
    }
    const sockaddr* Get() const { return reinterpret_cast<const sockaddr*>(&name); }
    sockaddr* Get() { return reinterpret_cast<sockaddr*>(&name); }
};

class CLocalSocket {
public:
    // Without a name the system gives one, for answers.
    explicit CLocalSocket(const Address& name = {}) : fd_(socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0)) {
        const int on = 1;
        const bool isReady = fd_ >= 0 && setsockopt(fd_, SOL_SOCKET, SO_PASSCRED, &on, sizeof on) == 0 &&
                             bind(fd_, name.Get(), name.size) == 0;
        if (isReady) {
            path_ = name.name.sun_path;
            // The service's group may write to what the administrator has made.
            if (!path_.empty()) fchmodat(AT_FDCWD, path_.c_str(), 0660, AT_SYMLINK_NOFOLLOW);
            return;
        }
        SetLastError(ErrorFromErrno(errno));
        if (fd_ >= 0) close(std::exchange(fd_, -1));
    }
    ~CLocalSocket() {
        if (!path_.empty()) unlink(path_.c_str());
        if (fd_ >= 0) close(fd_);
    }
    CLocalSocket(const CLocalSocket&) = delete;
    CLocalSocket& operator=(const CLocalSocket&) = delete;

    bool IsOpen() const { return fd_ >= 0; }
    int GetFd() const { return fd_; }

    // From now on only this one is heard.
    bool Connect(const Address& to) {
        isConnected_ = connect(fd_, to.Get(), to.size) == 0;
        if (!isConnected_) SetLastError(ErrorFromErrno(errno));
        return isConnected_;
    }

    bool Send(const Packet& packet, const Address& to, const std::string& text = {}) const {
        const std::string bytes =
            std::string(reinterpret_cast<const char*>(&packet), sizeof packet) + text.substr(0, kMaxTextBytes);
        const ssize_t sent = sendto(fd_, bytes.data(), bytes.size(), MSG_DONTWAIT | MSG_NOSIGNAL, to.Get(), to.size);
        if (sent < 0) SetLastError(ErrorFromErrno(errno));
        return sent == static_cast<ssize_t>(bytes.size());
    }

    // False when nothing waits, or it came from a user who has no say here.
    bool Receive(Packet& packet, std::string& text, Address& from) const {
        text.resize(kMaxTextBytes);
        std::array<iovec, 2> data = {{{&packet, sizeof packet}, {text.data(), text.size()}}};
        alignas(cmsghdr) std::array<char, CMSG_SPACE(sizeof(ucred))> control = {};
        msghdr header = {};
        header.msg_name = &from.name;
        header.msg_namelen = sizeof from.name;
        header.msg_iov = data.data();
        header.msg_iovlen = data.size();
        header.msg_control = control.data();
        header.msg_controllen = control.size();
        const ssize_t received = recvmsg(fd_, &header, MSG_DONTWAIT | MSG_CMSG_CLOEXEC);
        if (received < static_cast<ssize_t>(sizeof packet)) return false;
        text.resize(static_cast<size_t>(received) - sizeof packet);
        from.size = header.msg_namelen;
        const cmsghdr* note = CMSG_FIRSTHDR(&header);
        if (!note || note->cmsg_type != SCM_CREDENTIALS) return false;
        ucred sender;
        std::memcpy(&sender, CMSG_DATA(note), sizeof sender);
        return isConnected_ || sender.uid == geteuid() || sender.uid == 0;
    }

private:
    int fd_;
    std::string path_;  // empty without a name of our own
    bool isConnected_ = false;
};

WindowHandle HandleOfTitle(const std::string& title) {
    uint32_t hash = 2166136261;  // FNV-1a, without regard to case
    for (const char c : title) {
        const char lower = c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c;
        hash = (hash ^ static_cast<uint8_t>(lower)) * 16777619;
    }
    return std::max(hash & ~0xFu, 0x10u);
}

bool IsBound(const Address& address) {
    return CLocalSocket().Connect(address);
}

// Of a program that has crashed. Only whoever holds the window's name may ask for it.
void RemoveLeftovers(WindowHandle window) {
    const std::string folder = NativePath(RuntimeFolder()) + "/";
    const std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(folder.c_str()), closedir);
    while (const dirent* const entry = entries ? readdir(entries.get()) : nullptr) {
        if (std::string_view(entry->d_name).starts_with(NameOf(window))) unlink((folder + entry->d_name).c_str());
    }
}

// Windows of one title have numbers that follow each other.
constexpr WindowHandle kMaxWindowsPerTitle = 16;
constexpr int64_t kLookAgainMs = 500;

}  // namespace

struct CMessageWindow::State {
    State(WindowHandle window, Handler answer) : handle(window), handler(std::move(answer)) {}

    // False when another program has this one.
    bool Open() {
        if (!claim.Acquire(NameOf(handle))) return false;
        RemoveLeftovers(handle);
        socket.emplace(Address::OfWindow(handle));
        ownerMark.emplace(Address::OfOwner(handle, static_cast<uint32_t>(getpid())));
        return socket->IsOpen();
    }

    const WindowHandle handle;
    const uint32_t threadId = CurrentThreadId();
    const Handler handler;
    CUniqueName claim;  // outlives the sockets
    std::optional<CLocalSocket> socket;
    std::optional<CLocalSocket> ownerMark;  // only its name counts, which tells whose window this is

    void Serve() const {
        Packet packet;
        Address sender;
        std::string text;
        if (!socket->Receive(packet, text, sender)) return;
        const int32_t answer = handler({packet.message, packet.wParam, packet.lParam, std::move(text)});
        if (packet.question != 0) socket->Send({0, answer, 0, packet.question}, sender);
    }
};

namespace {

using StatePointer = std::shared_ptr<CMessageWindow::State>;

// All windows of the process. Never destroyed, since a window may be a static object.
struct WindowList {
    std::mutex mutex;
    std::vector<StatePointer> windows;

    static WindowList& Get() {
        static auto* const list = new WindowList;
        return *list;
    }
    void Add(const StatePointer& window) {
        const std::scoped_lock lock(mutex);
        windows.push_back(window);
    }
    void Remove(const StatePointer& window) {
        const std::scoped_lock lock(mutex);
        std::erase(windows, window);
    }
    std::vector<StatePointer> OfThisThread() {
        const std::scoped_lock lock(mutex);
        std::vector<StatePointer> out;
        std::copy_if(windows.begin(), windows.end(), std::back_inserter(out),
                     [](const StatePointer& window) { return window->threadId == CurrentThreadId(); });
        return out;
    }
};

// Until something waits at this descriptor (or -1) or for one of this thread's windows, which are then served. A window
// may destroy itself or another one while it answers.
void WaitAndServe(int descriptor, uint32_t timeoutMs) {
    const std::vector<StatePointer> windows = WindowList::Get().OfThisThread();
    std::vector<pollfd> requests = {{descriptor, POLLIN, 0}};
    for (const StatePointer& window : windows) requests.push_back({window->socket->GetFd(), POLLIN, 0});
    const int wait = timeoutMs == kForever ? -1 : static_cast<int>(std::min<uint32_t>(timeoutMs, INT32_MAX));
    if (poll(requests.data(), requests.size(), wait) <= 0) return;
    for (size_t i = 0; i < windows.size(); ++i) {
        if (requests[i + 1].revents == 0) continue;
        const std::vector<StatePointer> left = WindowList::Get().OfThisThread();
        if (std::find(left.begin(), left.end(), windows[i]) != left.end()) windows[i]->Serve();
    }
}

}  // namespace

CMessageWindow::CMessageWindow() = default;

CMessageWindow::~CMessageWindow() {
    Destroy();
}

bool CMessageWindow::Create(const std::string& title, Handler handler) {
    Destroy();
    const WindowHandle first = HandleOfTitle(title);
    for (WindowHandle i = 0; i < kMaxWindowsPerTitle; ++i) {
        auto state = std::make_shared<State>(first + i, handler);
        if (!state->Open()) continue;
        WindowList::Get().Add(state);
        state_ = std::move(state);
        return true;
    }
    return false;
}

void CMessageWindow::Destroy() {
    if (state_) WindowList::Get().Remove(state_);
    state_.reset();
}

WindowHandle CMessageWindow::GetHandle() const {
    return state_ ? state_->handle : 0;
}

void ServeWindowMessages(uint32_t timeoutMs) {
    WaitAndServe(-1, timeoutMs);
}

WindowHandle FindWindowByTitle(const std::string& title) {
    const WindowHandle first = HandleOfTitle(title);
    for (WindowHandle i = 0; i < kMaxWindowsPerTitle; ++i) {
        if (IsWindow(first + i)) return first + i;
    }
    return 0;
}

WindowHandle FindWindowOfProcess(const std::string& title, uint32_t processId) {
    const WindowHandle first = HandleOfTitle(title);
    for (WindowHandle i = 0; i < kMaxWindowsPerTitle; ++i) {
        if (IsBound(Address::OfOwner(first + i, processId))) return first + i;
    }
    return 0;
}

bool IsWindow(WindowHandle window) {
    return window != 0 && IsBound(Address::OfWindow(window));
}

std::optional<int32_t> SendWindowMessage(WindowHandle window, const WindowMessage& message, uint32_t timeoutMs) {
    static std::atomic<uint32_t> lastQuestion{0};
    const uint32_t question = ++lastQuestion | 1u << 31;
    const Address address = Address::OfWindow(window);
    const Packet packet = {message.message, message.wParam, message.lParam, question};
    CLocalSocket socket;
    if (!socket.Connect(address) || !socket.Send(packet, address, message.text)) return {};
    const int64_t endUs = MonotonicUs() + int64_t{timeoutMs} * 1000;
    for (;;) {
        // It may go as soon as it has answered, or before, so first look whether it is there and then for the answer.
        const bool isThere = IsWindow(window);
        Packet answer;
        Address sender;
        std::string text;
        if (socket.Receive(answer, text, sender) && answer.question == question) return answer.wParam;
        const int64_t leftMs = (endUs - MonotonicUs() + 999) / 1000;
        if (!isThere || leftMs <= 0) break;
        WaitAndServe(socket.GetFd(), static_cast<uint32_t>(std::min(leftMs, kLookAgainMs)));
    }
    SetLastError(kWaitTimeout);
    return {};
}

bool PostWindowMessage(WindowHandle window, const WindowMessage& message) {
    const CLocalSocket socket;
    return socket.Send({message.message, message.wParam, message.lParam, 0}, Address::OfWindow(window), message.text);
}

}  // namespace platform
