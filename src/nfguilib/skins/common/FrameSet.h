#pragma once

#include <initializer_list>
#include <map>
#include <optional>
#include <span>
#include <string_view>

#include "nfguilib/skins/ControlBitmapLib.h"
#include "nfguilib/skins/SkinIds.h"

namespace nfgui {

// A row of a skin's table of frames.
struct FrameRow {
    std::string_view name;
    FrameNumbers numbers;
};

// The frames of one skin by name. State n of the frame "thumb" in the set "brenn" is the picture "brenn-thumb-n".
class CFrameSet {
public:
    // The pictures of the first set that has any for a frame are taken.
    CFrameSet(std::initializer_list<std::span<const FrameRow>> tables, std::initializer_list<std::string_view> sets);

    // The frame without pictures and margins when there is none of that name.
    const CControlBitmapLib& operator[](std::string_view name) const;
    // The frame that is named after the element, if the skin has it.
    const CControlBitmapLib* FindFor(Element element) const;

private:
    std::map<std::string_view, CControlBitmapLib> frames_;
    CControlBitmapLib empty_;
};

// Frames whose numbers are the same in all skins.
std::span<const FrameRow> CommonFrames();

// 0 to 4: title bars and window frames grow in steps, with the frame style and with the display scale.
int WindowSizeClass(Element frameStyle);

// The name of the frame of a size class, "window0" to "window4"; nothing when the element is no window frame.
std::optional<std::string_view> WindowFrameName(Element element);

}  // namespace nfgui
