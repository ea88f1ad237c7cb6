#pragma once

#include "nfguipages/services/help/VoDivOnlineHelp.h"
#include "nfguipages/window/ConnectionWatch.h"
#include "nfguipages/window/PageHost.h"
#include "nfguipages/window/TickSubscribers.h"
#include "nfguipages/window/WindowAudio.h"
#include "nfguipages/window/WindowContext.h"
#include "nfguipages/window/WindowMenus.h"
#include "nfguipages/window/WindowServices.h"
#include "nfguipages/window/files/GuiFiles.h"
#include "nfguipages/window/header/HelpMode.h"
#include "nfguipages/window/header/OffAirBar.h"
#include "nfguipages/window/header/TextWindow.h"
#include "nfguipages/window/header/WindowHeader.h"
#include "nfguipages/window/navigation/PageOpener.h"
#include "nfguipages/window/navigation/PanelLock.h"
#include "nfguipages/window/navigation/ViewMemories.h"
#include "nfguipages/window/navigation/WindowDisplays.h"
#include "nfguipages/window/navigation/WindowNavigation.h"
#include "nfguipages/window/tree/Placeholders.h"
#include "nfguipages/window/tree/WindowParameters.h"
#include "nfguipages/window/tree/WindowTree.h"

namespace nfgui {

// Everything in a main window, in the order in which it is made. It exists while the window does.
struct WindowParts {
    explicit WindowParts(CWindowContext& windowContext);
    ~WindowParts();

    CWindowContext& context;
    CPageHost host;
    CVoDivOnlineHelp help;
    CTickSubscribers ticks;
    CGuiFiles files;
    CWindowParameters parameters;
    CWindowAudio audio;  // outlives what the placeholders keep for its pages
    CPlaceholders placeholders;

    // A service stands here: its constructor adds its rules to the placeholders before the pages are made.
    CWindowServices services;

    CWindowDisplays displays;
    CWindowTree tree;
    CPanelLock lock;
    CPageOpener pages;
    CWindowNavigation navigation;
    CViewMemories memories;
    CTextWindow textWindow;
    CHelpMode helpMode;
    CWindowHeader header;
    COffAirBar offAirBar;
    CWindowMenus menus;
    CConnectionWatch connection;

private:
    CPlaceholders& CompletePlaceholders();
    bool GetGroundHelp(Point point, COnlineHelpContent& answer);
    void OnDisplayClicked();
    void OnMemoryRecalled(int memory);
};

}  // namespace nfgui
