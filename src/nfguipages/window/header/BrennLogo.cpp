#include "nfguipages/window/header/BrennLogo.h"

#include "nfguilib/graphics/Pictures.h"

namespace nfgui {
namespace {

constexpr int kTimerId = 44;
constexpr int kTimerPeriodMs = 15;
constexpr uint32_t kFrameTimeMs = 100;

}  // namespace

CVoDivBrennLogoSequence::CVoDivBrennLogoSequence(std::initializer_list<const char*> pictureNames) {
    for (const char* const name : pictureNames) frames_.push_back({LoadPicture(name), {}});
}

void CVoDivBrennLogoSequence::Advance(platform::TickMs now) {
    if (!lastChange_) lastChange_ = now;
    if (now - *lastChange_ < kFrameTimeMs) return;
    index_ = (index_ + 1) % static_cast<int>(frames_.size());
    lastChange_ = now;
}

const CBitmapDC& CVoDivBrennLogoSequence::GetScaledFrame(Size size) {
    Frame& frame = frames_[index_];
    if (frame.scaled.GetBox().GetSize() != size) frame.scaled.Build(Rect::Of(size), frame.source);
    return frame.scaled.GetBitmap();
}

void CVoDivBrennLogo::Create(CVirtualWindow* parent, CVirtualWindowManager& manager, const Rect& rect, int state) {
    sequences_ = {CVoDivBrennLogoSequence{"logo-idle"}, CVoDivBrennLogoSequence{"logo-active-0", "logo-active-1"},
                  CVoDivBrennLogoSequence{"logo-alarm-0", "logo-alarm-1"}};
    state_ = std::clamp(state, 0, static_cast<int>(sequences_.size()) - 1);
    CVirtualWindow::Create({.rect = rect, .parent = parent, .manager = &manager});
    SetTimer(kTimerId, kTimerPeriodMs);
}

void CVoDivBrennLogo::SetState(int state) {
    if (state >= 0 && state < std::ssize(sequences_)) state_ = state;
}

bool CVoDivBrennLogo::IsFrameDue() {
    CVoDivBrennLogoSequence& sequence = sequences_[state_];
    sequence.Advance(platform::TickCount());
    return drawn_ != std::pair(state_, sequence.GetIndex());
}

void CVoDivBrennLogo::Draw(bool present) {
    const CVirtualWindow* const parent = GetParams().parent;
    if (!IsVisible() || (parent && !parent->IsVisible()) || GetSize().IsEmpty()) return;

    CVoDivBrennLogoSequence& sequence = sequences_[state_];
    drawn_ = std::pair(state_, sequence.GetIndex());
    CBitmapDC picture = GetDrawBitmap()->Cropped(Rect::At(GetDrawOffset(), GetSize()));
    CGuiUtil::Blit(picture, {}, sequence.GetScaledFrame(GetSize()));
    CopyToPhysical(picture);
    if (present) Present();
}

bool CVoDivBrennLogo::OnMessage(const WindowMessage& message) {
    if (message.code == GM_REDRAW) Draw(message.value != 0);
    if (message.code == GM_TIMER && message.value == kTimerId && IsFrameDue()) Draw(true);
    return false;
}

}  // namespace nfgui
