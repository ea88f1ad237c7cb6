#include "nfguilib/controls/menus/PopupMenu.h"

#include "nfguilib/skins/SkinBase.h"

namespace nfgui {

void CPopupMenu::Open(const CPopupMenuParams& params) {
    if (!params.manager || !params.manager->GetSkin()) return;
    target_ = params.target;
    const bool hasRowHeight = params.rowHeight != 0;
    const Element usualFrame = hasRowHeight ? Element::Popup : Element::LargePopup;
    const CControlBitmapLib& frame =
        params.manager->GetSkin()->GetFrame(params.frameElement == Element::Default ? usualFrame : params.frameElement,
                                            hasRowHeight ? Size{params.width, params.rowHeight} : Size{});
    const Watched self(this);
    const Watched control(params.control);
    menu_.Open({.manager = params.manager,
                .owner = this,
                .entries = &entries_,
                .reportValue = params.reportValue,
                .rect = Rect::At(params.position, {params.width, 0}),
                .placementFlags = params.placementFlags,
                .parentHandle = params.parentHandle,
                .frame = &frame,
                .rows = params.rows,
                .rowHeight = params.rowHeight,
                .textSize = params.rowHeight,
                .scrollBarWidth = params.scrollBarWidth ? params.scrollBarWidth : CDropListMenuParams::kAutomaticWidth,
                .currentAtTop = params.currentAtTop,
                .cursor = params.cursor,
                .activate = params.activate,
                .closeOnOutsideClick = params.closeOnOutsideClick});
    if (self) menu_.CaptureHandoff(control, params.device);
}

void CPopupMenu::Hide() {
    menu_.GetPhysicalWindow().Show(false);
    CPhysicalWindow::ResetMenuClickEat();
}

bool CPopupMenu::OnControlNotify(CControlNotify& notify) {
    notify.kindCode = ControlKind::PopupMenu;
    notify.sender = this;
    return target_ && target_->SendNotify(notify);
}

}  // namespace nfgui
