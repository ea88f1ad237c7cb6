#pragma once

#include <cstdint>
#include <string>

#include "platform/system/MessageWindow.h"

using platform::WindowHandle;

class CWindowStuff_Parent {
public:
    // True when the message was handled; the result then goes back to its sender.
    virtual bool HandleWindowMessage(WindowHandle window, uint32_t message, int32_t wParam, int32_t lParam,
                                     int32_t& result) = 0;

protected:
    ~CWindowStuff_Parent() = default;
};

// A hidden window: other programs of this computer find it by its title and send it messages, which it answers on the
// thread that made it, whenever that thread's message loop calls platform::ServeWindowMessages. That it answers at all
// shows a watchdog that the loop is alive. What is seen on a screen is the GUI library's.
class CWindowStuff {
public:
    static constexpr uint32_t kCreatedMessage = 2024;  // the first message of every window, from itself

    explicit CWindowStuff(CWindowStuff_Parent* owner = nullptr) : parent(owner) {}
    virtual ~CWindowStuff() { Destroy(); }
    CWindowStuff(const CWindowStuff&) = delete;
    CWindowStuff& operator=(const CWindowStuff&) = delete;

    // False when it exists already or the system refuses.
    bool Create(const std::string& title);
    void Destroy();  // on the thread that made it
    WindowHandle GetWindow() const { return window_.GetHandle(); }

    virtual int32_t WindowProc(uint32_t message, int32_t wParam, int32_t lParam);

    CWindowStuff_Parent* parent;  // sees every message first; may be null

private:
    int32_t Dispatch(uint32_t message, int32_t wParam, int32_t lParam);

    platform::CMessageWindow window_;
};
