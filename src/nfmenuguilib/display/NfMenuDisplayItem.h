#pragma once

#include <optional>

#include "nfmenuguilib/display/NfMenuGraphics.h"

namespace nfgui {

class CNfMenuDisplay;

// One line of a CNfMenuDisplay.
class CNfMenuDisplayItem final : public CNfMenuLine {
public:
    explicit CNfMenuDisplayItem(CNfMenuDisplay& display) : display_(display) {}

    void Setup(const Rect& rect);  // an empty line paints nothing
    const Rect& GetRect() const { return rect_; }
    const std::string& GetCutText() const { return cutText_; }  // its shortest length, when even that did not fit

    void SetContent(const CNfMenuLineContent& content) override;
    void ResetBarCache() override { barKey_.reset(); }

private:
    struct BarKey {
        float reference;
        bool focused;
        bool inactive;
        int styleIndex;

        bool operator==(const BarKey&) const = default;
    };

    void PaintInMono(CBitmapDC& target, const CNfMenuLineContent& content, CTextDrawParams& text);
    void PaintInColour(CBitmapDC& target, const CNfMenuLineContent& content, CTextDrawParams& text);
    Rect PaintBar(CBitmapDC& target, const CNfMenuLineContent& content, const CNfMenuGraphics& style, Point origin);

    CNfMenuDisplay& display_;
    Rect rect_;
    std::string cutText_;
    std::optional<BarKey> barKey_;  // what the two pictures were drawn for
    CNfMenuBitmap emptyBar_;
    CNfMenuBitmap fullBar_;
};

}  // namespace nfgui
