#pragma once

#include <string>
#include <string_view>

#include <fcntl.h>
#include <poll.h>
#include <stdlib.h>
#include <unistd.h>

// The far end of a serial line. The code under test opens `Device()`.
class CPseudoTerminal {
public:
    CPseudoTerminal() : fd_(posix_openpt(O_RDWR | O_NOCTTY | O_CLOEXEC)) {
        char name[64] = {};
        if (unlockpt(fd_) == 0 && ptsname_r(fd_, name, sizeof name) == 0) device_ = name;
        nearEnd_ = open(name, O_RDWR | O_NOCTTY | O_CLOEXEC);  // held, so that the line outlasts the program's closing
    }
    ~CPseudoTerminal() { Unplug(); }
    CPseudoTerminal(const CPseudoTerminal&) = delete;
    CPseudoTerminal& operator=(const CPseudoTerminal&) = delete;

    const std::string& Device() const { return device_; }

    bool Send(std::string_view bytes) {
        return write(fd_, bytes.data(), bytes.size()) == static_cast<ssize_t>(bytes.size());
    }

    // What has arrived; empty when nothing does within the time.
    std::string Receive(int timeoutMs) {
        pollfd wanted{fd_, POLLIN, 0};
        char bytes[4096];
        const ssize_t count = poll(&wanted, 1, timeoutMs) == 1 ? read(fd_, bytes, sizeof bytes) : 0;
        return count > 0 ? std::string(bytes, static_cast<size_t>(count)) : std::string();
    }

    void Unplug() {
        if (fd_ < 0) return;
        close(nearEnd_);
        close(fd_);
        fd_ = -1;
    }

private:
    int fd_, nearEnd_;
    std::string device_;
};
