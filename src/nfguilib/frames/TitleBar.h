#pragma once

#include <array>
#include <memory>
#include <optional>
#include <string>

#include "nfdraw/StretchIcon.h"
#include "nfguilib/physical/Monitors.h"
#include "nfguilib/windows/VirtualWindowManager.h"

namespace nfgui {

class CPushButton;

struct CTitleBarParams {
    CVirtualWindowManager* manager = nullptr;
    Element frameStyle = Element::Default;
    const CBitmapDC* logo = nullptr;        // straight alpha
    const CBitmapDC* iconSource = nullptr;  // the same; must outlive the bar
    bool showTitle = true;
    bool showStatusText = true;
    bool shown = true;
};

// The bar along the top of a window: logo, icon, title, status text and the caption buttons. Dragging it moves the
// window; its buttons send window commands, which the physical window carries out.
class CTitleBar : public CTitleBarWindow {
public:
    struct DockLook {
        std::string toolTip;
        SkinPicture picture;
    };
    static DockLook DockCaption(const DockChoice& choice);

    CTitleBar();
    ~CTitleBar() override;

    void Create(const CTitleBarParams& params);  // and offers itself to the manager
    void Destroy() override;
    void Show(bool shown);
    void Paint();  // if it is shown; presents nothing

    // Seen at the next Paint.
    void SetTitle(const CStringAbbr& title) { title_.text = title; }
    void SetStatusText(const std::string& text) { status_.text = text; }
    void SetTitleColour(std::optional<TextColour> colour) { titleColour_ = colour; }  // none: the skin's
    void SetIconSource(const CBitmapDC* picture);
    void SetBackgrounds(const CBitmapDC& active, const CBitmapDC& inactive) override;

    enum Button { kClose, kMaximise, kMinimise, kDock, kButtonCount };  // from the right
    CPushButton* GetButton(Button button) const { return buttons_[button].get(); }

protected:
    bool OnMessage(const WindowMessage& message) override;

private:
    // What differs between the active and the inactive window.
    struct Pictures {
        CBitmapDC background;
        CBitmapDC logo;
        nfdraw::CStretchIcon icon;
    };

    void PrepareLogos(const CBitmapDC& logo);
    void CreateButtons();
    bool IsOffered(Button button);
    void Layout();
    void PlaceIcon();
    void SeparateTexts();
    void DrawTexts(CBitmapDC& target, const TitleLook& look);
    void PaintButtons();
    void UpdateDockState();

    CTitleBarParams params_;
    CTitleBarMetrics metrics_;
    Pictures active_;
    Pictures inactive_;
    CTextDrawParams title_;
    CTextDrawParams status_;
    std::optional<TextColour> titleColour_;
    std::array<std::unique_ptr<CPushButton>, kButtonCount> buttons_;
    std::array<Rect, kButtonCount> buttonRects_;
    DockChoice dockChoice_;
    bool isActive_ = false;
    bool isIconPrepared_ = false;
};

}  // namespace nfgui
