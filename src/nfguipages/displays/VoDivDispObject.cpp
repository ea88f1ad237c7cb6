#include "nfguipages/displays/VoDivDispObject.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/audio/NfAudioSet.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/vis/NfVis.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/windows/VirtualWindowManager.h"
#include "nfguipages/displays/VoDivDisplayCallback.h"
#include "nfguipages/displays/VoDivDisplayHelp.h"
#include "nfguipages/displays/memories/VoDivDisplayMgr.h"
#include "nfguipages/displays/memories/VoDivDisplaySettings.h"
#include "nfguivis/controls/DisplayControl.h"

namespace nfgui {
namespace {

constexpr int kLossyStream = 3;
// Over ten minutes at 48 kHz. The engine names both the rate and the longest delay, so their product needs a limit.
constexpr int64_t kMostDelayFrames = 1 << 25;

// The typefaces of titles, by the least size of the display before the display scale. Unsmoothed letters of ten pixels
// and less are hard to read, so only the mono skin gets those.
constexpr struct {
    Size least;
    int kind, monoKind;
} kTitleFaces[] = {{{400, 241}, 46, 46}, {{300, 121}, 45, 45}, {{180, 91}, 12, 44}, {{0, 0}, 11, 43}};
constexpr Size kLeastSizeForTitle = {160, 50};

bool Holds(const Rect& rect, Size designSize) {
    return rect.width >= CDPI::Scaled(designSize.width) && rect.height >= CDPI::Scaled(designSize.height);
}

}  // namespace

CVoDivDispObject::CVoDivDispObject() = default;
CVoDivDispObject::~CVoDivDispObject() = default;

void CVoDivDispObject::Attach(const CVoDivDispObjectPlacement& placement) {
    if (isActive_ && placement.rect == placement_.rect && !placement.force) {
        ConnectAudio();
        if (!placement.repaint) RedrawNow();
        return;
    }
    if (placement_.settings) placement_.settings->ForgetDisplayObject(this);
    placement_ = placement;
    isSelectionPending_ = false;
    placement_.settings->SetDisplayObject(this);
    for (CNfParameter* parameter : placement_.settings->GetParameters())
        OnParameter(nullptr, *parameter, NfKind::Loaded);
    OnAttach();
    ConnectAudio();
    isActive_ = true;
}

void CVoDivDispObject::Detach() {
    if (!isActive_.exchange(false)) return;
    Disconnect();
    placement_.settings->ForgetDisplayObject(this);
    OnDetach();
}

// A source that stays is left connected: its stream would stop and start again.
void CVoDivDispObject::ConnectAudio() {
    CVoDivDisplaySettings& settings = *placement_.settings;
    if (settings.GetSourceMode() == settings.kNoAudio) return;
    CNfAudioSet* const set = settings.GetSelectedSet();
    if (set) set->RequestFormat(kNfAudioGroupAnalysis);
    const bool takesWholeSet = settings.GetSourceMode() < 0;
    CNfAudioChannel* const channel =
        set && !takesWholeSet ? set->GetChannel(settings.GetChannelGroup(), settings.GetSelectedChannel(0)) : nullptr;
    if (takesWholeSet ? set == GetAudioSet() : channel == GetChannel()) return;

    Disconnect();
    group = settings.GetChannelGroup();
    takesWholeSet ? ConnectToAudioSet(set) : ConnectToChannel(channel);
    if (!GetAudioSet()) OnAudioFormatChanged();
}

void CVoDivDispObject::OnAttached() {
    delay_.Clear();
    FollowMonitoring();
    OnAudioFormatChanged();
}

void CVoDivDispObject::FollowMonitoring() {
    if (!GetAudioSet()) return;
    CVoDivDisplay_Callback& window = *placement_.displayCallback;
    const bool isListening = window.IsMonitorPlaybackActive();
    const CNfParameter* const buffering = placement_.client->GetAudioBufferParameter();
    takesTimedPath_ = isListening && buffering && buffering->GetValue() != 0;

    const int delayMs = GetMeterDelayMs() + (isListening ? window.GetMonitorLatency() : 0);
    delay_.Configure(GetChannel() ? 1 : GetAudioSet()->GetChannelCount(group),
                     static_cast<int>(std::min(int64_t{delayMs} * GetSourceRate() / 1000, kMostDelayFrames)));
    if (std::exchange(delayMs_, delayMs) != delayMs) OnReset();
}

int CVoDivDispObject::GetMeterDelayMs() const {
    return placement_.settings->GetManager().GetMeterDelay().GetValue() * CVoDivDisplayMgr::kMeterDelayStepMs;
}

int CVoDivDispObject::GetHistoryDelayMs() const {
    CVoDivDisplay_Callback& window = *placement_.displayCallback;
    if (placement_.vis->local) return window.GetMonitorLatency2();
    if (!window.IsMonitorPlaybackActive()) return GetMeterDelayMs();
    return placement_.client->GetAudioBufferMs() + window.GetMonitorLatency() + GetMeterDelayMs();
}

void CVoDivDispObject::OnAudio(const int32_t* const* buffers, int channels, int frames) {
    PassBlock(false, {buffers, static_cast<size_t>(channels)}, frames);
}

void CVoDivDispObject::OnAudioChannel(const int32_t* buffer, int frames) {
    PassBlock(false, {&buffer, 1}, frames);
}

void CVoDivDispObject::OnAudio2(const int32_t* const* buffers, int channels, int frames) {
    PassBlock(true, {buffers, static_cast<size_t>(channels)}, frames);
}

void CVoDivDispObject::OnAudioChannel2(const int32_t* buffer, int frames) {
    PassBlock(true, {&buffer, 1}, frames);
}

void CVoDivDispObject::PassBlock(bool isTimed, std::span<const int32_t* const> buffers, int frames) {
    if (!isActive_ || isTimed != takesTimedPath_) return;
    delay_.Process(buffers, frames, [&](std::span<const int32_t* const> delayed) {
        GetChannel() ? OnAudioBlockMono({delayed[0], static_cast<size_t>(frames)}) : OnAudioBlock(delayed, frames);
    });
}

void CVoDivDispObject::Tick(bool present) {
    if (!isActive_) return;
    if (isFormatStale_.exchange(false)) OnAudioFormatChanged();
    FollowMonitoring();
    if (control_ && std::exchange(isSelectionPending_, false)) {
        control_->SetFrameFlag(placement_.selected);
        present = true;
    }
    skipsTick_ = !skipsTick_ && !NeedsEveryTick();
    if (present || !skipsTick_) Redraw(present);
}

void CVoDivDispObject::SetSelected(bool selected, bool immediately) {
    if (std::exchange(placement_.selected, selected) == selected || !control_) return;
    isSelectionPending_ = !immediately;
    if (!immediately) return;
    control_->SetFrameFlag(selected);
    Present();
}

void CVoDivDispObject::CreateControl() {
    CDisplayControlParams params;
    params.manager = placement_.window;
    params.rect = placement_.rect;
    params.notifyTarget = this;
    params.highlighted = placement_.selected;
    params.presentAfterCreate = !placement_.repaint;
    control_ = std::make_unique<CDisplayControl>();
    control_->Create(params);
}

void CVoDivDispObject::Present() {
    if (control_) control_->Redraw(true);
}

bool CVoDivDispObject::OnControlNotify(CControlNotify& notify) {
    if (notify.kindCode != kDisplayControlKind) return false;
    if (notify.kind == CN_PAINTIMAGE) Paint(*control_->GetPhysicalBitmap(), placement_.rect);
    if (notify.kind == CN_HELP) return notify.handled = AskForHelp(notify.data.As<COnlineHelpContent>());
    if (notify.kind == CN_PRESSED || notify.kind == CN_DBLCLICK) {
        NotifyOwner(
            {.action = notify.kind == CN_PRESSED ? CVoDivDispObjectNotify::kSelect : CVoDivDispObjectNotify::kOpen});
    }
    return false;
}

bool CVoDivDispObject::OnWindowMessage(const WindowMessage& message) {
    return message.code == GM_HELPQUERY && AskForHelp(message.data.As<COnlineHelpContent>());
}

bool CVoDivDispObject::AskForHelp(COnlineHelpContent* help) const {
    return help && !help->answered && placement_.help && placement_.help->GetDisplayHelp(*this, *help);
}

void CVoDivDispObject::NotifyOwner(CVoDivDispObjectNotify notify) {
    notify.display = this;
    if (placement_.owner) placement_.owner->OnDispObjectNotify(notify);
}

const CSkinBase& CVoDivDispObject::GetSkin() const {
    return *placement_.window->GetSkin();
}

int CVoDivDispObject::PickFontId() const {
    const auto* face = kTitleFaces;
    while (face->least != Size{} && !Holds(placement_.rect, face->least)) ++face;
    return placement_.mono ? face->monoKind : face->kind;
}

bool CVoDivDispObject::IsLarge() const {
    return Holds(placement_.rect, kLeastSizeForTitle);
}

std::string CVoDivDispObject::SourceCaption() const {
    const CNfAudioSet* const set = GetAudioSet();
    if (!set) return {};
    std::string caption = set->GetTitle().first.GetLongestText();
    if (const CNfAudioChannel* channel = GetChannel()) caption += " - " + channel->GetTitle().GetLongestText();
    return caption + (!set->IsAvailable() ? " Unavailable" : set->streamFormat == kLossyStream ? " (Lossy)" : "");
}

CNfParameter* CVoDivDispObject::FindSetting(const char* key) const {
    return placement_.settings->GetParameters().FindByName(key);
}

}  // namespace nfgui
