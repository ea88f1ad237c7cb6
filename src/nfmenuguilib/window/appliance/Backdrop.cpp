#include "nfmenuguilib/window/appliance/Backdrop.h"

namespace nfgui {

CBackdrop::CBackdrop(const Rect& rect, CPhysicalWindow& menuWindow) : menuWindow_(menuWindow) {
    CBitmapDC black(rect.GetSize());
    black.FillRect(black.GetRect(), 0);
    window_.SetMessageCallback(this);
    window_.Create({.title = "Backdrop",
                    .rect = rect,
                    .noActivate = true,
                    .taskbarButton = false,
                    .initialPicture = &black,
                    .movable = false,
                    .closeBox = false,
                    .maximisable = false,
                    .minimisable = false,
                    .trackMouse = false});
}

bool CBackdrop::OnWindowMessage(const WindowMessage& message) {
    if (message.code == GM_LBUTTONUP && menuWindow_.IsCreated()) menuWindow_.BringToForeground();
    return false;
}

}  // namespace nfgui
