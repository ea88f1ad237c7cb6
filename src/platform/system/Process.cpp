#include "platform/system/Process.h"

#include <algorithm>
#include <cctype>
#include <chrono>
#include <condition_variable>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <mutex>
#include <system_error>
#include <thread>
#include <utility>

#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/files/File.h"
#include "platform/text/ErrorNumbers.h"
#include "platform/text/TextCodec.h"
#include "platform/threads/Thread.h"

namespace platform {
namespace {

constexpr int kFirstOwnDescriptor = 3;  // behind the three standard ones
constexpr int kSignalStatus = 128;

// What posix_spawn needs, for one start.
class CSpawn {
public:
    CSpawn() {
        posix_spawn_file_actions_init(&actions_);
        posix_spawnattr_init(&attributes_);
    }
    ~CSpawn() {
        posix_spawn_file_actions_destroy(&actions_);
        posix_spawnattr_destroy(&attributes_);
    }
    CSpawn(const CSpawn&) = delete;
    CSpawn& operator=(const CSpawn&) = delete;

    // The program starts as from a shell, whatever the calling thread has set for itself.
    void Prepare(const ProcessStart& start, int outputFd) {
        sigset_t none, all;
        sigemptyset(&none);
        sigfillset(&all);
        posix_spawnattr_setsigmask(&attributes_, &none);
        posix_spawnattr_setsigdefault(&attributes_, &all);
        const sched_param normal = {};
        posix_spawnattr_setschedpolicy(&attributes_, SCHED_OTHER);
        posix_spawnattr_setschedparam(&attributes_, &normal);
        const int session = start.newSession ? POSIX_SPAWN_SETSID : 0;
        posix_spawnattr_setflags(&attributes_, static_cast<short>(POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF |
                                                                  POSIX_SPAWN_SETSCHEDULER | session));

        if (!start.workingFolder.empty()) {
            posix_spawn_file_actions_addchdir_np(&actions_, NativePath(start.workingFolder).c_str());
        }
        posix_spawn_file_actions_addopen(&actions_, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
        if (outputFd >= 0) {
            posix_spawn_file_actions_adddup2(&actions_, outputFd, STDOUT_FILENO);
            posix_spawn_file_actions_adddup2(&actions_, outputFd, STDERR_FILENO);
        }
        if (!start.inheritHandles) posix_spawn_file_actions_addclosefrom_np(&actions_, kFirstOwnDescriptor);
    }

    // An errno value.
    int Run(pid_t& pid, const std::string& program, std::vector<std::string> arguments,
            std::vector<std::string> environment) {
        const auto pointers = [](std::vector<std::string>& texts) {
            std::vector<char*> out;
            for (std::string& text : texts) out.push_back(text.data());
            out.push_back(nullptr);
            return out;
        };
        return posix_spawn(&pid, program.c_str(), &actions_, &attributes_, pointers(arguments).data(),
                           pointers(environment).data());
    }

private:
    posix_spawn_file_actions_t actions_;
    posix_spawnattr_t attributes_;
};

std::vector<std::string> NativeTexts(const std::vector<std::string>& texts) {
    std::vector<std::string> out;
    for (const std::string& text : texts) out.push_back(Utf8FromText(text));
    return out;
}

// The command that runs the program. Changing the user is left to a small system program: a copy of this process, which
// could do it itself, would make audio threads wait for their memory.
std::vector<std::string> MakeCommand(const ProcessStart& start, const std::string& program) {
    std::vector<std::string> command = NativeTexts(start.arguments);
    if (!start.account || start.account->userId == geteuid()) return command;
    command[0] = NativePath(program);
    const std::vector<std::string> changeUser = {"setpriv",
                                                 "--reuid=" + std::to_string(start.account->userId),
                                                 "--regid=" + std::to_string(start.account->groupId),
                                                 "--init-groups",
                                                 "--reset-env",
                                                 "--"};
    command.insert(command.begin(), changeUser.begin(), changeUser.end());
    return command;
}

std::vector<std::string> MakeEnvironment(const std::vector<std::string>& added) {
    std::vector<std::string> out = NativeTexts(added);
    for (char** entry = environ; *entry; ++entry) {
        const std::string own = *entry;
        const std::string name = own.substr(0, own.find('=') + 1);
        const bool isReplaced = std::any_of(out.begin(), out.end(), [&](const auto& a) { return a.starts_with(name); });
        if (!isReplaced) out.push_back(own);
    }
    return out;
}

bool FailWithErrno(int errnoValue) {
    SetLastError(ErrorFromErrno(errnoValue));
    return false;
}

struct Pipe {
    int readFd = -1, writeFd = -1;
    ~Pipe() {
        if (readFd >= 0) close(readFd);
        CloseWriteEnd();
    }
    bool Open() {
        int fds[2];
        if (pipe2(fds, O_CLOEXEC) != 0) return FailWithErrno(errno);
        readFd = fds[0];
        writeFd = fds[1];
        return true;
    }
    void CloseWriteEnd() {
        if (writeFd >= 0) close(std::exchange(writeFd, -1));
    }
};

std::string NameOfProcess(const std::string& folder) {
    std::error_code error;
    const std::string program = std::filesystem::read_symlink(folder + "/exe", error).filename().native();
    if (!error) return program;
    // Programs of other users show only the first 15 characters, or their command line.
    std::string command = ReadWholeFile(folder + "/cmdline").value_or("").c_str();
    command = command.substr(command.rfind('/') + 1);
    if (!command.empty()) return command;
    std::string name = ReadWholeFile(folder + "/comm").value_or("");
    return name.substr(0, name.find('\n'));
}

struct ProcessState {
    char state = 0;
    uint32_t parentId = 0;
};

std::optional<ProcessState> StateOfProcess(const std::string& folder) {
    const auto text = ReadWholeFile(folder + "/stat");
    const size_t nameEnd = text ? text->rfind(") ") : std::string::npos;  // the name itself may hold anything
    if (nameEnd == std::string::npos || nameEnd + 4 >= text->size()) return {};
    return ProcessState{(*text)[nameEnd + 2], static_cast<uint32_t>(std::atoi(text->c_str() + nameEnd + 4))};
}

std::string ProcessFolder(uint32_t id) {
    return "/proc/" + std::to_string(id);
}

}  // namespace

// Shared with the thread that waits for the end. The process is reaped under the lock, so that no signal can reach
// another one that got the same number.
struct CProcess::State {
    std::mutex mutex;
    std::condition_variable hasEnded;
    std::optional<int> status;
    pid_t pid = 0;
    Pipe output;

