#include "nfguilib/controls/ControlFrame.h"

#include "nfguilib/skins/SkinBase.h"

namespace nfgui {

void CControlFrame::Create(const CUiControlParams& params) {
    params_ = params;
    CUiControlBase::Create({params, ControlKind::Frame});
    Redraw();
}

Rect CControlFrame::GetClientRect() const {
    Rect client = Rect::Of(GetSize());
    if (IsCreated()) GetSkin().ShrinkByFrame(client, look_.elementId, GetSize());
    return client;
}

// The controls inside are asked for help before the frame's owner is.
bool CControlFrame::PreFilterMessage(const WindowMessage& message) {
    const COnlineHelpContent* const help =
        message.code == GM_HELPQUERY ? message.data.As<COnlineHelpContent>() : nullptr;
    if (!help || !IsVisible()) return false;
    const Point inFrame = message.GetPosition() - GetRect().Origin();
    GetChildren().SendToAll({GM_HELPQUERY, PackPoint(inFrame), message.data, this, kFromParent});
    if (!help->answered) return CUiControlBase::PreFilterMessage(message);
    message.SetResult(1);
    return true;
}

bool CControlFrame::OnMessage(const WindowMessage& message) {
    if (message.code == GM_REDRAW && Redraw()) {
        GetChildren().SendToAll({GM_RESIZEBUFFER, 0, {}, this, kFromParent});
        if (!message.value) return false;
        // The children's own GM_REDRAW comes only after this call.
        GetChildren().SendToAll({GM_REDRAW, 0, {}, this, kFromParent});
        Present();
    }
    return false;
}

}  // namespace nfgui
