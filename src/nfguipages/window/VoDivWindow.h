#pragma once

#include <memory>
#include <string>

#include "nfguilib/frames/MainWindowGL.h"
#include "nfguipages/base/VoDivWindowParams.h"
#include "nfguipages/window/WindowContext.h"
#include "nfguipages/window/layout/WindowLook.h"

namespace nfgui {

struct WindowParts;

// The main window of the remote GUI: header, displays, navigation and one page of a tree.
//
//     auto window = std::make_unique<CVoDivWindow>(commandLine);
//     if (!window->Create(params)) ...
//     ...
//     window->SaveGuiSettings();
//     window.reset();  // before the tree and the settings file go
//
// It tells its owner through the record's callback, always on the GUI thread. The owner deletes it from the loop (a
// timer or a posted task), never inside such a call. A window that was closed ignores all operations.
//
// This class is the frame, the timers and the window codes. What is in it stands in WindowParts.h.
class CVoDivWindow : public CMainWindowGL, public CVoDivWindowBase, private CPhysicalWindowMessageCallbackOverride {
public:
    explicit CVoDivWindow(const std::string& commandLine = "");  // for the WindowOptions
    ~CVoDivWindow() override;

    WindowId Create(const CVoDivWindowParams& params);  // once; 0 when the desktop refuses
    void Destroy() override;

    WindowParts* GetParts() const { return parts_.get(); }  // null unless it is created

    // CVoDivWindowBase
    WindowId GetHwnd() override { return GetPhysicalWindow().GetHwnd(); }
    void PostClose() override { GetPhysicalWindow().PostClose(); }
    void SetBatteryState(int percent, bool charging, bool onMains) override;
    void SaveGuiSettings() override;
    void ToggleExpertMode() override;
    void DisableReconnectQuestion() override;
    void KeepRecordings() override;
    std::string GetPlace() override;

    bool OnWindowMessage(const WindowMessage& message) override;

protected:
    void PaintBackground() override;
    void Layout(const Rect& area, bool first) override;

private:
    void ApplyUserInterfaceDefaults();
    void Start();
    void LoadHelpDraft();
    bool OnWindowMessageFirst(const WindowMessage& message) override;
    void OnTimer(int id);
    void LookAfterParts();
    void PaceDisplays();  // their timer runs only while there are any
    void OnWheel(const WindowMessage& message);
    void CarryOutRequest();
    void DoCloseCallback(VoDivWindowEvent::Type type);

    const WindowOptions options_;
    std::unique_ptr<CWindowContext> context_;
    std::shared_ptr<CSkinBase> ownSkin_;
    CWindowLook look_;
    std::unique_ptr<WindowParts> parts_;
    int raisesLeft_ = 0;
    bool isDisplayTimerOn_ = false;
    bool wasSeen_ = true;
    bool isClosing_ = false;
};

}  // namespace nfgui
