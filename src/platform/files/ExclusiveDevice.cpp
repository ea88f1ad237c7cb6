#include "platform/files/ExclusiveDevice.h"

#include <utility>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace platform {

CExclusiveDevice::CExclusiveDevice(const std::string& path)
    : fd_(open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC)) {
    if (fd_ < 0 || flock(fd_, LOCK_EX | LOCK_NB) == 0) return;
    close(fd_);
    fd_ = -1;
}

CExclusiveDevice::~CExclusiveDevice() {
    if (fd_ >= 0) close(fd_);
}

CExclusiveDevice::CExclusiveDevice(CExclusiveDevice&& other) noexcept : fd_(std::exchange(other.fd_, -1)) {}

}  // namespace platform
