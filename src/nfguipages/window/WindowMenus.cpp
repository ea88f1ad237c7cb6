#include "nfguipages/window/WindowMenus.h"

#include <array>
#include <utility>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/physical/Monitors.h"
#include "nfguipages/window/WindowParts.h"

namespace nfgui {
namespace {

// At 96 dpi.
constexpr int kHeaderMenuWidth = 225;
constexpr int kLeastPriorityMenuWidth = 200;
constexpr int kRowHeight = 40;

constexpr float kMarkScale = 0.45f;  // of the row
constexpr int kCommandsPerSelector = 0x10000;

struct FontSize {
    const char* titles;
    int dpi;
    Size leastScreen;
};
constexpr std::array<FontSize, 4> kFontSizes = {{{"Small Fonts", 96, {}},
                                                 {"Medium Fonts", 120, {}},
                                                 {"Large Fonts", 144, {800, 600}},
                                                 {"Extra Large Fonts|XL Fonts", 192, {1024, 600}}}};

SkinPicture RadioMark(bool isChosen) {
    return isChosen ? SkinPicture::Disc : SkinPicture::None;
}

}  // namespace

// --- Entries ---------------------------------------------------------------------------------------------------------

void CWindowMenus::Clear() {
    popup_->Close();
    GetEntries().DeleteAllItems();
    isSeparatorDue_ = false;
}

CDropListItem& CWindowMenus::Add(const char* titles, int command, SkinPicture mark) {
    if (std::exchange(isSeparatorDue_, false)) GetEntries().AddSeparator();
    return GetEntries().AddItem({.text = MakeTitle(titles),
                                 .value = command,
                                 .hasIcon = mark != SkinPicture::None,
                                 .iconId = mark,
                                 .iconScale = kMarkScale});
}

void CWindowMenus::ShowHeaderMenu(CUiControlBase& button) {
    Clear();
    AddHeaderEntries();
    const Rect place = button.GetScreenRect();
    Open(button, {place.x - 1, place.Bottom()}, CDPI::Scaled(kHeaderMenuWidth));
}

void CWindowMenus::AddHeaderEntries() {
    const CWindowContext& context = parts_.context;
    if (context.isLocked && context.params.frontPanel) AddInformation();
    BeginGroup();
    if (parts_.displays.HasDisplays()) Add("Displays Only", kDisplaysOnly);
    if (context.isLocked) return;

    if (parts_.lock.CanLock()) Add("Lock Front Panel", kLockFrontPanel);
    if (!context.params.frontPanel && context.params.allowNewWindows) Add("New Window", kNewWindow);
    parts_.displays.GetArea().GetDisplayList().AddContextMenuItems(GetEntries(), kFirstDisplayCommand);
    if (context.IsNavigationOffered()) {
        const bool isTabbed = parts_.navigation.IsExpertMode();
        BeginGroup();
        Add("Tree Navigation|Tree Nav", kTreeNavigation, RadioMark(!isTabbed));
        Add("Tabbed Navigation|Tabbed Nav", kTabbedNavigation, RadioMark(isTabbed));
    }
    BeginGroup();
    context.params.frontPanel ? AddFontSizes() : AddPlacement();
}

void CWindowMenus::AddInformation() {
    const auto addLine = [this](const std::string& text) {
        CDropListItem& line = Add("", 0);
        line.text = text;
        line.grayed = true;
    };
    addLine("Version: " + parts_.context.GetProduct().version);
    addLine("Host name: " + parts_.context.GetProduct().hostName);
    const CNfParameter* const address = parts_.context.GetTree().FindParameterByName("status_ip_link");
    if (address) addLine("IP address: " + address->GetValueText());
}

void CWindowMenus::AddFontSizes() {
    const Rect screen = GetMonitorRects(parts_.context.GetPhysicalWindow().GetWindowRect()).value_or(Monitor{}).area;
    for (int i = 0; i < std::ssize(kFontSizes); ++i) {
        const FontSize& size = kFontSizes[i];
        if (screen.width < size.leastScreen.width || screen.height < size.leastScreen.height) continue;
        Add(size.titles, kSmallFonts + i, RadioMark(CDPI::Scaled(nfdraw::CDPI::kLeastDpi) == size.dpi));
    }
    BeginGroup();
    Add("Re-init Display", kReinitDisplay);
}

void CWindowMenus::AddPlacement() {
    const bool isLocked = parts_.context.GetPhysicalWindow().IsPositionLocked();
    AddRestore();
    Add("Lock Position", kLockPosition, isLocked ? SkinPicture::Confirm : SkinPicture::None);
    AddMaximise("Maximize", kCommandMaximise);
    AddMaximise("Fullscreen", kCommandFullScreen);
    BeginGroup();
    if (parts_.context.params.allowClose) AddClose();
}

void CWindowMenus::AddRestore() {
    const CPhysicalWindow& window = parts_.context.GetPhysicalWindow();
    if (window.IsMinimizedOrMaximized() && window.GetDockEdge() == ScreenEdge::None) Add("Restore", kCommandRestore);
}

void CWindowMenus::AddMaximise(const char* title, int command) {
    const CPhysicalWindow& window = parts_.context.GetPhysicalWindow();
    if (window.CanMaximize()) Add(title, command).grayed = window.GetDockEdge() != ScreenEdge::None;
}

void CWindowMenus::AddClose() {
    Add(parts_.context.params.callback ? "Close Window" : "Exit", kCommandClose);
}

void CWindowMenus::ShowPrioritySelectorMenu(CUiControlBase& button, int selector) {
    CPriorityRow& row = parts_.header.GetPriorityRow();
    if (!row.GetSelector(selector)) return;
    Clear();
    for (int i = 0; i < row.GetParameters().GetCount(); ++i) {
        const bool isShown = i == row.GetSelector(selector)->GetShownIndex();
        CDropListItem& entry = Add("", kFirstPriorityCommand + selector * kCommandsPerSelector + i, RadioMark(isShown));
        row.GetParameters().GetItem(i)->GetTitleWithoutValue(entry.text);
    }
    const Rect place = button.GetParams().parent->GetScreenRect();
    Open(button, {place.x, place.Bottom()}, std::max(place.width, CDPI::Scaled(kLeastPriorityMenuWidth)));
}

void CWindowMenus::Open(CUiControlBase& button, Point onScreen, int width) {
    if (GetEntries().GetCount() == 0) return;
    popup_->Open({.manager = &parts_.context.GetManager(),
                  .target = this,
                  .position = onScreen,
                  .width = width,
                  .rowHeight = CDPI::Scaled(kRowHeight),
                  .control = &button,
                  .cursor = parts_.context.pageSettings.cursor});
}

// --- Commands --------------------------------------------------------------------------------------------------------

bool CWindowMenus::OnControlNotify(CControlNotify& notify) {
    if (notify.kind == CN_SELECTED) Execute(static_cast<int>(notify.userData));
    return false;
}

bool CWindowMenus::ExecuteWindowCommand(int command) {
    CWindowContext& context = parts_.context;
    CPhysicalWindow& window = context.GetPhysicalWindow();
    switch (command) {
        case kLockPosition:
            window.SetPositionLocked(!window.IsPositionLocked());
            return true;
        case kCommandRestore:
        case kCommandFullScreen:
            context.window.ShowTitleBar(command == kCommandRestore && !context.params.noTitleBar);
            command == kCommandRestore ? window.Restore() : window.Maximize(MaximiseMode::WholeMonitor);
            context.Request(CWindowContext::Update::Everything);
            return true;
        case kCommandMaximise:
            window.PostSystemCommand(SystemCommand::Maximise);
            return true;
        case kCommandClose:
            window.PostClose();
            return true;
        default:
            return false;
    }
}

void CWindowMenus::Execute(int command) {
    CWindowContext& context = parts_.context;
    if (ExecuteWindowCommand(command)) return;
    if (command >= kFirstPriorityCommand) {
        const int offset = command - kFirstPriorityCommand;
        CVoDivPrioritySelector* const selector =
            parts_.header.GetPriorityRow().GetSelector(offset / kCommandsPerSelector);
        if (selector) selector->Select(offset % kCommandsPerSelector);
    } else if (command >= kFirstDisplayCommand) {
        parts_.displays.GetArea().GetDisplayList().OnContextMenuCommand(command - kFirstDisplayCommand);
    } else if (command >= kSmallFonts && command < kSmallFonts + std::ssize(kFontSizes)) {
        CVirtualPreset_item::SetInt(context.GetUiSection()->FindOrAddItem("DPI"),
                                    kFontSizes[command - kSmallFonts].dpi);
        context.TellOwner(VoDivWindowEvent::Type::DpiChanged);
    } else if (command == kShowPages || command == kDisplaysOnly) {
        context.SetViewMode(command == kShowPages ? ViewMode::Pages : ViewMode::DisplaysOnly);
    } else if (command == kTreeNavigation || command == kTabbedNavigation) {
        parts_.navigation.SetExpertMode(command == kTabbedNavigation);
    } else if (command == kLockFrontPanel) {
        parts_.lock.SetLocked(true);
    } else if (command == kNewWindow) {
        context.TellOwner(VoDivWindowEvent::Type::NewWindow);
    } else if (command == kReinitDisplay) {
        PostQuit(0);
    }
}

}  // namespace nfgui
