// One toolkit window on the real desktop that prints what it is told, for prove.sh and for trying a new window manager.
// Its buttons are window commands. Keys: F1 a menu, F2 a modal window, F3 a window with alpha, F4 moves the cursor,
// F5 makes it half transparent, with a picture as its cursor; Ctrl+C and Ctrl+V use the clipboard. With an argument, a
// file in which it remembers its place, it can dock.
#include <cstdio>
#include <memory>
#include <string>
#include <vector>

#include "desktop/sdl/SdlDesktop.h"
#include "nfguilib/controls/UiControlBase.h"
#include "nfguilib/layout/SpaceEvenly.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/physical/PhysicalWindow.h"
#include "nfguilib/skins/Skins.h"
#include "nfguilib/windows/VirtualWindowManager.h"

namespace {

using namespace nfgui;

constexpr Rect kCaption = {0, 0, 4096, 30};
constexpr std::pair<const char*, WindowCommand> kButtons[] = {
    {"Minimize", kCommandMinimise}, {"Maximize", kCommandMaximise}, {"Dock", kCommandDock}, {"Close", kCommandClose}};

void Print(const char* window, const WindowMessage& message) {
    const bool isNoise = message.code == GM_TIMER || message.code == GM_MOUSEPOS || message.code == GM_ERASEBKGND;
    if (isNoise) return;
    if (message.IsMouseButton() || message.code == GM_MOUSEMOVE) {
        std::printf("%s %i at %i,%i\n", window, message.code, message.GetPosition().x, message.GetPosition().y);
    } else {
        std::printf("%s %i = %i\n", window, message.code, static_cast<int>(message.value));
    }
}

platform::Image RedSquare(int side) {
    return {{side, side}, std::vector<uint32_t>(static_cast<size_t>(side * side), 0xFFD83A30)};
}

class CCommandButton : public CUiControlBase {
public:
    explicit CCommandButton(const CUiControlParams& params) {
        Create({params, ControlKind::PushButton});
        caption_.text = params.text;
        caption_.typeFace = GetSkin().GetTypeFace(1);
        caption_.box = Rect::Of(GetSize());
        look_.caption = &caption_;
    }

private:
    bool OnMessage(const WindowMessage& message) override {
        if (message.code == GM_LBUTTONUP) Notify({CN_CLICKED});
        if (message.code == GM_MOUSEENTER) look_.stateFlags = DrawFlag::kHovered;
        if (message.code == GM_MOUSELEAVE) look_.stateFlags = 0;
        if (message.code != GM_MOUSEMOVE && Redraw()) Present();
        return false;
    }

    CTextDrawParams caption_;
};

// A blue window that closes on a release in it, or when it is a menu and the user turns elsewhere.
class CSideWindow : public CWindowMessageCallback {
public:
    void Open(const CPhysicalWindowParams& params) {
        window.SetMessageCallback(this);
        window.Create(params);
    }

    CPhysicalWindow window;

private:
    bool OnWindowMessage(const WindowMessage& message) override {
        Print("side", message);
        if (message.code == GM_CREATE) {
            window.GetBitmap()->Clear(window.GetParams().perPixelAlpha ? 0 : 0xFF3060A0);
            window.GetBitmap()->FillCircle({50, 50}, 40, 0xC0C08000);
        }
        const bool isDismissed = message.code == GM_ACTIVATE && message.value == 0 && window.GetParams().menuWindow;
        if (isDismissed || message.code == GM_LBUTTONUP) window.Destroy();
        return false;
    }
};

class CProbeWindow : public CWindowMessageCallback {
public:
    bool Open(const std::string& stateFile) {
        const Rect rect = {200, 150, 500, 300};
        manager_.Create({.size = rect.GetSize(),
                         .physicalWindow = &window_,
                         .owner = this,
                         .skin = skin_.get(),
                         .redrawOnSize = true});
        return window_.Create({.title = "Window probe",
                               .icons = {RedSquare(16), RedSquare(32)},
                               .rect = rect,
                               .borderSizing = true,
                               .dockable = !stateFile.empty(),
                               .saveState = !stateFile.empty(),
                               .stateFile = stateFile,
                               .stateSection = "Probe",
                               .stateKey = "WindowState"});
    }

private:
    bool OnWindowMessage(const WindowMessage& message) override {
        Print("main", message);
        if (message.code == GM_CREATE || message.code == GM_SIZE) PaintGround();
        if (message.code == GM_CREATE) AddButtons();
        if (message.code == GM_KEYDOWN) OnKey(static_cast<int>(message.value));
        if (message.code == GM_RBUTTONDOWN) OpenMenu();
        if (message.code == GM_CLOSE) PostQuit(0);
        return false;
    }

    void PaintGround() {
        skin_->DrawWindowBackground(manager_, {.titleBar = true});
        window_.GetBitmap()->CopyFrom(manager_.GetBackBuffer());
        window_.SetCaptionRect(kCaption);
    }

    void AddButtons() {
        CLayout_SpaceEvenly_Down column({20, 50, 120, 160}, std::size(kButtons), 0);
        for (const auto& [text, command] : kButtons) {
            CUiControlParams params = {.manager = &manager_, .rect = column.NextCell(), .userData = command};
            params.text = params.toolTipText = text;
            buttons_.emplace_back(std::make_unique<CCommandButton>(params))->Redraw();
        }
    }

    void OpenMenu() {
        side_.Open({.parentWindow = &window_,
                    .menuWindow = true,
                    .menuEatsClosingClick = true,
                    .rect = Rect::At(GetCursorPos() + Point{0, 10}, {100, 100})});
        side_.window.SetMouseCapture(GetMouseButtons() != 0);
    }

    void OnKey(int key) {
        const Rect beside = Rect::At(window_.WindowToScreen({250, 100}), {100, 100});
        const bool isControl = GetModifierKeys() == kControlBit;
        if (key == 'C' && isControl) SetClipboardText("K\xF6ln\r\nFM");
        if (key == 'V' && isControl) std::printf("clipboard %zu\n", GetClipboardText().value_or("").size());
        if (key == kKeyF1) OpenMenu();
        if (key == kKeyF1 + 2) side_.Open({.noActivatePopup = true, .rect = beside, .perPixelAlpha = true});
        if (key == kKeyF1 + 3) SetCursorPos(beside.Origin());
        if (key == kKeyF1 + 4) {
            window_.SetWindowAlpha(128);
            window_.SetCursor({.picture = std::make_shared<platform::Image>(RedSquare(13)), .hotSpot = {6, 6}});
        }
        if (key == kKeyF2) {
            const CMouseBlock block(window_);
            side_.Open({.title = "Box", .parentWindow = &window_, .rect = beside, .taskbarButton = false});
            RunModalLoop([this] { return !side_.window.IsCreated(); });
        }
    }

    const std::unique_ptr<CSkinBase> skin_ = SelectDefaultSkin();
    CPhysicalWindow window_;
    CVirtualWindowManager manager_;
    std::vector<std::unique_ptr<CCommandButton>> buttons_;
    CSideWindow side_;
};

}  // namespace

int main(int argc, char** argv) {
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    std::string error;
    const auto desktop = platform::OpenDesktop(error);
    if (!desktop) {
        std::fprintf(stderr, "%s\n", error.c_str());
        return 1;
    }
    CDPI::Initialise("", desktop->settings.dpi, desktop->settings.dpi);
    std::printf("dpi %i\n", desktop->settings.dpi);
    const CGuiSession session(*desktop);
    CProbeWindow probe;
    return probe.Open(argc > 1 ? argv[1] : "") ? RunMessageLoop() : 1;
}
