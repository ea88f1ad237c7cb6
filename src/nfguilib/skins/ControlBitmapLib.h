#pragma once

#include <array>
#include <memory>
#include <vector>

#include "nfguilib/graphics/FrameScaler.h"

namespace nfgui {

// The measures of a frame, in pixels.
struct FrameNumbers {
    Insets nineSlice;       // the corners that are not stretched
    Insets contentMargins;  // from the element's rectangle to the room for its caption
    Insets secondInsets;    // by how much a control is grown so that its face, not its outline, fills a cell
    Insets indicator;       // the room in which a bar is filled and its pointer moves
    ThreePartCuts cuts;
    Insets placementInsets;  // of a popup: what may hang over the edge of the screen
    int separatorHeight = 0;
    std::array<int, 3> captionOffsets{};
    bool scaledCopies = false;  // the frame is a small form of another
};

// A frame: the pictures of one kind of element in its states, and the numbers to stretch them by. It belongs to a skin
// and does not change once that is built.
class CControlBitmapLib : public FrameNumbers {
public:
    static constexpr int kStateCount = 12;

    CControlBitmapLib() = default;
    explicit CControlBitmapLib(const FrameNumbers& numbers) : FrameNumbers(numbers) {}

    // The picture added last is the current one, which SetState puts into a slot.
    void AddBitmap(CBitmapDC bitmap);
    void AddScaled(const CBitmapDC& bitmap, float factor);
    void SetState(int slot) { states_.at(static_cast<size_t>(slot)) = GetCurrent(); }

    // Null where there is none.
    const CBitmapDC* GetState(int slot) const;
    const CBitmapDC* GetItem(int index) const;
    const CBitmapDC* GetCurrent() const { return items_.empty() ? nullptr : items_.back().get(); }

private:
    std::vector<std::unique_ptr<const CBitmapDC>> items_;
    std::array<const CBitmapDC*, kStateCount> states_{};
};

}  // namespace nfgui
