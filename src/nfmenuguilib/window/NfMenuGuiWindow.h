#pragma once

#include <memory>
#include <string>

#include "nfguilib/frames/MainWindowGL.h"
#include "nfguipages/base/VoDivWindowParams.h"
#include "nfmenuguilib/window/SysTrayIcon.h"

namespace nfgui {

class CBackdrop;
class CMenuWindowParts;
class CZoomTest;

// The window of the front-panel menu: the menu on the left, the engine's displays on the right. It is worked with the
// appliance's knob, or with keys that stand in for it, and takes no clicks. Its owner treats it like a CVoDivWindow.
//
// Its place and size come from the options "PosX", "PosY", "SizeX" and "SizeY". It also takes "punctuation_adjust",
// "spin_message", "no_mouse", "cfreg" and "zoomtest".
//
// This class is the frame, the timers and the keys. What is in it stands in MenuWindowParts.h.
class CNfMenuGuiWindow : public CMainWindowGL, public CVoDivWindowBase {
public:
    explicit CNfMenuGuiWindow(std::string commandLine = "");
    ~CNfMenuGuiWindow() override;

    WindowId Create(const CVoDivWindowParams& params);  // once; 0 when the desktop refuses
    void Destroy() override;

    CMenuWindowParts* GetParts() const { return parts_.get(); }  // null unless it is created
    void Reposition();                                           // back to its place, in front of all others
    void TellOwner(VoDivWindowEvent::Type type);

    // CVoDivWindowBase
    WindowId GetHwnd() override { return GetPhysicalWindow().GetHwnd(); }
    void PostClose() override;  // also while it is locked
    void SetBatteryState(int, bool, bool) override {}

    bool OnWindowMessage(const WindowMessage& message) override;

protected:
    void PaintBackground() override;
    void Layout(const Rect& area, bool first) override;

private:
    CMainWindowParams MakeFrame();
    void ChoosePictures(CMainWindowParams& frame);
    void OnTimer(int id);
    bool OnKey(int key);
    void OnCloseRequest();
    void ReportEnd(VoDivWindowEvent::Type type);

    const std::string options_;
    CVoDivWindowParams params_;
    std::shared_ptr<CSkinBase> ownSkin_;
    CBitmapDC icon_, titlePicture_;
    std::unique_ptr<CBackdrop> backdrop_;
    std::unique_ptr<CMenuWindowParts> parts_;
    CSysTrayIcon trayIcon_;
    std::unique_ptr<CZoomTest> zoomTest_;
    bool mustClose_ = false;
    bool isClosing_ = false;
};

}  // namespace nfgui
