#pragma once

#include <functional>
#include <string>

#include "nfguilib/skins/SkinBase.h"

namespace nfgui {

// A window that exists only as a picture. What its shape cuts away takes the colour of a desktop.
class CPictureWindow : public CSkinWindow {
public:
    explicit CPictureWindow(Size size) : buffer_(size) {}

    // Frame, plate and a title bar as the toolkit arranges it.
    void DrawFrame(const CSkinBase& skin, const CSkinWindowParams& params, const std::string& title,
                   bool active = true);
    CBitmapDC GetPicture() const;

    CBitmapDC& GetBackBuffer() override { return buffer_; }
    void SetWindowShape(Pixel, int) override { whenCut_ = buffer_; }
    void SetTitleBackgrounds(const CBitmapDC& active, const CBitmapDC& inactive) override;

private:
    CBitmapDC buffer_, whenCut_, activeTitle_, inactiveTitle_;
};

// Hands out places from left to right and from top to bottom, and draws into them. Sizes are design pixels.
class CSheet {
public:
    CSheet(const CSkinBase& skin, CBitmapDC& target, const Rect& area);

    Rect Place(Size size);
    Rect PlacePixels(Size size);
    void NewRow();
    // The places that `draw` takes lie on a panel of that height.
    void OnPanel(int height, const std::function<void()>& draw);
    bool IsOnPanel() const { return onPanel_; }

    // With the caption that a control would give it.
    void DrawElement(const Rect& rect, CSkinDrawParams request, const std::string& caption = "");
    void DrawText(const Rect& rect, const std::string& text, TextColourPair colours,
                  const CTypeFace* typeFace = nullptr);
    void DrawPicture(const Rect& rect, SkinPicture picture, float scale = 1);

    const CSkinBase& skin;
    CBitmapDC& target;

private:
    Rect area_;
    Point next_;
    int rowHeight_ = 0;
    bool onPanel_ = false;
};

}  // namespace nfgui
