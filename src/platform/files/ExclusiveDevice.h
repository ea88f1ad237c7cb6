#pragma once

#include <string>

namespace platform {

// A device node that one program has open at a time, as long as all of them open it this way.
class CExclusiveDevice {
public:
    explicit CExclusiveDevice(const std::string& path);  // closed when it is absent or taken
    ~CExclusiveDevice();
    CExclusiveDevice(CExclusiveDevice&& other) noexcept;
    CExclusiveDevice& operator=(CExclusiveDevice&&) = delete;

    bool IsOpen() const { return fd_ >= 0; }

private:
    int fd_;
};

}  // namespace platform
