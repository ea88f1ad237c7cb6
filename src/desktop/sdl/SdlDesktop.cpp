#include "desktop/sdl/SdlDesktop.h"

#include <algorithm>
#include <atomic>
#include <bitset>
#include <cmath>
#include <map>
#include <thread>
#include <utility>

#include <SDL_syswm.h>

#include "desktop/sdl/DisplayLoss.h"
#include "desktop/sdl/RawMouse.h"
#include "desktop/sdl/SdlKeys.h"
#include "desktop/sdl/SdlWindow.h"
#include "platform/system/Process.h"
#include "platform/system/ServiceLink.h"

namespace platform {
namespace {

using Kind = DesktopEvent::Kind;

constexpr std::pair<const char*, const char*> kHints[] = {
    {SDL_HINT_FRAMEBUFFER_ACCELERATION,
     "0"},  // else the first surface replaces the X window, with shape and properties
    {SDL_HINT_TOUCH_MOUSE_EVENTS, "0"},
    {SDL_HINT_MOUSE_TOUCH_EVENTS, "0"},
    {SDL_HINT_MOUSE_AUTO_CAPTURE, "0"},
    {SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE, "0"},
    {SDL_HINT_NO_SIGNAL_HANDLERS, "1"},
    {SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1"},
    {SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0"},
    {SDL_HINT_VIDEO_X11_NET_WM_PING, "0"},  // a window that waits for a connection is not hung
};

// Of the process, since a signal may come at any time.
struct StopRequest {
    std::atomic<bool> isPending{false};
    CEvent wake;

    static StopRequest& Get() {
        static auto* const request = new StopRequest;
        return *request;
    }
};

// When the user logs out, the X server often goes before any signal comes. Xlib would end the process in the middle of
// whatever has noticed that, and what the windows save at the end of a session would be lost. So this is such an end.
void OnDisplayLost(Display*, void*) {
    constexpr uint32_t kEndLimitMs = 10000;  // in case something waits for the X server all the same
    if (MarkDisplayLost()) {
        StopRequest::Get().isPending = true;
        StopRequest::Get().wake.Set();
        std::thread([] {
            SleepMs(kEndLimitMs);
            EndProcess(1);
        }).detach();
    }
    LeaveSdl();
}

// SDL's video part, with a window that is never shown: it gives access to the connection and holds the clipboard.
class CSdlVideo {
public:
    CSdlVideo() {
        for (const auto& [name, value] : kHints) SDL_SetHint(name, value);
        SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "x11", SDL_HINT_OVERRIDE);
        if (SDL_Init(SDL_INIT_VIDEO) == 0) anchor_ = SDL_CreateWindow("", 0, 0, 1, 1, SDL_WINDOW_HIDDEN);
    }
    ~CSdlVideo() {
        if (IsDisplayLost()) return;  // SDL has a second connection, and closing that would end the process here
        // SDL brings Xlib's own error handler back, which ends the process. Errors about windows that another program
        // has destroyed must have come by then.
        if (Display* const display = GetDisplay()) XSync(display, False);
        SDL_Quit();
    }
    CSdlVideo(const CSdlVideo&) = delete;
    CSdlVideo& operator=(const CSdlVideo&) = delete;

    Display* GetDisplay() const {
        SDL_SysWMinfo info;
        SDL_VERSION(&info.version);
        return anchor_ && SDL_GetWindowWMInfo(anchor_, &info) ? info.info.x11.display : nullptr;
    }

private:
    SDL_Window* anchor_ = nullptr;
};

// Buttons, the wheel and drags are read from X's own events, which carry screen positions. SDL's are relative to a
// window that may be moving, and end at its edge.
class CSdlDesktop final : public CDesktop {
public:
    explicit CSdlDesktop(std::unique_ptr<CSdlVideo> video) : video_(std::move(video)), x_(video_->GetDisplay()) {
        settings.dpi = x_.ReadDpi().value_or(settings.dpi);
        SDL_EventState(SDL_SYSWMEVENT, SDL_ENABLE);
        SDL_StartTextInput();
        x_.AddEventMask(x_.GetRoot(), PropertyChangeMask | StructureNotifyMask);
        wake_.AttachDescriptor(ConnectionNumber(x_.Get()), kReadable);
        WatchStopRequests(StopRequest::Get().isPending, StopRequest::Get().wake);
        XSetIOErrorHandler([](Display*) { return 0; });
        XSetIOErrorExitHandler(x_.Get(), OnDisplayLost, nullptr);
    }
    ~CSdlDesktop() override {
        DropTasks();
        WatchAllMice(false);
        wake_.DetachDescriptor(ConnectionNumber(x_.Get()));
    }

    std::unique_ptr<CDesktopWindow> CreateWindow(const WindowSetup& setup) override {
        SdlWindowPointer window = CSdlWindow::MakeSdlWindow(x_, setup);
        if (!window) return nullptr;
        const auto* owner = static_cast<const CSdlWindow*>(FindWindow(setup.owner));
        return std::make_unique<CSdlWindow>(*this, x_, setup, std::move(window), owner);
    }

    std::string GetErrorText() const override { return SDL_GetError(); }

    std::vector<Monitor> GetMonitors() const override {
        const std::vector<long> work = x_.ReadProperty(x_.GetRoot(), "_NET_WORKAREA");
        const int count = SDL_GetNumVideoDisplays();
        std::vector<Monitor> monitors;
        for (int i = 0; i < count; ++i) {
            SDL_Rect bounds;
            if (SDL_GetDisplayBounds(i, &bounds) != 0) continue;
            Rect area = {bounds.x, bounds.y, bounds.w, bounds.h};
            // SDL does not notice a change of resolution.
            if (count == 1) area = x_.ReadRect(x_.GetRoot()).value_or(area);
            const auto value = [&](size_t index) { return index < work.size() ? static_cast<int>(work[index]) : 0; };
            const Rect workArea = area.Intersection({value(0), value(1), value(2), value(3)});
            monitors.push_back({area, workArea.IsEmpty() ? area : workArea});
        }
        return monitors;
    }

    std::optional<ForegroundWindow> GetForegroundWindow() const override {
        const std::vector<long> active = x_.ReadProperty(x_.GetRoot(), "_NET_ACTIVE_WINDOW");
        const Window window = active.empty() ? 0 : static_cast<Window>(active[0]);
        const std::optional<Rect> rect = window ? x_.ReadRect(window) : std::nullopt;
        if (!rect) return {};
        return ForegroundWindow{*rect, x_.HasState(window, "_NET_WM_STATE_ABOVE")};
    }

    std::optional<uint64_t> FindMainWindowOfProcess(uint32_t processId) const override {
        for (const long number : x_.ReadProperty(x_.GetRoot(), "_NET_CLIENT_LIST")) {
            const auto window = static_cast<Window>(number);
            const bool isMain =
                x_.ReadProperty(window, "WM_TRANSIENT_FOR").empty() && !x_.HasState(window, "_NET_WM_STATE_HIDDEN");
            if (isMain && x_.ReadProperty(window, "_NET_WM_PID") == std::vector<long>{processId}) return window;
        }
        return std::nullopt;
    }

    bool SetDisplayMode(const DisplayMode& mode) override {
        return x_.SetScreenMode(mode.size, mode.bitsPerPixel, mode.refreshHz);
    }

    bool IsLeftShiftHeld() const override { return x_.IsKeyHeld(XStringToKeysym("Shift_L")); }

private:
    PointerState ReadPointer() const override {
        Window root, child = 0;
        Point position, inside;
        unsigned mask = 0;
        XQueryPointer(x_.Get(), x_.GetRoot(), &root, &child, &position.x, &position.y, &inside.x, &inside.y, &mask);
        if (child == 0) position = OffOurWindows(position);
        return {position, (mask & Button1Mask ? kLeftButton : 0u) | (mask & Button3Mask ? kRightButton : 0u)};
    }

    // Under Wayland, a pointer that is over no window of X's keeps the last place that it had on one. Nobody can say
    // where it is, but a control there must not stay lit, nor show its tooltip.
    Point OffOurWindows(Point last) const {
        Rect all;
        bool isOnOne = false;
        for (const CDesktopWindow* window : GetWindows()) {
            if (!window->IsShown() || window->IsMinimised()) continue;
            all = all.Union(window->GetRect());
            isOnOne |= window->GetRect().Contains(last);
        }
        return isOnOne ? all.Origin() - Point{1, 1} : last;
    }

    void WarpPointer(Point position) override {
        XWarpPointer(x_.Get(), 0, x_.GetRoot(), 0, 0, 0, 0, position.x, position.y);
        XSync(x_.Get(), False);
    }

    bool WriteClipboard(const std::string& utf8) override { return SDL_SetClipboardText(utf8.c_str()) == 0; }

    std::optional<std::string> ReadClipboard() const override {
        const std::unique_ptr<char, decltype(&SDL_free)> text(SDL_GetClipboardText(), SDL_free);
        return text && *text ? std::optional<std::string>(text.get()) : std::nullopt;
    }

    bool WatchAllMice(bool on) override {
        if (rawMouse_) wake_.DetachDescriptor(rawMouse_->GetDescriptor());
        rawMouse_ = on ? CRawMouse::Open() : nullptr;
        if (rawMouse_) wake_.AttachDescriptor(rawMouse_->GetDescriptor(), kReadable);
        return rawMouse_ || !on;
    }

    void WaitForInput(uint32_t timeoutMs) override {
        // Calls since the last look may have read events off the connection. XPending also sends our requests.
        if (HasQueuedInput() || XPending(x_.Get()) > 0 || SDL_HasEvents(SDL_WINDOWEVENT, SDL_FINGERMOTION)) return;
        for (CDesktopWindow* window : GetWindows()) {
            timeoutMs = std::min(timeoutMs, AsSdl(window)->GetMsToPlaceCheck().value_or(kForever));
        }
        CEvent* const events[] = {&wake_, &StopRequest::Get().wake};
        WaitAny(events, timeoutMs);
    }

    void CollectInput() override {
        bool isEvent = false;
        for (SDL_Event event; CallSdl([&] { isEvent = SDL_PollEvent(&event) != 0; }) && isEvent;) Translate(event);
        // Only the last of several clicks that have waited: a window that loses the keyboard to an earlier one while
        // its button is held takes that press for cancelled.
        if (CDesktopWindow* const clicked = FindWindow(std::exchange(clickedWindow_, 0))) FocusByClick(*AsSdl(clicked));
        if (rawMouse_) rawMouse_->Read([this](const HookedMouseEvent& event) { QueueForHook(event); });
        QueueHover();
        for (CDesktopWindow* window : GetWindows()) {
            if (const std::optional<Kind> news = AsSdl(window)->CheckPlace()) Queue(window->GetId(), {*news});
        }
        if (StopRequest::Get().isPending.exchange(false)) EndSession();
    }

    void Translate(const SDL_Event& event) {
        switch (event.type) {
            case SDL_SYSWMEVENT:
                return TranslateX(event.syswm.msg->msg.x11.event);
            case SDL_WINDOWEVENT:
                return TranslateWindow(event.window);
            case SDL_MOUSEMOTION:
                hoveredSdlId_ = event.motion.windowID;
                return;
            case SDL_FINGERDOWN:
            case SDL_FINGERMOTION:
            case SDL_FINGERUP:
                return TranslateFinger(event.tfinger);
            case SDL_KEYDOWN:
                return TranslateKeyDown(event.key);
            case SDL_KEYUP:
                return Queue(
                    IdOf(event.key.windowID),
                    {.kind = Kind::KeyUp, .key = KeyOf(event.key.keysym), .modifiers = ModifiersOf(event.key.keysym)});
            case SDL_TEXTINPUT:
                return QueueText(IdOf(event.text.windowID), event.text.text);
            case SDL_DISPLAYEVENT:
                return QueueForAll(Kind::MonitorsChanged);
        }
    }

    void TranslateKeyDown(const SDL_KeyboardEvent& event) {
        KeyRecord key = KeyOf(event.keysym);
        if (std::exchange(isHeldKey_, false) || event.repeat != 0) key.repeatCount = 2;  // 1: the press
        QueueKeyDown(IdOf(event.windowID), key, ModifiersOf(event.keysym));
    }

    // When another window gets the keyboard, SDL releases all keys, and the next repeat of a held one looks like a
    // press. X tells what is held whenever a window gets the keyboard, and each of its events comes before SDL's.
    void FollowHeldKeys(const XEvent& event) {
        if (event.type == KeymapNotify) {
            for (size_t i = 0; i < heldKeys_.size(); ++i) heldKeys_[i] = event.xkeymap.key_vector[i / 8] >> i % 8 & 1;
        } else if (event.type == KeyPress || event.type == KeyRelease) {
            const size_t code = event.xkey.keycode % heldKeys_.size();
            isHeldKey_ = event.type == KeyPress && heldKeys_[code];
            heldKeys_[code] = event.type == KeyPress;
        }
    }

    void TranslateWindow(const SDL_WindowEvent& event) {
        CSdlWindow* const window = FindSdlWindow(event.windowID);
        if (!window) return;
        switch (event.event) {
            case SDL_WINDOWEVENT_EXPOSED:
            case SDL_WINDOWEVENT_SIZE_CHANGED:
                return window->OnExposed();
            case SDL_WINDOWEVENT_LEAVE:
                lastMovePosition_.reset();
                return Queue(window->GetId(), {Kind::PointerLeft});
            case SDL_WINDOWEVENT_FOCUS_GAINED:
                return Queue(window->GetId(), {Kind::Activated});
            case SDL_WINDOWEVENT_FOCUS_LOST:
                return Queue(window->GetId(), {Kind::Deactivated});
            case SDL_WINDOWEVENT_CLOSE:
                return Queue(window->GetId(), {Kind::CloseRequested});
        }
    }

    void TranslateX(const XEvent& event) {
        FollowHeldKeys(event);
        if (event.xany.window == x_.GetRoot()) {
            const bool isWorkArea = event.type == PropertyNotify && event.xproperty.atom == x_.GetAtom("_NET_WORKAREA");
            if (isWorkArea || event.type == ConfigureNotify) QueueForAll(Kind::MonitorsChanged);
            return;
        }
        CSdlWindow* const window =
            FindWindowIf([&](const CSdlWindow& w) { return w.GetXWindow() == event.xany.window; });
        if (!window) return;
        switch (event.type) {
            case ButtonPress:
            case ButtonRelease:
                return TranslateButton(*window, event.xbutton);
            case MotionNotify:
                return QueueMove(*window, {event.xmotion.x_root, event.xmotion.y_root});
            case ConfigureNotify:
                return window->OnConfigured();
            case VisibilityNotify:
                return window->OnCoverage(event.xvisibility.state == VisibilityUnobscured      ? Coverage::Clear
                                          : event.xvisibility.state == VisibilityFullyObscured ? Coverage::Fully
                                                                                               : Coverage::Partly);
            case DestroyNotify:
                return Queue(window->GetId(), {Kind::Destroyed});
            case PropertyNotify:
                if (event.xproperty.atom != x_.GetAtom("WM_STATE") || !window->CheckMinimised()) return;
                return Queue(window->GetId(), {window->IsMinimised() ? Kind::Minimised : Kind::Restored});
        }
    }

    void TranslateButton(CSdlWindow& window, const XButtonEvent& event) {
        const Point position = {event.x_root, event.y_root};
        const bool isPress = event.type == ButtonPress;
        if (event.button == Button1 || event.button == Button3) {
            if (isPress) clickedWindow_ = window.GetId();
            Queue(window.GetId(), {.kind = isPress ? Kind::PointerDown : Kind::PointerUp,
                                   .position = position,
                                   .button = event.button == Button1 ? kLeftButton : kRightButton});
        } else if (isPress && (event.button == Button4 || event.button == Button5)) {
            const int delta = event.button == Button4 ? kWheelNotch : -kWheelNotch;
            Queue(window.GetId(), {.kind = Kind::Wheel, .position = position, .wheelDelta = delta});
        }
    }

    // Moves without a button come through an extension of X whose events SDL keeps to itself. It adds moves of its own
    // at the window's edge, so its events only say that it is time to look.
    void QueueHover() {
        const CSdlWindow* const window = FindSdlWindow(std::exchange(hoveredSdlId_, 0));
        if (!window || HasCapture()) return;
        const PointerState pointer = ReadPointer();
        if (pointer.buttons != 0 || !window->GetRect().Contains(pointer.position)) return;
        if (pointer.position != lastMovePosition_) QueueMove(*window, pointer.position);
    }

    void QueueMove(const CSdlWindow& window, Point position) {
        lastMovePosition_ = position;
        Queue(window.GetId(), {Kind::PointerMove, position});
    }

    void TranslateFinger(const SDL_TouchFingerEvent& event) {
        CSdlWindow* const window = FindSdlWindow(event.windowID);
        if (event.type == SDL_FINGERDOWN) {
            pointerIds_[event.fingerId] = ++lastPointerId_;
            if (window) clickedWindow_ = window->GetId();
        }
        const auto known = pointerIds_.find(event.fingerId);
        if (known == pointerIds_.end()) return;
        // Its window may have closed meanwhile, while another one holds the capture.
        const Rect rect = window ? x_.ReadRect(window->GetXWindow()).value_or(window->GetRect()) : Rect{};
        const Point inside = {static_cast<int>(std::lround(event.x * static_cast<float>(rect.width - 1))),
                              static_cast<int>(std::lround(event.y * static_cast<float>(rect.height - 1)))};
        const Kind kind = event.type == SDL_FINGERDOWN ? Kind::PointerDown
                          : event.type == SDL_FINGERUP ? Kind::PointerUp
                                                       : Kind::PointerMove;
        Queue(window ? window->GetId() : 0, {kind, rect.Origin() + inside, known->second, PointerType::Touch});
        if (kind == Kind::PointerUp) pointerIds_.erase(known);
    }

    // On an appliance there may be no window manager to do it.
    void FocusByClick(CSdlWindow& window) {
        if (!x_.HasWindowManager()) window.Activate();
    }

    static CSdlWindow* AsSdl(CDesktopWindow* window) { return static_cast<CSdlWindow*>(window); }

    template <class Test>
    CSdlWindow* FindWindowIf(Test test) const {
        const auto found = std::ranges::find_if(GetWindows(), [&](CDesktopWindow* each) { return test(*AsSdl(each)); });
        return found == GetWindows().end() ? nullptr : AsSdl(*found);
    }

    CSdlWindow* FindSdlWindow(uint32_t sdlId) const {
        return FindWindowIf([&](const CSdlWindow& window) { return window.IsSdlWindow(sdlId); });
    }

    WindowId IdOf(uint32_t sdlId) const {
        const CSdlWindow* const window = FindSdlWindow(sdlId);
        return window ? window->GetId() : 0;
    }

    const std::unique_ptr<CSdlVideo> video_;
    const CXDisplay x_;
    std::unique_ptr<CRawMouse> rawMouse_;
    std::bitset<256> heldKeys_;  // by X's key codes
    bool isHeldKey_ = false;     // the latest key event of X repeats a press
    uint32_t hoveredSdlId_ = 0;
    WindowId clickedWindow_ = 0;
    std::optional<Point> lastMovePosition_;
    std::map<SDL_FingerID, int> pointerIds_;
    int lastPointerId_ = kMousePointerId;
};

}  // namespace

std::unique_ptr<CDesktop> OpenDesktop(std::string& error) {
    auto video = std::make_unique<CSdlVideo>();
    if (video->GetDisplay()) return std::make_unique<CSdlDesktop>(std::move(video));
    const char* const name = SDL_getenv("DISPLAY");
    error = name && *name ? "Cannot open the display \"" + std::string(name) + "\"."
                          : "No display: this program needs a graphical desktop (DISPLAY is not set).";
    return nullptr;
}

}  // namespace platform
