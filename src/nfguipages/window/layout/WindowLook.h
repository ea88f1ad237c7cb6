#pragma once

#include "nfguilib/frames/MainWindowParams.h"
#include "nfguilib/messages/WindowCodes.h"

namespace nfgui {

class CWindowContext;
struct CVoDivWindowParams;

inline constexpr int kHintTypeFace = 5;

Cursor MakeWindowCursor(const CVoDivWindowParams& params);
Cursor MakeHelpCursor(const CVoDivWindowParams& params);

// The frame of a main window, and the pictures that it borrows for as long as it lives.
class CWindowLook {
public:
    CMainWindowParams MakeParams(const CWindowContext& context, const CSkinBase& skin, bool hasStatusLogo);

private:
    CBitmapDC icon_, titleLogo_;
};

void LimitWindowSize(const CWindowContext& context, Rect& wanted, SizingBorder border);  // and shows it during a drag
void PlaceFrontPanel(const CWindowContext& context);

}  // namespace nfgui
