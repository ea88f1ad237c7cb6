#pragma once

#include <vector>

namespace platform {

struct VolumeKeyState {
    bool mute = false, down = false, up = false;
};

// The volume keys of all keyboards, read without a window or a focus. Keyboards that this user may not read count as
// untouched.
class CVolumeKeys {
public:
    CVolumeKeys() = default;
    CVolumeKeys(const CVolumeKeys&) = delete;
    CVolumeKeys& operator=(const CVolumeKeys&) = delete;
    ~CVolumeKeys() { Close(); }

    void FindKeyboards();  // again after one was plugged in
    void Close();
    VolumeKeyState Read() const;

private:
    std::vector<int> descriptors_;
};

}  // namespace platform
