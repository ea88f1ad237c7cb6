#include "platform/crash/CrashTools.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cstring>
#include <utility>

#include <fcntl.h>
#include <sched.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include "platform/files/File.h"
#include "platform/text/TextCodec.h"

namespace platform {
namespace {

constexpr unsigned kFirstOwnDescriptor = 3;
constexpr uint64_t kAddressSpaceBytes = uint64_t{1} << 47;

// Lines of a system file. What is longer than the buffer is cut.
class CLineReader {
public:
    explicit CLineReader(const char* path) : fd_(open(path, O_RDONLY | O_CLOEXEC)) {}
    ~CLineReader() {
        if (fd_ >= 0) close(fd_);
    }
    CLineReader(const CLineReader&) = delete;
    CLineReader& operator=(const CLineReader&) = delete;

    bool Next(std::string_view& line) {
        size_t length = 0;
        for (;;) {
            if (at_ == filled_ && !Fill()) break;
            const char c = buffer_[at_++];
            if (c == '\n') break;
            if (length < sizeof line_) line_[length++] = c;
        }
        line = {line_, length};
        return length > 0;
    }

private:
    bool Fill() {
        const ssize_t got = fd_ >= 0 ? read(fd_, buffer_, sizeof buffer_) : -1;
        at_ = 0;
        filled_ = static_cast<size_t>(std::max<ssize_t>(got, 0));
        return got > 0;
    }

    const int fd_;
    char buffer_[4096];
    size_t at_ = 0, filled_ = 0;
    char line_[512];
};

uint64_t TakeNumber(std::string_view& text, int base) {
    while (!text.empty() && (text[0] == ' ' || text[0] == '-')) text.remove_prefix(1);
    uint64_t number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number, base);
    text.remove_prefix(static_cast<size_t>(end - text.data()));
    return number;
}

}  // namespace

bool CSafeFile::Create(const char* nativePath) {
    Close();
    fd_ = open(nativePath, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    return fd_ >= 0;
}

bool CSafeFile::Write(const void* data, size_t bytes) {
    const char* rest = static_cast<const char*>(data);
    while (bytes > 0) {
        // The call itself: sanitizers check the memory in front of the function, and stacks are no plain data.
        const long written = syscall(SYS_write, fd_, rest, bytes);
        if (written < 0 && errno == EINTR) continue;
        if (written <= 0) return false;
        rest += written;
        bytes -= static_cast<size_t>(written);
    }
    return true;
}

bool CSafeFile::Seek(uint64_t position) {
    return lseek(fd_, static_cast<off_t>(position), SEEK_SET) >= 0;
}

void CSafeFile::Close() {
    if (fd_ < 0) return;
    fsync(fd_);
    close(std::exchange(fd_, -1));
}

void WriteErrorOutput(std::string_view text) {
    (void)!write(STDERR_FILENO, text.data(), text.size());
}

bool FindMemoryRange(uint64_t address, MemoryRange& out) {
    CLineReader maps("/proc/self/maps");
    for (std::string_view line; maps.Next(line);) {  // "start-end rights offset device inode   path"
        out.start = TakeNumber(line, 16);
        out.end = TakeNumber(line, 16);
        if (address < out.start || address >= out.end) continue;
        line.remove_prefix(std::min(line.find('/'), line.size()));
        out.path[line.copy(out.path, sizeof out.path - 1)] = '\0';
        return true;
    }
    return false;
}

MemoryUse ReadMemoryUse() {
    MemoryUse use;
    const std::pair<std::string_view, uint64_t*> fields[] = {{"MemTotal:", &use.physical},
                                                             {"MemAvailable:", &use.physicalFree},
                                                             {"SwapTotal:", &use.swap},
                                                             {"SwapFree:", &use.swapFree}};
    std::string_view line;
    for (CLineReader memory("/proc/meminfo"); memory.Next(line);) {
        for (const auto& [name, value] : fields) {
            if (!line.starts_with(name)) continue;
            line.remove_prefix(name.size());
            *value = TakeNumber(line, 10) * 1024;
        }
    }
    CLineReader pages("/proc/self/statm");
    if (pages.Next(line)) {
        use.addressSpace = kAddressSpaceBytes;
        use.addressSpaceFree = kAddressSpaceBytes - TakeNumber(line, 10) * static_cast<uint64_t>(getpagesize());
    }
    return use;
}

void GetCurrentThreadName(char* name, size_t size) {
    char shown[16] = "";
    prctl(PR_GET_NAME, shown);
    std::strncpy(name, shown, size);
    name[size - 1] = '\0';
}

CPreparedProgram::CPreparedProgram(const std::vector<std::string>& arguments) {
    for (const std::string& argument : arguments) {
        texts_.push_back(texts_.empty() ? NativePath(argument) : Utf8FromText(argument));
    }
    for (std::string& text : texts_) arguments_.push_back(text.data());
    arguments_.resize(texts_.size() + 2);  // one more and the end
}

bool CPreparedProgram::Start(const char* nativeArgument) {
    if (texts_.empty()) return false;
    arguments_[texts_.size()] = const_cast<char*>(nativeArgument);
    // The thread may be an idle worker or pinned to one processor.
    const pid_t process = getpid();
    const int nice = getpriority(PRIO_PROCESS, static_cast<id_t>(process));
    cpu_set_t processors;
    const bool hasProcessors = sched_getaffinity(process, sizeof processors, &processors) == 0;

    const pid_t child = _Fork();
    if (child != 0) return child > 0;
    setpriority(PRIO_PROCESS, 0, nice);
    if (hasProcessors) sched_setaffinity(0, sizeof processors, &processors);
    setsid();
    sigset_t none;
    sigemptyset(&none);
    sigprocmask(SIG_SETMASK, &none, nullptr);
    close_range(kFirstOwnDescriptor, ~0U, 0);
    execve(arguments_[0], arguments_.data(), environ);
    _exit(127);
}

}  // namespace platform
