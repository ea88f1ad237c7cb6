// Tests that run side by side must not reach each other's servers, nor those of an engine that plays on this machine.
// So each test program gets a network of its own, with nothing but a loopback adapter, wherever the system allows it.

#include <cstdlib>
#include <fstream>
#include <string>

#include <gmock/gmock.h>
#include <linux/capability.h>
#include <net/if.h>
#include <sched.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

constexpr char kAlreadyAlone[] = "CORVEX_TEST_NETWORK";  // programs that a test starts stay with it

bool Write(const char* path, const std::string& text) {
    return static_cast<bool>(std::ofstream(path) << text << std::flush);
}

bool RaiseLoopback() {
    ifreq request{.ifr_ifrn = {"lo"}};
    request.ifr_flags = IFF_UP;
    const int handle = socket(AF_INET, SOCK_DGRAM, 0);
    const bool isUp = ioctl(handle, SIOCSIFFLAGS, &request) == 0;
    close(handle);
    return isUp;
}

// An ordinary user needs a user namespace for it. He stays who he is, and gives back the rights that come with it.
bool EnterOwnNetwork() {
    if (geteuid() == 0) return unshare(CLONE_NEWNET) == 0 && RaiseLoopback();
    const auto keep = [](unsigned id) { return std::to_string(id) + " " + std::to_string(id) + " 1"; };
    const std::string user = keep(geteuid()), group = keep(getegid());
    __user_cap_header_struct header{_LINUX_CAPABILITY_VERSION_3, 0};
    __user_cap_data_struct noRights[2]{};
    return unshare(CLONE_NEWUSER | CLONE_NEWNET) == 0 && Write("/proc/self/setgroups", "deny") &&
           Write("/proc/self/uid_map", user) && Write("/proc/self/gid_map", group) && RaiseLoopback() &&
           syscall(SYS_capset, &header, noRights) == 0;
}

// There is no way back from half of it, so a child tries first. After a plain fork the thread sanitizer would start a
// thread in it, and a process with threads cannot enter a user namespace.
bool CanEnterOwnNetwork() {
    const pid_t child = _Fork();
    if (child == 0) _exit(EnterOwnNetwork() ? 0 : 1);
    int status = 1;
    return child > 0 && waitpid(child, &status, 0) == child && status == 0;
}

}  // namespace

int main(int count, char** arguments) {
    if (!std::getenv(kAlreadyAlone) && CanEnterOwnNetwork() && EnterOwnNetwork()) setenv(kAlreadyAlone, "1", 1);
    testing::InitGoogleMock(&count, arguments);
    return RUN_ALL_TESTS();
}
