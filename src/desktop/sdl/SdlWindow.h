#pragma once

#include <memory>
#include <optional>

#include <SDL.h>

#include "desktop/Desktop.h"
#include "desktop/sdl/XDisplay.h"

namespace platform {

using SdlWindowPointer = std::unique_ptr<SDL_Window, decltype(&SDL_DestroyWindow)>;

// A window on the real screen. SDL makes it and carries its pixels and keys. Showing, position, stacking and shape are
// asked of X directly: SDL waits for the window manager in each such call, gives menus the keyboard, or has no call.
class CSdlWindow final : public CDesktopWindow {
public:
    static SdlWindowPointer MakeSdlWindow(const CXDisplay& x, const WindowSetup& setup);
    CSdlWindow(CDesktop& desktop, const CXDisplay& x, const WindowSetup& setup, SdlWindowPointer window,
               const CSdlWindow* owner);
    ~CSdlWindow() override;

    bool IsSdlWindow(uint32_t sdlId) const { return SDL_GetWindowID(window_.get()) == sdlId; }
    Window GetXWindow() const { return xWindow_; }

    // What the desktop has heard about the window. Those with a result say whether it is news to the program.
    void OnExposed() { MarkAllChanged(); }
    void OnCoverage(Coverage coverage) { coverage_ = coverage; }
    bool CheckMinimised();
    void OnConfigured() { mustCheckPlace_ = true; }
    std::optional<DesktopEvent::Kind> CheckPlace();  // Placed or Restored
    std::optional<uint32_t> GetMsToPlaceCheck() const;

    Coverage GetCoverage() const override { return IsShown() && !IsMinimised() ? coverage_ : Coverage::Fully; }
    void Activate() override;
    void Raise() override { XRaiseWindow(x_.Get(), xWindow_); }
    void Lower() override { XLowerWindow(x_.Get(), xWindow_); }
    void SetTopmost(bool on) override;
    void SetTaskbarButton(bool on) override;
    void ReserveStrip(ScreenEdge edge, const Rect& strip) override;
    void SetTitle(const std::string& title) override;
    void SetIcons(std::span<const Image> sizes) override;
    void SetCursor(const Cursor& cursor) override;
    void SetOpacity(int alpha) override { SDL_SetWindowOpacity(window_.get(), static_cast<float>(alpha) / 255); }
    void SetHoles(std::span<const Rect> holes) override { x_.CutHoles(xWindow_, holes); }

private:
    void ApplyRect() override;
    void ApplyShown(bool activate) override;
    void ApplyMinimised() override;
    void ApplyCapture(bool take) override;
    void ApplyPixels(const Image& picture, std::span<const Rect> changed) override;
    void WriteOpeningHints(bool activate) const;
    void CheckPlaceLater();
    bool IsIconic() const;
    void AskForState(const char* state, bool on) const;

    const CXDisplay& x_;
    const SdlWindowPointer window_;
    const Window xWindow_;
    const Window xOwner_;
    bool isTopmost_ = false;
    bool hasTaskbarButton_;
    bool showsAlphaByShape_ = false;
    Coverage coverage_ = Coverage::Clear;
    Cursor cursor_;
    Size surfaceSize_;
    bool wasIconic_ = false;
    bool mustCheckPlace_ = false;
    TickMs lastRequestTick_ = 0;
};

}  // namespace platform
