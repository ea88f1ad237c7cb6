#pragma once

#include "nfguilib/skins/SkinRecords.h"
#include "nfguilib/skins/common/FrameSet.h"

// The measures and colours of the default skin. Its pictures in data/skins/brenn.py are drawn to these numbers.
namespace nfgui::brenn {

std::span<const FrameRow> Frames();
CSkinColours Colours();
CTitleBarMetrics TitleBarMetrics(int windowWidth, int sizeClass);

}  // namespace nfgui::brenn