    void WaitForEnd() {
        siginfo_t info;
        while (waitid(P_PID, static_cast<id_t>(pid), &info, WEXITED | WNOWAIT) != 0 && errno == EINTR) {
        }
        const std::scoped_lock lock(mutex);
        int result = 0;
        while (waitpid(pid, &result, 0) < 0 && errno == EINTR) {
        }
        status = WIFSIGNALED(result) ? kSignalStatus + WTERMSIG(result) : WEXITSTATUS(result);
        hasEnded.notify_all();
    }
};

CProcess::CProcess() = default;
CProcess::~CProcess() = default;
CProcess::CProcess(CProcess&&) noexcept = default;
CProcess& CProcess::operator=(CProcess&&) noexcept = default;

bool CProcess::Start(const ProcessStart& start) {
    state_.reset();
    if (start.arguments.empty()) return FailWithErrno(EINVAL);
    const std::string program = FindProgram(start.arguments[0]);
    if (program.empty()) return FailWithErrno(ENOENT);

    auto state = std::make_shared<State>();
    if (start.captureOutput && !state->output.Open()) return false;
    const std::vector<std::string> command = MakeCommand(start, program);
    const bool isOtherUser = command.size() > start.arguments.size();
    if (isOtherUser && !IsAdministrator()) {
        SetLastError(kErrorPrivilegeNotHeld);
        return false;
    }
    CSpawn spawn;
    spawn.Prepare(start, state->output.writeFd);
    const int error = spawn.Run(state->pid, NativePath(isOtherUser ? FindProgram(command[0]) : program), command,
                                MakeEnvironment(start.environment));
    if (error != 0) return FailWithErrno(error);
    state->output.CloseWriteEnd();

    // A thread's own priority and processors are not meant for what it starts.
    const auto id = static_cast<uint32_t>(state->pid);
    if (GetThreadPriority(id) != start.priority) SetThreadPriority(id, start.priority);
    SetThreadAffinity(id, start.affinityMask ? start.affinityMask : GetThreadAffinity(CurrentProcessId()));
    try {
        std::thread([state] { state->WaitForEnd(); }).detach();
    } catch (const std::system_error&) {
        kill(state->pid, SIGKILL);
        state->WaitForEnd();
        return FailWithErrno(EAGAIN);
    }
    state_ = std::move(state);
    return true;
}

uint32_t CProcess::GetId() const {
    return state_ ? static_cast<uint32_t>(state_->pid) : 0;
}

bool CProcess::IsRunning() const {
    if (!state_) return false;
    const std::scoped_lock lock(state_->mutex);
    return !state_->status;
}

std::optional<int> CProcess::Wait(uint32_t timeoutMs) {
    if (!state_) return {};
    std::unique_lock lock(state_->mutex);
    const auto isOver = [this] { return state_->status.has_value(); };
    if (timeoutMs == kForever) {
        state_->hasEnded.wait(lock, isOver);
    } else {
        state_->hasEnded.wait_for(lock, std::chrono::milliseconds(timeoutMs), isOver);
    }
    return state_->status;
}

void CProcess::Terminate(bool force) {
    if (!state_) return;
    const std::scoped_lock lock(state_->mutex);
    if (!state_->status) kill(state_->pid, force ? SIGKILL : SIGTERM);
}

bool CProcess::ReadOutput(std::string& out, uint32_t timeoutMs) {
    out.clear();
    if (!state_ || state_->output.readFd < 0) return false;
    pollfd request = {state_->output.readFd, POLLIN, 0};
    const int wait = timeoutMs == kForever ? -1 : static_cast<int>(std::min<uint32_t>(timeoutMs, INT32_MAX));
    if (poll(&request, 1, wait) <= 0) return true;
    constexpr size_t kPipeBytes = 65536;
    out.resize(kPipeBytes);
    const ssize_t got = read(state_->output.readFd, out.data(), out.size());
    out.resize(static_cast<size_t>(std::max<ssize_t>(got, 0)));
    return got > 0 || (got < 0 && errno == EINTR);
}

std::vector<ProcessInfo> ListProcesses() {
    std::vector<ProcessInfo> out;
    for (const FileInfo& entry : ListFolder("/proc")) {
        const auto id = static_cast<uint32_t>(std::atoi(entry.name.c_str()));
        const auto state = id ? StateOfProcess(ProcessFolder(id)) : std::nullopt;
        if (state) out.push_back({id, state->parentId, TextFromName(NameOfProcess(ProcessFolder(id)))});
    }
    return out;
}

std::string FindProgram(const std::string& name) {
    if (name.find_first_of("/\\") != std::string::npos) return FileExists(name) ? name : "";
    const char* searchPath = std::getenv("PATH");
    std::string_view folders = searchPath ? searchPath : "/usr/local/bin:/usr/bin:/bin";
    while (!name.empty() && !folders.empty()) {
        const size_t end = std::min(folders.find(':'), folders.size());
        const std::string program = std::string(folders.substr(0, end)) + '/' + Utf8FromText(name);
        if (access(program.c_str(), X_OK) == 0 && FileExists(TextFromName(program))) return TextFromName(program);
        folders.remove_prefix(std::min(end + 1, folders.size()));
    }
    return "";
}

uint32_t CurrentProcessId() {
    return static_cast<uint32_t>(getpid());
}

std::vector<std::string> CurrentArguments() {
    std::vector<std::string> out;
    const std::string text = ReadWholeFile("/proc/self/cmdline").value_or("");
    for (size_t at = 0; at < text.size(); at = text.find('\0', at) + 1) out.push_back(TextFromName(text.c_str() + at));
    return out;
}

bool IsProcessRunning(uint32_t id) {
    const auto state = StateOfProcess(ProcessFolder(id));
    return state && state->state != 'Z';
}

void StartThisProgramAgain(const std::vector<std::string>& leftOut) {
    std::string text = ReadWholeFile("/proc/self/cmdline").value_or("");
    std::vector<char*> arguments;
    for (size_t at = 0; at < text.size(); at = text.find('\0', at) + 1) {
        const auto begins = [&](const std::string& start) { return text.compare(at, start.size(), start) == 0; };
        if (at == 0 || std::ranges::none_of(leftOut, begins)) arguments.push_back(text.data() + at);
    }
    arguments.push_back(nullptr);
    if (!text.empty()) execvp(arguments.front(), arguments.data());
}

void EndProcess(int status) {
    _exit(status);
}

}  // namespace platform
