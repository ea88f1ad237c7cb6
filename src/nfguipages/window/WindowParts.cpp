#include "nfguipages/window/WindowParts.h"

#include "newframeworklib/tree/NfObjectServer.h"
#include "nfguipages/window/tree/StandardPlaceholders.h"

namespace nfgui {

WindowParts::WindowParts(CWindowContext& windowContext)
    : context(windowContext),
      host(*this),
      help(context.GetTree(), host, context.params),
      files(context),
      parameters(context),
      audio(context),
      services(*this),
      displays(context, audio, [this] { OnDisplayClicked(); }),
      tree(context, CompletePlaceholders()),
      lock(context),
      pages(context),
      navigation(context, tree, pages),
      memories(context, [this](int memory) { OnMemoryRecalled(memory); }),
      textWindow(context),
      helpMode(context, textWindow,
               [this](Point point, COnlineHelpContent& answer) { return GetGroundHelp(point, answer); }),
      header(context, placeholders, parameters.GetLocationText(),
             {.openMenu = [this](CUiControlBase& button) { menus.ShowHeaderMenu(button); },
              .openPriorityMenu = [this](CUiControlBase& button, int i) { menus.ShowPrioritySelectorMenu(button, i); },
              .onHelpButton = [this](CPushButton& button) { helpMode.OnButton(button); }}),
      offAirBar(context.GetManager(), context.GetTree(),
                [this] { context.Request(CWindowContext::Update::Everything); }),
      menus(*this),
      connection(*this) {
    context.help = &help;
    context.displayHelp = &help;
    help.SetLocalTree(context.localTree);
    audio.Tick(displays.GetArea().GetVisListNumber());
    displays.GetArea().RecallMemory(memories.GetCurrent());
}

WindowParts::~WindowParts() {
    audio.Stop();
    displays.Suspend();
    pages.OpenPage(nullptr);  // while all that a page may call is there
}

CPlaceholders& WindowParts::CompletePlaceholders() {
    AddStandardPlaceholders(placeholders, context, parameters);
    audio.AddRules(placeholders);
    return placeholders;
}

bool WindowParts::GetGroundHelp(Point point, COnlineHelpContent& answer) {
    if (offAirBar.Contains(point)) return help.GetOffAirHelp(answer);
    return context.regions.page.Contains(point) && navigation.GetPageHelp(-1, answer);
}

void WindowParts::OnDisplayClicked() {
    if (pages.IsOpen(PageKind::Display)) return pages.GetOpenPage()->OnDisplaysChanged();
    navigation.SelectDisplayPage();
}

void WindowParts::OnMemoryRecalled(int memory) {
    displays.Suspend();
    displays.GetArea().RecallMemory(memory);
    if (pages.GetOpenPage()) pages.GetOpenPage()->OnDisplaysChanged();
    context.Request(CWindowContext::Update::Everything);
}

}  // namespace nfgui
