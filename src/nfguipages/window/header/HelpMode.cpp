#include "nfguipages/window/header/HelpMode.h"

#include <utility>

#include "newframeworklib/holdings/NfOnlineHelp.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguipages/window/WindowContext.h"
#include "nfguipages/window/header/TextWindow.h"
#include "nfguipages/window/layout/WindowLook.h"

namespace nfgui {
namespace {

constexpr uint32_t kHintMs = 5000;

}  // namespace

CHelpMode::CHelpMode(CWindowContext& context, CTextWindow& textWindow, GetGroundHelp getGroundHelp)
    : context_(context), textWindow_(textWindow), getGroundHelp_(std::move(getGroundHelp)) {}

void CHelpMode::OnButton(CPushButton& button) {
    button_ = &button;
    if (!IsOn()) return Leave();
    hasCursor_ = true;
    context_.GetPhysicalWindow().SetOverrideCursor(MakeHelpCursor(context_.params));
    const Rect place = button.GetScreenRect();
    ShowHint(button.IsHoldLatched()
                 ? "Help button locked in.\n\nClick on any item to open help,\nor click on the help button to cancel."
                 : "Click on any item to open the help window.\n\nYou can also hold the help button to lock it.",
             {place.Right(), place.Bottom() + CDPI::Scaled(4)}, ToolTipAnchor::TopRight);
}

void CHelpMode::Leave() {
    if (IsOn()) {
        button_->SetToggleState(false);
        button_->Redraw(true);
    }
    if (std::exchange(hasCursor_, false)) context_.GetPhysicalWindow().SetOverrideCursor({});
}

void CHelpMode::ShowHint(const std::string& text, Point onScreen, ToolTipAnchor anchor) const {
    CVirtualWindowManager& manager = context_.GetManager();
    manager.ShowToolTip(nullptr, {.text = text,
                                  .position = onScreen,
                                  .anchor = anchor,
                                  .typeFace = manager.GetSkin()->GetTypeFace(kHintTypeFace),
                                  .displayTimeMs = kHintMs,
                                  .closeOnMove = false});
}

bool CHelpMode::Filter(const WindowMessage& message) {
    if (!IsOn()) {
        Leave();  // the button may have gone with the header
        return false;
    }
    const Point point = message.GetPosition();
    if (message.code == GM_LBUTTONDOWN || message.code == GM_LBUTTONDBLCLK) {
        const bool isOnButton = Rect::At(button_->GetOffset(), button_->GetSize()).Contains(point);
        isPressSwallowed_ = !isOnButton && point.y >= context_.GetManager().GetTitleBarHeight();
        return isPressSwallowed_;
    }
    if (message.code != GM_LBUTTONUP || !std::exchange(isPressSwallowed_, false)) return false;

    context_.GetManager().HideToolTipFor(nullptr);
    if (!QueryHelpAt(point)) {
        ShowHint("No help available for this location.\n\nPlease click elsewhere, or click the help button to cancel.",
                 context_.GetPhysicalWindow().WindowToScreen(point), ToolTipAnchor::TopLeft);
    } else if (!button_->IsHoldLatched()) {
        Leave();
    }
    return true;
}

void CHelpMode::Ask(Point point, COnlineHelpContent& answer) {
    context_.GetManager().GetTopWindows().SendToAll({GM_HELPQUERY, PackPoint(point), &answer});
    if (!answer.answered) getGroundHelp_(point, answer);
}

bool CHelpMode::QueryHelpAt(Point point) {
    // The author of help texts gets every id that was looked up, in the form in which he writes them.
    CNfOnlineHelpMgr& texts = context_.GetTree().GetOnlineHelpMgr();
    texts.ClearRecord();
    texts.SetRecording(context_.options.helpDev);
    COnlineHelpContent answer;
    Ask(point, answer);
    texts.SetRecording(false);
    if (context_.options.helpDev) SetClipboardText(texts.GetRecord());

    if (answer.answered) textWindow_.Show(answer.title, answer.text);
    return answer.answered;
}

}  // namespace nfgui
