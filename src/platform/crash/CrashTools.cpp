#include "platform/crash/CrashTools.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cstring>
#include <iterator>
#include <utility>

#include <fcntl.h>
#include <link.h>
#include <sched.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include "platform/files/File.h"
#include "platform/text/Console.h"
#include "platform/text/Format.h"
#include "platform/text/TextCodec.h"

namespace platform {
namespace {

constexpr unsigned kFirstOwnDescriptor = 3;
constexpr uint32_t kConsoleWaitMs = 100;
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

// A line is "start-end rights offset device inode   path".
bool NextMemoryRange(CLineReader& maps, MemoryRange& out, bool& isCode) {
    constexpr size_t kExecuteRight = 3;
    std::string_view line;
    if (!maps.Next(line)) return false;
    out.start = TakeNumber(line, 16);
    out.end = TakeNumber(line, 16);
    isCode = line.size() > kExecuteRight && line[kExecuteRight] == 'x';
    line.remove_prefix(std::min(line.find('/'), line.size()));
    out.path[line.copy(out.path, sizeof out.path - 1)] = '\0';
    return true;
}

template <class Record>
bool ReadRecord(std::string_view image, uint64_t at, Record& out) {
    if (at > image.size() || image.size() - at < sizeof out) return false;
    std::memcpy(&out, image.data() + at, sizeof out);
    return true;
}

// The bytes by which the linker tells one build from another; empty when it has not.
std::string_view FindBuildId(std::string_view image) {
    constexpr auto padded = [](uint64_t bytes) { return (bytes + 3) & ~uint64_t{3}; };
    ElfW(Ehdr) header;
    if (!image.starts_with(ELFMAG) || !ReadRecord(image, 0, header)) return {};
    ElfW(Phdr) segment;
    for (uint64_t i = 0; i < header.e_phnum && ReadRecord(image, header.e_phoff + i * sizeof segment, segment); ++i) {
        if (segment.p_type != PT_NOTE) continue;
        ElfW(Nhdr) note;
        const uint64_t end = segment.p_offset + segment.p_filesz;
        for (uint64_t at = segment.p_offset; at < end && ReadRecord(image, at, note);) {
            const uint64_t content = at + sizeof note + padded(note.n_namesz);
            at = content + padded(note.n_descsz);
            if (note.n_type == NT_GNU_BUILD_ID && at <= image.size()) return image.substr(content, note.n_descsz);
        }
    }
    return {};
}

// It stands in the first page. That is read like a file, since memory of a file that was cut off cannot be touched.
void ReadBuildId(int memory, LoadedModule& module) {
    char page[4096];
    const ssize_t got = pread(memory, page, sizeof page, static_cast<off_t>(module.range.start));
    char* out = module.buildId;
    for (const char byte : FindBuildId({page, static_cast<size_t>(std::max<ssize_t>(got, 0))})) {
        if (out + 2 >= std::end(module.buildId)) break;
        out += FormatBuffer(out, 3, "%02x", static_cast<uint8_t>(byte));
    }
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
    (void)WriteConsoleBytes(text, ConsoleStream::Error, kConsoleWaitMs);  // the restart must not wait for a reader
}

bool FindMemoryRange(uint64_t address, MemoryRange& out) {
    CLineReader maps("/proc/self/maps");
    for (bool isCode = false; NextMemoryRange(maps, out, isCode);) {
        if (address >= out.start && address < out.end) return true;
    }
    return false;
}

void VisitLoadedModules(ModuleVisitor visit, void* context) {
    const int memory = open("/proc/self/mem", O_RDONLY | O_CLOEXEC);
    CLineReader maps("/proc/self/maps");
    LoadedModule module;
    MemoryRange range;
    bool isCode = false, hasCode = false;
    const auto finish = [&] {
        if (!hasCode) return;
        ReadBuildId(memory, module);
        visit(module, context);
    };
    while (NextMemoryRange(maps, range, isCode)) {
        if (range.path[0] == '\0') continue;
        if (std::strcmp(range.path, module.range.path) == 0) {
            module.range.end = range.end;
            hasCode = hasCode || isCode;
            continue;
        }
        finish();
        module = {.range = range};
        hasCode = isCode;
    }
    finish();
    if (memory >= 0) close(memory);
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
