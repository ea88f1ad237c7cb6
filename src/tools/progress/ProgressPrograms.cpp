#include "progress/ProgressPrograms.h"

#include <algorithm>
#include <memory>
#include <optional>

#include "desktop/sdl/SdlDesktop.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "textwindow/TextWindow.h"

namespace progress {
namespace {

using textwindow::CTextWindow;

constexpr uint32_t kWaitPollMs = 100, kServeMs = 50;
constexpr uint32_t kSendLimitMs = 10000;  // a window that hangs must not hold up the update

CTextWindow::Setup ReadWindowSetup(const std::string& options) {
    const auto read = [&](const char* name, int otherwise) { return GetOptionInt(options, name, otherwise); };
    return {.title = kWindowTitle,
            .rect = {read("x", 0), read("y", 0), read("cx", 320), read("cy", 200)},
            .fontHeight = read("fontsize", 21)};
}

}  // namespace

void CProgressProgram::RunShimview() const {
    if (WaitForWindow()) return;
    SendText("message", kMessageText);
    SendNumber("status", kStatus);
    if (SendNumber("ignore_messages", kIgnoreMessages)) return;
    for (int i = 0; i < kDescriptionCount; ++i) SendText("descr" + std::to_string(i), kFirstDescription + i);
    if (CloseWindows()) return;
    if (HasOption(options_, "sleep")) {
        platform::SleepMs(static_cast<uint32_t>(std::max(GetOptionInt(options_, "sleep", 1), 0)));
    }
    if (!HasOption(options_, "start")) return;
    CShimDisplay display;
    BeTheWindow(display, HasOption(options_, "hide"));
}

void CProgressProgram::RunNotemsg() const {
    if (WaitForWindow() || SendText("message", kMessageText) || SendNumber("ignore_messages", kIgnoreMessages) ||
        SendText("prefix", kFirstDescription) || CloseWindows()) {
        return;
    }
    CNoteDisplay display;
    BeTheWindow(display, false);
}

bool CProgressProgram::WaitForWindow() const {
    if (!HasOption(options_, "wait")) return false;
    while (platform::FindWindowByTitle(title_) == 0) platform::SleepMs(kWaitPollMs);
    return true;
}

bool CProgressProgram::SendText(const std::string& option, int32_t which) const {
    if (!HasOption(options_, option)) return false;
    Send({kText, 0, which, GetOptionString(options_, option)});
    return true;
}

bool CProgressProgram::SendNumber(const char* option, Message message) const {
    if (!HasOption(options_, option)) return false;
    Send({message, 0, GetOptionInt(options_, option, 0)});
    return true;
}

bool CProgressProgram::CloseWindows() const {
    if (!HasOption(options_, "close")) return false;
    for (bool isAnswered = true; isAnswered;) {
        const platform::WindowHandle window = platform::FindWindowByTitle(title_);
        // One that is on its way out answers no more.
        isAnswered = window != 0 && (Send({kClose}) || !platform::IsWindow(window));
    }
    return true;
}

bool CProgressProgram::Send(const platform::WindowMessage& message) const {
    const platform::WindowHandle window = platform::FindWindowByTitle(title_);
    return window != 0 && platform::SendWindowMessage(window, message, kSendLimitMs);
}

void CProgressProgram::BeTheWindow(CProgressDisplay& display, bool isHidden) const {
    std::string error;
    const std::unique_ptr<platform::CDesktop> desktop = isHidden ? nullptr : platform::OpenDesktop(error);
    std::optional<CTextWindow> shown;
    if (desktop) shown.emplace(*desktop, ReadWindowSetup(options_));

    platform::CMessageWindow window;
    const auto onMessage = [&](const platform::WindowMessage& message) {
        if (message.message == kClose) window.Destroy();
        display.OnMessage(message);
        if (shown) shown->SetText(display.GetLine());
        return 0;
    };
    if (!window.Create(title_, onMessage)) return;
    while (window.GetHandle() != 0) {
        platform::ServeWindowMessages(desktop ? kServeMs : platform::kForever);
        if (!desktop) continue;
        desktop->RunPending();
        if (desktop->GetExitCode() || shown->IsCloseRequested()) return;
    }
}

}  // namespace progress
