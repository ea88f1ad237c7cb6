#include "nfguilib/messages/GuiSession.h"

#include <cassert>
#include <utility>

#include "desktop/Desktop.h"
#include "nfcommonlib/timers/GuiTimer.h"

namespace nfgui {
namespace {

constexpr uint32_t kUsualHoverDelayMs = 400;
constexpr uint32_t kNeverMs = 0x7FFFFFFF;

platform::CDesktop* sessionDesktop = nullptr;
std::function<void(const KeyRecord&)> modalKeyHandler;  // of the innermost modal loop
uint32_t hoverDelayMs = kUsualHoverDelayMs;

}  // namespace

CGuiSession::CGuiSession(platform::CDesktop& desktop) {
    assert(!sessionDesktop);
    sessionDesktop = &desktop;
    desktop.SetTimerService(ServeGuiTimers);
}

CGuiSession::~CGuiSession() {
    sessionDesktop->DropTasks();  // with the windows that waited there to be freed
    sessionDesktop = nullptr;
    hoverDelayMs = kUsualHoverDelayMs;
}

platform::CDesktop& Desktop() {
    assert(sessionDesktop);
    return *sessionDesktop;
}

int RunMessageLoop() {
    return Desktop().Run();
}

void PostQuit(int exitCode) {
    Desktop().Quit(exitCode);
}

bool RunModalLoop(const std::function<bool()>& isOver, std::function<void(const KeyRecord&)> onKeyDown) {
    auto outerHandler = std::exchange(modalKeyHandler, std::move(onKeyDown));
    const bool isOverInTime = Desktop().RunUntil(isOver);
    modalKeyHandler = std::move(outerHandler);
    return isOverInTime;
}

void OfferKeyToModalLoop(const KeyRecord& key) {
    if (const auto handler = modalKeyHandler) handler(key);
}

Point GetCursorPos() {
    return Desktop().GetCursorPos();
}

void SetCursorPos(Point position) {
    Desktop().SetCursorPos(position);
}

unsigned GetMouseButtons() {
    return Desktop().GetMouseButtons();
}

unsigned GetModifierKeys() {
    return Desktop().GetModifiers();
}

bool IsKeyDown(int key) {
    return Desktop().IsKeyDown(key);
}

uint32_t GetLastInputTime() {
    return Desktop().GetLastInputTick().value_or(0);
}

bool IsInputRecent(uint32_t withinMs, bool withoutInput) {
    const std::optional<platform::TickMs> last = Desktop().GetLastInputTick();
    return last ? platform::TickCount() - *last < withinMs : withoutInput;
}

uint32_t GetHoverDelayMs() {
    return hoverDelayMs;
}

void SetHoverDelayMs(int delayMs) {
    hoverDelayMs = delayMs < 1 ? kNeverMs : static_cast<uint32_t>(delayMs);
}

bool SetClipboardText(const std::string& text) {
    return Desktop().SetClipboardText(text);
}

std::optional<std::string> GetClipboardText(int maxCharacters) {
    std::optional<std::string> text = Desktop().GetClipboardText();
    if (text && maxCharacters > 0 && std::ssize(*text) > maxCharacters) text->resize(maxCharacters);
    return text;
}

}  // namespace nfgui
