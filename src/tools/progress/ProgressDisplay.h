#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "nfcommonlib/data/buffers/SharedMemory.h"
#include "platform/system/MessageWindow.h"

namespace progress {

// One run of Shimview or Notemsg is the window; later runs of either tell it what to show.
inline constexpr char kWindowTitle[] = "Updater [Brennmark]";

enum Message : uint32_t {
    kClose = 16,
    kText = 74,              // lParam: which one
    kIgnoreMessages = 1963,  // lParam: not 0 to do so
    kStatus = 1964,          // lParam: 1 working, 2 done, 3 failed
};
inline constexpr int32_t kMessageText = 5940, kFirstDescription = 5941;
inline constexpr int kDescriptionCount = 4;

// What a window makes of those messages.
class CProgressDisplay {
public:
    virtual ~CProgressDisplay() = default;

    virtual void OnMessage(const platform::WindowMessage& message) = 0;
    std::string GetLine() const;  // the first description and the message

protected:
    void TakeText(const platform::WindowMessage& message);

    std::string message_;
    std::array<std::string, kDescriptionCount> descriptions_;  // longest first
    bool ignoresMessages_ = false;
};

// Of Notemsg: a prefix and a message.
class CNoteDisplay final : public CProgressDisplay {
public:
    void OnMessage(const platform::WindowMessage& message) override;
};

// Of Shimview, which also tells the engine, if that has made the block. Its first 120 bytes:
//
//     0  size (int32)      4  status (int32), which the engine clears      8, 56, 88, 108  the text in four lengths
class CShimDisplay final : public CProgressDisplay {
public:
    explicit CShimDisplay(const char* blockName = "NfPbRemoteFirmwareUpdater");

    void OnMessage(const platform::WindowMessage& message) override;

private:
    void WriteRecord();

    CSharedMemory block_;
    int32_t status_ = 1;
};

}  // namespace progress
