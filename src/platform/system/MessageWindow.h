#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "platform/threads/Event.h"

// Short messages between programs of this computer that answer at once. They reach a window by its title and are
// answered by the thread that made it. Only programs of the same user and the administrator's are heard.
namespace platform {

using WindowHandle = uint32_t;  // valid in all programs; 0 = none

struct WindowMessage {
    uint32_t message = 0;
    int32_t wParam = 0;
    int32_t lParam = 0;
    std::string text = {};  // cut at 1024 characters
};

class CMessageWindow {
public:
    using Handler = std::function<int32_t(const WindowMessage& message)>;  // gives the answer

    CMessageWindow();
    ~CMessageWindow();
    CMessageWindow(const CMessageWindow&) = delete;
    CMessageWindow& operator=(const CMessageWindow&) = delete;

    [[nodiscard]] bool Create(const std::string& title, Handler handler);
    void Destroy();  // on the thread that made it
    WindowHandle GetHandle() const;

    struct State;

private:
    std::shared_ptr<State> state_;
};

// Answers messages to this thread's windows, waiting at most this long for the first. Part of a message loop.
void ServeWindowMessages(uint32_t timeoutMs);

WindowHandle FindWindowByTitle(const std::string& title);
WindowHandle FindWindowOfProcess(const std::string& title, uint32_t processId);  // titles are not unique
bool IsWindow(WindowHandle window);

// The answer, none when there is no such window or no answer in time. This thread's own windows answer meanwhile, so
// two programs may send to each other at the same time.
std::optional<int32_t> SendWindowMessage(WindowHandle window, const WindowMessage& message, uint32_t timeoutMs);
bool PostWindowMessage(WindowHandle window, const WindowMessage& message);  // asks for no answer

}  // namespace platform
