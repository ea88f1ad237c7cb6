#include "nfguipages/window/header/OffAirBar.h"

#include <utility>

#include "newframeworklib/params/NfParameterKinds.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfguilib/layout/SplitRect.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/text/DrawText.h"
#include "nfguilib/windows/VirtualWindowManager.h"

namespace nfgui {
namespace {

constexpr int kHeight = 30, kTypeFace = 24;
constexpr int kMonoHeight = 11, kMonoTypeFace = 43;  // a line of the menu
constexpr Pixel kColour = 0xC01818;

}  // namespace

COffAirBar::COffAirBar(CVirtualWindowManager& window, CNfObjectServer& engine, std::function<void()> onChange)
    : window_(window),
      noAnswer_(engine.GetLocalParameterList()->FindByName("no_answer")),
      error_(engine.FindParameterByName("status_system_error")),
      onChange_(std::move(onChange)),
      text_(GetText()),
      watch_([this](CNfParameter&, int) { OnNotice(); }) {
    watch_.Watch(noAnswer_);
    watch_.Watch(error_);
}

CStringAbbr COffAirBar::GetText() const {
    CStringAbbr text;
    if (noAnswer_ && !noAnswer_->GetValueText().empty()) {
        noAnswer_->GetTitleWithValue(text);  // what the engine said last may no longer be true
    } else if (error_ && error_->GetValue() == NfSystemError::OffAir) {
        error_->GetTitleWithValue(text);
    }
    return text;
}

void COffAirBar::OnNotice() {
    const CStringAbbr text = GetText();
    if (std::exchange(text_, text) != text) onChange_();
}

int COffAirBar::GetHeight() const {
    if (text_.IsEmpty()) return 0;
    return window_.GetSkin()->IsMono() ? kMonoHeight : CDPI::Scaled(kHeight);
}

void COffAirBar::TakeRoom(Rect& area) {
    if (text_.IsEmpty()) return;
    const auto [bar, rest] = SplitRectDown(area, GetHeight(), 0);
    area = rest;
    place_ = bar;
    const CSkinBase& skin = *window_.GetSkin();
    const bool isMono = skin.IsMono();
    window_.GetBackBuffer().FillRect(bar, nfdraw::kAlphaMask | (isMono ? nfdraw::kColourMask : kColour));
    CTextDrawParams caption;
    caption.text = text_;
    caption.box = bar;
    caption.typeFace = skin.GetTypeFace(isMono ? kMonoTypeFace : kTypeFace);
    caption.skin = &skin;
    caption.textColour = isMono ? 0 : 0xFFFFFF;
    caption.shadow = false;
    CDrawText::DrawText(window_.GetBackBuffer(), caption);
}

}  // namespace nfgui
