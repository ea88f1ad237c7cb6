#pragma once

#include <string>
#include <utility>

#include "progress/ProgressDisplay.h"

namespace progress {

// A run of either program, by its options. Without a display the window still takes messages, and tells the engine.
//
//     Shimview start x=0 y=0 cx=320 cy=200 fontsize=21 &     or "hide"
//     Shimview wait
//     Shimview descr0="Upload " message="12000 bytes of 48000 remaining"     descr0 to descr3, status=N, sleep=MS
//     Shimview ignore_messages=1
//     Shimview close
//
// Notemsg takes one of wait, message, ignore_messages, prefix and close, and is the window without any of them.
class CProgressProgram {
public:
    explicit CProgressProgram(std::string options, std::string title = kWindowTitle)
        : options_(std::move(options)), title_(std::move(title)) {}

    void RunShimview() const;
    void RunNotemsg() const;

private:
    // These do nothing, and give false, without their option.
    bool WaitForWindow() const;
    bool SendText(const std::string& option, int32_t which) const;
    bool SendNumber(const char* option, Message message) const;
    bool CloseWindows() const;

    bool Send(const platform::WindowMessage& message) const;
    void BeTheWindow(CProgressDisplay& display, bool isHidden) const;

    const std::string options_, title_;
};

}  // namespace progress
