#pragma once

#include "nfguilib/skins/SkinRecords.h"
#include "nfguilib/skins/common/FrameSet.h"

// The measures that the metal skin and the monochrome one share. The monochrome skin also takes the metal skin's frame
// pictures, in greys.
namespace nfgui::thin_layout {

// Each frame with the content margins of the skin that asks.
FrameNumbers LargeButton(Insets contentMargins);
FrameNumbers MediumButton(Insets contentMargins);
FrameNumbers SmallButton(Insets contentMargins);
FrameNumbers MediumPopup(Insets contentMargins);
FrameNumbers Key(Insets contentMargins);

// Window frames and the other frames that do not differ at all.
std::span<const FrameRow> Frames();

const CControlBitmapLib& GetFrame(const CFrameSet& frames, Element element, Size size);
void GetMessageBoxMetrics(CMessageBoxMetrics& metrics);
void AdjustTextRect(const CTypeFace& typeFace, Rect& textRect);

}  // namespace nfgui::thin_layout
