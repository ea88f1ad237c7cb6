#pragma once

#include <memory>
#include <string_view>

#include "nfguilib/frames/MainWindowParams.h"
#include "nfguilib/frames/PageLayout.h"
#include "nfguilib/physical/PhysicalWindow.h"
#include "nfguilib/windows/VirtualWindowManager.h"

namespace nfgui {

class CTitleBar;
class CWindowMenu;

// Takes the options "DPI", "cleartype" and "hover_delay". A program calls it once, when it has its session and before
// it makes a skin or a creation record.
void ApplyGuiOptions(std::string_view commandLine);

// The base of every top-level window: a physical window with its manager, skin, title bar and window menu, and a page
// layout for its controls.
//
//     class CAboutWindow : public CMainWindowGL {
//         void Layout(const Rect& area, bool first) override {
//             if (first) AddItem(ItemKind::PushButton, 0, "close")->SetText("Close");
//             FindItem("close")->SetRect(area.Shrunk(Insets::All(20)));
//             PlaceAll(first);
//         }
//         bool OnControlNotify(CControlNotify& notify) override { return OnInboundMessage(notify); }
//         bool OnItemNotify(const CPageLayoutItemNotify& from) override { ... }
//     };
//
// A class that overrides OnWindowMessage passes every code on to this one, and one that overrides Destroy calls it from
// its own destructor.
class CMainWindowGL : public CPageLayout {
public:
    CMainWindowGL();
    ~CMainWindowGL() override;

    WindowId Create(CMainWindowParams params);  // 0 when the desktop refuses
    virtual void Destroy();                     // also on GM_CLOSE; the items stay, and it can be created again
    bool IsCreated() const { return window_.IsCreated(); }
    void Redraw();  // paints, lays out and presents all

    bool HasOwnTitleBar() const;
    void ShowTitleBar(bool show);  // and with it the taskbar button; the owner redraws
    void SetTitle(const CStringAbbr& title);
    void SetStatusText(const std::string& text);  // at the right of the title bar

    bool OnWindowMessage(const WindowMessage& message) override;

    CPhysicalWindow& GetPhysicalWindow() { return window_; }
    CVirtualWindowManager& GetManager() { return manager_; }
    CTitleBar& GetTitleBar() { return *titleBar_; }
    const CSkinBase* GetSkin() const { return skin_; }  // from PreCreate until Destroy
    const CMainWindowParams& GetParams() const { return params_; }

protected:
    virtual void PreCreate(CMainWindowParams& /*params*/) {}  // the last word on the record; the skin is there

    virtual void Paint();
    virtual void PaintBackground();  // the ground, into the manager's back buffer; controls are drawn over it
    virtual void PaintFrame();       // the ground and the title bar, into the physical window's

    virtual void OnSize(Size size, bool first);  // after painting; `first` once after Create
    // The area below the title bar. With `first` the window adds and creates its items.
    virtual void Layout(const Rect& /*area*/, bool /*first*/) {}

    Rect GetLayoutArea() const;
    Rect GetClientRect() const;  // the layout area less the window's frame
    Insets GetFrameMargins() const;

private:
    CPhysicalWindowParams MakePhysicalParams();
    CVirtualWindowManagerParams MakeManagerParams(Size size);
    void CreateTitleBar();
    void HandleSize();
    void PresentTitleBar();
    void DrawSizeGrip();

    CMainWindowParams params_;
    std::shared_ptr<CSkinBase> ownSkin_;
    const CSkinBase* skin_ = nullptr;
    CPhysicalWindow window_;
    CVirtualWindowManager manager_;
    const std::unique_ptr<CTitleBar> titleBar_;
    std::unique_ptr<CWindowMenu> windowMenu_;
    bool isTitleBarShown_ = true;
    bool isDockedAtCreation_ = false;  // the saved state says so, and is not applied yet
    bool wasSized_ = false;            // laid out in its present size
};

}  // namespace nfgui
