#include "nfmenuguilib/window/MenuWindowParts.h"

#include <algorithm>

#include "newframeworklib/settings/VirtualPreset.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfmenuguilib/window/NfMenuGuiWindow.h"
#include "nftcp/client/NfTcpClient.h"

namespace nfgui {
namespace {

constexpr const char* kSection = "Menu";
constexpr int kUsualDisplayCount = 6, kMostDisplays = 64;
constexpr int kMaintenanceGesture = 0;
constexpr MenuSettingRow kDirectWheel = {
    "direct_wheel", "DirectWheel", "Direct Wheel|Drct Wheel|Drct Whl|Drct", 0, 1, 1, nftoggle};

MenuSettingRow DescribeMenuWidth(CVirtualWindowManager& window, bool isMono) {
    return {.key = "menu_width",
            .settingsKey = "MenuSplit",
            .title = "Split Position: %.0f %%|Split Pos: %.0f %%|Split: %.0f%%|S: %.0f%%",
            .min = 40,
            .max = GetWidestMenuPercent(window.GetSize().width),
            .initial = isMono ? 60 : 55};
}

MenuSettingRow DescribeMenuHeight(CVirtualWindowManager& window, bool isMono) {
    const int most = GetMostMenuLines(window.GetSize().height - window.GetTitleBarHeight(), isMono);
    return {.key = "menu_height",
            .settingsKey = "MenuItems",
            .title = "Menu Items: %.0f|Items: %.0f|I: %.0f",
            .min = std::min(5, most - 3),
            .max = most,
            .initial = isMono ? 6 : 10};
}

CVoDivDisplayAreaSetup DescribeDisplays(CVirtualWindowManager& window, const CVoDivWindowParams& params,
                                        const std::string& options) {
    return {.client = params.client,
            .window = &window,
            .settings = params.settings,
            .displayCount = params.maxDisplays > 0 ? std::min(params.maxDisplays, kMostDisplays) : kUsualDisplayCount,
            .memoryCount = params.memoryCount,
            .commandLine = options};
}

}  // namespace

CMenuWindowParts::CMenuWindowParts(CNfMenuGuiWindow& window, const CVoDivWindowParams& params,
                                   const std::string& options)
    : window_(window),
      params_(params),
      isMono_(window.GetSkin()->IsMono()),
      settings_(*params.settings),
      menuWidth_(settings_.Add(kSection, DescribeMenuWidth(window.GetManager(), isMono_))),
      menuHeight_(settings_.Add(kSection, DescribeMenuHeight(window.GetManager(), isMono_))),
      directWheel_(settings_.Add(kSection, kDirectWheel)),
      lcd_(HasOption(options, "cfreg") ? std::make_unique<CNfMenuCrystalFontz>(settings_) : nullptr),
      displays_(DescribeDisplays(window.GetManager(), params, options)),
      menu_({.window = params,
             .displays = displays_,
             .menuOptions = settings_.GetList(),
             .callback = *this,
             .closeWindow = [&window] { window.PostClose(); },
             .repositionWindow = [&window] { window.Reposition(); }}),
      title_(window, *params.client, menu_.GetMenuTree(), window.GetParams().iconSource == nullptr),
      offAirBar_(window.GetManager(), *params.client, [this] { RequestLayout(); }),
      knobHint_(GetOptionInt(options, "spin_message", HasOption(options, "spin_message")), isMono_),
      settingsWatch_([this](CNfParameter& setting, int kind) {
          if (IsValueChange(kind)) OnSettingChanged(setting);
      }) {
    CNfMenu& tree = menu_.GetMenuTree();
    tree.SetDrawingEnabled(false);  // until the first layout
    menu_.Start();
    tree.SetDirectWheel(directWheel_.GetValue() != 0);
    for (CNfParameter* const setting : {&menuWidth_, &menuHeight_, &directWheel_}) settingsWatch_.Watch(setting);
    if (params.frontPanel) {
        frontPanel_ = std::make_unique<CFrontPanel>(window.GetPhysicalWindow(), *params.client, options, tree,
                                                    [this](bool on) { OnMonitorPower(on); });
    }
    LockUnlessOpen();

    treeWatch_.Watch(params.client);
    // The link may have ended while the window was being made.
    if (params.client->GetState() == NfTcpLinkState::Failed) treeWatch_.OnConnectionLost();
}

// --- Layout ----------------------------------------------------------------------------------------------------------

bool CMenuWindowParts::IsFullScreen() {
    return menu_.GetMenuTree().GetCurrentMenu()->GetDisplayMode() == MenuDisplayMode::FullScreen;
}

const MenuLayout& CMenuWindowParts::Measure() {
    layoutRequest_.DropPending();
    isLaidOutFullScreen_ = IsFullScreen();
    const int titleHeight = window_.GetManager().GetTitleBarHeight();
    const bool needsBar = titleHeight == 0 || isLaidOutFullScreen_;  // else the title tells
    if (needsBar) {
        Rect area = Rect::Of(window_.GetManager().GetSize()).Shrunk({.top = titleHeight});
        offAirBar_.TakeRoom(area);
    }
    layout_ = LayOutMenuWindow({.window = window_.GetManager().GetSize(),
                                .titleHeight = titleHeight,
                                .barHeight = needsBar ? offAirBar_.GetHeight() : 0,
                                .frame = window_.GetParams().frameStyle,
                                .isMono = isMono_,
                                .isFullScreen = isLaidOutFullScreen_,
                                .menuPercent = displays_.HasDisplays() ? menuWidth_.GetValue() : 100,
                                .lineCount = menuHeight_.GetValue(),
                                .hasLogo = !isMono_ && CMenuTitle::FindLogoLink(*params_.client),
                                .scale = params_.cursorStretch});
    return layout_;
}

void CMenuWindowParts::Place() {
    CNfMenu& tree = menu_.GetMenuTree();
    CNfMenuDisplay& display = menu_.GetDisplay();
    tree.SetDrawingEnabled(!isLaidOutFullScreen_);
    display.SuppressPresentation(isLaidOutFullScreen_);
    if (!isLaidOutFullScreen_) {
        display.Setup({.listRect = layout_.list,
                       .scrollBarRect = layout_.scrollBar,
                       .areaRect = layout_.menuArea,
                       .menu = &tree,
                       .window = &window_,
                       .lineCount = layout_.lineCount,
                       .scale = params_.cursorStretch});
        display.ResetScrollBar();
    }
    tree.Redraw(true);
    // Behind a dark screen they would take their audio and their meters from the engine for nobody.
    const bool isDark = frontPanel_ && (lcd_ ? frontPanel_->IsDark() : frontPanel_->IsScreenOff());
    displays_.Place(isDark ? Rect{} : layout_.displays, layout_.gap);
    title_.PlaceLogo(layout_.logo);
}

void CMenuWindowParts::RequestLayout() {
    layoutRequest_.PostTask([this] { window_.Redraw(); });
}

void CMenuWindowParts::OnSettingChanged(const CNfParameter& setting) {
    if (&setting == &directWheel_) return menu_.GetMenuTree().SetDirectWheel(setting.GetValue() != 0);
    RequestLayout();
}

// --- Time ------------------------------------------------------------------------------------------------------------

void CMenuWindowParts::TickFrame() {
    displays_.GetArea().Tick();
    menu_.GetMenuTree().ApplyRequests();
}

void CMenuWindowParts::TickHalfSecond() {
    knobHint_.Forget();
    if (frontPanel_) frontPanel_->Tick();
}

void CMenuWindowParts::OnMonitorPower(bool on) {
    if (lcd_) lcd_->SetScreenOn(on);
    if (!on) LockUnlessOpen();
    RequestLayout();  // with the displays or without
}

void CMenuWindowParts::LockUnlessOpen() {
    if (params_.IsAnyFrontPanel() && !params_.startUnlocked) menu_.Lock();
}

// --- What the tree reports -------------------------------------------------------------------------------------------

void CMenuWindowParts::OnMenuEvent(MenuEvent event, CNfMenu& tree, CNfMenuBase* item) {
    if (event == MenuEvent::Input && frontPanel_) frontPanel_->OnInput();
    if (event == MenuEvent::Focused && item && item->GetParent() != &menu_.GetEngineMenu().GetRoot()) {
        displays_.SelectVisList(item->location.displayIndex);
    }
    if (event != MenuEvent::BecameCurrent) return;
    title_.Update();
    if (IsFullScreen() == isLaidOutFullScreen_) return;
    tree.SetDrawingEnabled(false);  // until the lines have their place again
    menu_.GetDisplay().SuppressPresentation(true);
    RequestLayout();
}

void CMenuWindowParts::OnGesture(CNfMenu& /*tree*/, int index) {
    if (index == kMaintenanceGesture) menu_.OpenMaintenanceMenu();
}

bool CMenuWindowParts::OnTurnHook(CNfMenu& tree, CNfMenuBase* current, CNfMenuBase* /*focused*/, int steps,
                                  bool /*geared*/) {
    if (!knobHint_.IsOn() || !menu_.IsRootOrLock(current)) return false;
    knobHint_.OnIdleTurn(tree, steps);
    return true;
}

// --- What the engine reports -----------------------------------------------------------------------------------------

// A knob cannot answer a box. Where the operator would be asked, connecting anew asks him if that fails.
void CMenuWindowParts::OnConnectionLost() {
    using enum VoDivWindowEvent::Type;
    window_.TellOwner(params_.askBeforeReconnect ? Reconnect : ConnectionLost);
}

void CMenuWindowParts::OnInstanceTitleChanged(int instance, const CNfTitle& title) {
    menu_.GetEngineMenu().SetInstanceTitle(instance, title.first);
    menu_.GetMenuTree().Redraw();
    title_.Update();
}

void CMenuWindowParts::OnCoreTitleChanged(int instance, int core, const CNfTitle& title) {
    menu_.GetEngineMenu().SetCoreTitle(instance, core, title.first);
    menu_.GetMenuTree().Redraw();
    title_.Update();
}

}  // namespace nfgui
