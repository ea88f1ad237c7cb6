#include "nfguipages/window/VoDivWindow.h"

#include <utility>

#include "newframeworklib/holdings/NfOnlineHelp.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfcommonlib/text/KeyValue.h"
#include "nfguilib/controls/list/ListControl.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguipages/window/PickSkin.h"
#include "nfguipages/window/WindowPainter.h"
#include "nfguipages/window/WindowParts.h"
#include "platform/files/File.h"

namespace nfgui {
namespace {

using Event = VoDivWindowEvent::Type;
using Update = CWindowContext::Update;

enum TimerId { kDisplayTimer = 673, kTenthTimer = 15, kHalfSecondTimer = 14, kSecondTimer = 18, kStressTimer = 99 };

constexpr std::pair<TimerId, int> kPeriodsMs[] = {{kTenthTimer, 100}, {kHalfSecondTimer, 500}, {kSecondTimer, 1000}};

constexpr uint64_t kLargestHelpDraftBytes = 16 << 20;

}  // namespace

// --- Life ------------------------------------------------------------------------------------------------------------

CVoDivWindow::CVoDivWindow(const std::string& commandLine) : options_(commandLine) {}

CVoDivWindow::~CVoDivWindow() {
    CVoDivWindow::Destroy();
}

WindowId CVoDivWindow::Create(const CVoDivWindowParams& params) {
    if (context_) return GetHwnd();
    context_ = std::make_unique<CWindowContext>(*this, *this, options_, params);
    ApplyUserInterfaceDefaults();
    const CVirtualPreset_item* const dpi = context_->GetUiSection()->FindItem("DPI");
    if (dpi && params.IsAnyFrontPanel()) CDPI::SetDpi(CVirtualPreset_item::GetInt(dpi));

    context_->pageSettings.Init(params, MakeWindowCursor(params));
    context_->textPageSettings = context_->pageSettings.ForTextPages();
    ownSkin_ = PickSkin(context_->GetTree(), params.skin);
    const bool hasStatusLogo = CWindowHeader::FindStatusLogoLink(*context_) != nullptr;
    if (CMainWindowGL::Create(look_.MakeParams(*context_, *ownSkin_, hasStatusLogo)) != 0) Start();
    return GetHwnd();
}

void CVoDivWindow::ApplyUserInterfaceDefaults() {
    for (const CStdStringKeyValue& setting : context_->GetTree().GetUserInterfaceSettings()) {
        context_->GetUiSection()->FindOrAddItemWith(setting.key.c_str(), setting.value.c_str());
    }
}

void CVoDivWindow::Start() {
    const CVoDivWindowParams& params = context_->params;
    CPhysicalWindow& window = GetPhysicalWindow();
    window.SetMessageCallbackOverride(this);
    context_->onRequest = [this] { GetPhysicalWindow().PostTask([this] { CarryOutRequest(); }); };
    for (const auto& [id, periodMs] : kPeriodsMs) window.SetTimer(id, periodMs);
    if (params.stress) window.SetTimer(kStressTimer, params.stressPeriodMs);
    raisesLeft_ = options_.alwaysOnTop;

    if (params.frontPanel) PlaceFrontPanel(*context_);
    if (options_.displaysOnly && parts_->displays.HasDisplays()) context_->SetViewMode(ViewMode::DisplaysOnly);
    if (params.writeMenuTree) parts_->files.OpenMenuTree();
    LoadHelpDraft();
    context_->TellOwner(Event::Shown);
}

void CVoDivWindow::LoadHelpDraft() {
    if (options_.helpDevFile.empty()) return;
    const std::optional<std::string> draft = platform::ReadWholeFile(options_.helpDevFile, kLargestHelpDraftBytes);
    if (!draft) return;
    CNfObjectServer& tree = context_->GetTree();
    tree.GetOnlineHelpMgr().LoadText(*draft);
    tree.GetOnlineHelpMgr().ApplyAssignments(tree);
}

void CVoDivWindow::Destroy() {
    isClosing_ = true;
    if (context_) context_->onRequest = nullptr;
    parts_.reset();
    CMainWindowGL::Destroy();
    // The control whose notification has led here may still draw.
    if (ownSkin_ && IsBeingServed()) DeleteLater(std::exchange(ownSkin_, nullptr));
}

void CVoDivWindow::DoCloseCallback(Event type) {
    if (std::exchange(isClosing_, true)) return;
    GetPhysicalWindow().SaveWindowState();
    context_->params.callback ? context_->TellOwner(type) : PostQuit(0);
}

// --- For the owner ---------------------------------------------------------------------------------------------------

void CVoDivWindow::SaveGuiSettings() {
    if (!parts_) return;
    GetPhysicalWindow().SaveWindowState();
    parts_->textWindow.SavePlacement();
    parts_->audio.SaveSettings();
}

void CVoDivWindow::ToggleExpertMode() {
    if (parts_) parts_->navigation.SetExpertMode(!parts_->navigation.IsExpertMode());
}

void CVoDivWindow::DisableReconnectQuestion() {
    if (context_) context_->params.askBeforeReconnect = false;
}

void CVoDivWindow::KeepRecordings() {
    if (parts_) parts_->audio.KeepRecordings();
}

std::string CVoDivWindow::GetPlace() {
    return parts_ ? parts_->parameters.GetPlace() : "";
}

void CVoDivWindow::SetBatteryState(int percent, bool charging, bool onMains) {
    if (parts_ && parts_->header.GetBattery()) parts_->header.GetBattery()->SetState(percent, charging, onMains);
}

// --- Painting --------------------------------------------------------------------------------------------------------

void CVoDivWindow::PaintBackground() {
    CMainWindowGL::PaintBackground();
    if (parts_) LayoutWindowRegions(*parts_, GetClientRect());
}

void CVoDivWindow::Layout(const Rect& /*area*/, bool first) {
    if (first) {
        parts_ = std::make_unique<WindowParts>(*context_);  // the first size follows
    } else if (parts_) {
        context_->TakeRequest();
        PlaceWindowParts(*parts_);
        PaceDisplays();
    }
}

void CVoDivWindow::CarryOutRequest() {
    // Under a modal box the page stays, since the handler that waits for the answer is probably its own.
    if (!parts_ || GetPhysicalWindow().IsMouseBlocked()) return;
    switch (context_->TakeRequest()) {
        case Update::None:
            return;
        case Update::Selectors:
            return UpdateSelectors(*parts_);
        case Update::Navigation:
            return UpdateNavigation(*parts_);
        case Update::Everything:
            return Redraw();
    }
}

// --- Window codes ----------------------------------------------------------------------------------------------------

bool CVoDivWindow::OnWindowMessageFirst(const WindowMessage& message) {
    return parts_ && (parts_->services.Filter(message) || parts_->helpMode.Filter(message));
}

bool CVoDivWindow::OnWindowMessage(const WindowMessage& message) {
    const bool isFromDesktop = message.level == kFromPhysicalWindow;
    if (message.code == GM_SIZING) {
        LimitWindowSize(*context_, *message.data.As<Rect>(), static_cast<SizingBorder>(message.value));
    } else if (message.code == GM_EXITSIZEMOVE) {
        GetManager().HideToolTipFor(nullptr);
    } else if (isFromDesktop && parts_) {
        if (message.code == GM_TIMER) OnTimer(static_cast<int>(message.value));
        if (message.code == GM_MOUSEWHEEL) OnWheel(message);
        if (message.code == GM_LBUTTONDOWN) GetManager().SetFocusWindow(nullptr);  // beside all controls
        if (message.code == GM_LBUTTONDBLCLK) GetManager().PresentAll();
        if (message.code == GM_ENDSESSION) context_->TellOwner(Event::SaveSettings);
        if (message.code == GM_CLOSE) DoCloseCallback(Event::CloseRequested);
        if (message.code == GM_DESTROY) {
            DoCloseCallback(Event::Destroyed);
            parts_.reset();
        }
    }
    return CMainWindowGL::OnWindowMessage(message);
}

void CVoDivWindow::OnTimer(int id) {
    if (id == kDisplayTimer) return parts_->displays.GetArea().Tick();
    if (id == kStressTimer) return context_->TellOwner(Event::Reconnect);
    if (id == kTenthTimer) LookAfterParts();
    if (id == kSecondTimer && raisesLeft_ > 0) {
        --raisesLeft_;
        GetPhysicalWindow().BringToTop();
    }
    for (const auto& [timer, periodMs] : kPeriodsMs) {
        if (timer == id) parts_->ticks.NotifyTickSubscribers(periodMs);
    }
}

void CVoDivWindow::LookAfterParts() {
    parts_->audio.Tick(parts_->displays.GetArea().GetVisListNumber());
    CVoDivPage* const page = parts_->pages.GetOpenPage();
    if (page) page->OnLocalAudioChanged();
    const bool needsLayout = page && page->TakeRelayoutRequest();
    if (parts_->memories.TakeSplitMoved() || needsLayout) context_->Request(Update::Everything);
    if (CBatterySymbol* const battery = parts_->header.GetBattery()) battery->Update();

    // What nobody sees has no displays, which also ends their streams.
    const bool isSeen = context_->IsSeen();
    if (std::exchange(wasSeen_, isSeen) != isSeen) context_->Request(Update::Everything);
    CarryOutRequest();  // also one that had to wait
    PaceDisplays();
}

void CVoDivWindow::PaceDisplays() {
    const bool hasDisplays = parts_->displays.HasDisplays();
    if (std::exchange(isDisplayTimerOn_, hasDisplays) == hasDisplays) return;
    if (!hasDisplays) return GetPhysicalWindow().KillTimer(kDisplayTimer);
    GetPhysicalWindow().SetTimer(kDisplayTimer, CVoDivDisplayArea::kTickMs);
}

void CVoDivWindow::OnWheel(const WindowMessage& message) {
    const WheelRecord* const wheel = message.data.As<WheelRecord>();
    if (!wheel || context_->isLocked || GetPhysicalWindow().IsMouseBlocked()) return;
    CVirtualWindow* const control = GetManager().FindWindowAt(wheel->position);
    const bool isList = dynamic_cast<CListControl*>(control);  // scrolls, and changes no value
    if (!options_.wheelAdjust && !isList) {
        if (!parts_->pages.IsOpen(PageKind::Adjust)) parts_->navigation.StepPage(wheel->notches);
    } else if (control && !control->IsDisabled()) {
        WheelRecord relative = {wheel->position - control->GetOffset(), wheel->notches};
        control->Send({GM_MOUSEWHEEL, message.value, &relative});
    }
}

}  // namespace nfgui
