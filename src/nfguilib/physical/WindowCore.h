#pragma once

#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

#include "nfguilib/physical/PhysicalWindow.h"
#include "nfguilib/physical/frame/Docking.h"
#include "nfguilib/physical/frame/Housekeeping.h"
#include "nfguilib/physical/frame/Placement.h"
#include "nfguilib/physical/frame/StateKeeper.h"
#include "nfguilib/physical/input/BorderDrag.h"
#include "nfguilib/physical/input/EasyMove.h"
#include "nfguilib/physical/input/MouseTracking.h"
#include "nfguilib/physical/input/PointerInput.h"
#include "nfguilib/physical/input/WindowCursor.h"

namespace nfgui {

// One life of a physical window, from before Create to Destroy, and the parts that it is made of. Whoever calls in
// holds a share of it. So when a handler destroys or deletes the window, the code below it on the stack just runs to
// its end: its codes then go nowhere, and its calls to the desktop reach a window that is not there.
class CWindowCore : public std::enable_shared_from_this<CWindowCore> {
public:
    using Pointer = std::shared_ptr<CWindowCore>;

    static constexpr int TIMER_HOUSEKEEPING = 5247;  // callbacks never see it
    static constexpr int TIMER_TRACKMOUSE = 5248;

    explicit CWindowCore(CPhysicalWindow& window) : window_(&window) {}

    bool Open(const CPhysicalWindowParams& newParams);
    void Close();
    void ForgetWindow() { window_ = nullptr; }
    bool IsOpen() const { return native_ != nullptr; }

    static std::vector<Pointer> GetAllOpen();
    std::vector<Pointer> GetOwned() const;
    Pointer GetOwner() const { return owner_.lock(); }
    Pointer GetParent() const { return params.parentWindow ? GetOwner() : nullptr; }
    bool IsChild() const { return params.child && GetOwner(); }
    bool IsPopup() const { return params.menuWindow || params.noActivatePopup; }
    CPhysicalWindow* GetWindow() const { return window_; }
    platform::CDesktopWindow& Native() const;

    bool Notify(WindowCode code, intptr_t value = 0, MessageData data = {}, int* result = nullptr);
    void Post(std::function<void(CWindowCore&)> task);  // dropped when the window closes first
    bool SetTimer(int id, int periodMs);
    void KillTimer(int id);
    void RunSystemCommand(SystemCommand command);
    void OpenWindowMenu();  // at the cursor, if the window has one
    void OnDeactivated();

    CBitmapDC* GetBitmap() const { return window_ && !params.noBackBuffer ? &window_->backBuffer_ : nullptr; }
    void SetBackBufferSize(Size size);
    void Present(const CBitmapDC& source, const Rect& from, Point to);
    void Paint();
    void Invalidate();
    void Show(bool show);

    CPhysicalWindowParams params;
    Watched<CWindowMessageCallback> callback;
    CPhysicalWindowMessageCallbackOverride* callbackOverride = nullptr;
    CPhysicalWindowProcOverride* procOverride = nullptr;

    CPlacement placement{*this};
    CDocking docking{*this};
    CStateKeeper stateKeeper{*this};
    CHousekeeping housekeeping{*this};
    CPointerInput input{*this};
    CEasyMove easyMove{*this};
    CBorderDrag borderDrag{*this};
    CMouseTracking tracking{*this};
    CWindowCursor cursor{*this};

private:
    Rect ChooseFirstRect() const;
    bool MakeNative();
    void FillBackBuffer();
    void ShowFirstTime();
    void OnEvent(const platform::DesktopEvent& event);
    bool HandleEvent(const platform::DesktopEvent& event);
    void OnKey(WindowCode code, const platform::DesktopEvent& event);
    void OnTimer(int id);

    CPhysicalWindow* window_;  // null when it has gone or has a newer core
    std::unique_ptr<platform::CDesktopWindow> native_;
    std::weak_ptr<CWindowCore> owner_;
    bool isClosing_ = false;
    std::atomic<bool> isPaintPosted_{false};

    std::mutex timerMutex_;
    std::map<int, platform::CEventLoop::TimerId> timers_;
};

}  // namespace nfgui
