#pragma once

#include <cstdint>
#include <string>

#include "nfguilib/graphics/Drawing.h"
#include "platform/system/MessageWindow.h"

namespace nfgui {

// Idle. Shows a back buffer to another program, whose message window has the title "BufferView". Such messages carry
// only numbers, so the picture waits in a file until the viewer has answered; wParam is its size.
//
// The file, little-endian: "tsts", its size, the pixel count, width and height as 32-bit words, then the pixels.
class CBufferViewClient {
public:
    static constexpr uint32_t kMessage = 0x48934313;
    static std::string GetPicturePath();

    int32_t Send(const CBitmapDC& bitmap);  // the viewer's answer; 0 without one

private:
    platform::WindowHandle viewer_ = 0;
};

}  // namespace nfgui
