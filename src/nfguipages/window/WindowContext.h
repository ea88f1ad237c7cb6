#pragma once

#include <functional>
#include <string>
#include <vector>

#include "nfguilib/frames/MainWindowGL.h"
#include "nfguipages/base/VoDivPageSettings.h"
#include "nfguipages/base/VoDivWindowParams.h"
#include "nfguipages/window/layout/RegionLayout.h"

class CNfObjectServer;
class CVirtualPreset_SectionContainer;
struct CNfProductInfo;

namespace nfgui {

class CVoDivDisplayHelp;
class CVoDivPage_FwkAudioState;
class CVoDivPageHost;
class CVoDivWindowHelp;

// What a main window takes from the command line.
struct WindowOptions {
    explicit WindowOptions(const std::string& text);

    std::string commandLine;
    int alwaysOnTop;  // for how many seconds the window is raised
    bool factoryMode;
    bool wheelAdjust;  // the wheel changes the item under the pointer instead of the page
    int wheelDivisor;  // lines for one step; a notch has several
    bool showLogo;
    bool noStatusLogo;
    bool helpDev;  // for the authors of help texts
    std::string helpDevFile;
    bool allLevels;  // every parameter is shown at every adjustment level
    bool displaysOnly;
    int fileRecorders;
};

enum class ViewMode { Pages, DisplaysOnly, OneDisplay };

// What the members of a main window share: how it was made and what state it is in. They never draw each other. One
// that changes the state asks for an update, which the window carries out from the loop, when no notification of a
// control is on the stack.
class CWindowContext {
public:
    enum class Update {
        None,
        Selectors,   // their titles have changed
        Navigation,  // and the page that they name is opened
        Everything,  // a new layout
    };

    CWindowContext(CMainWindowGL& mainWindow, CVoDivWindowBase& base, const WindowOptions& windowOptions,
                   const CVoDivWindowParams& windowParams);

    void Request(Update update);
    Update TakeRequest();
    void SetViewMode(ViewMode mode, int display = -1);
    void TellOwner(VoDivWindowEvent::Type type, int value = 0) const;

    CNfObjectServer& GetTree() const;
    const CNfProductInfo& GetProduct() const;
    CVirtualPreset_SectionContainer* GetSection(const std::string& name) const;
    CVirtualPreset_SectionContainer* GetUiSection() const { return GetSection("User Interface"); }
    CVirtualWindowManager& GetManager() const { return window.GetManager(); }
    CPhysicalWindow& GetPhysicalWindow() const { return window.GetPhysicalWindow(); }
    Element GetButtonElement() const;            // of those on the plate
    void RestoreGround(const Rect& area) const;  // wipes the controls' pixels off; presents nothing
    bool IsSeen() const { return !isScreenOff && !GetPhysicalWindow().IsMinimized(); }

    bool MayAccess(const CNfParameter& parameter) const;
    bool BelongsHere(const CNfParameter& parameter) const;  // by its flags for front panels and remote hosts

    // What the product and this window allow.
    bool IsHelpOffered() const;
    bool IsNavigationOffered() const;  // the choice between tabs and tree
    int GetMaxDisplays() const;
    bool HasLocalAudioOut() const;
    bool HasMicInput() const;
    bool HasMpxMonitor() const;
    int GetFileRecorderCount() const;

    CMainWindowGL& window;
    const WindowOptions& options;
    CVoDivWindowParams params;
    CVoDivPageSettings pageSettings, textPageSettings;
    std::function<void()> onRequest;

    CVoDivPageHost* pageHost = nullptr;
    CNfObjectServer* localTree = nullptr;  // of the audio on this computer, whose cores follow the engine's
    CVoDivWindowHelp* help = nullptr;      // without these, questions find no answer
    CVoDivDisplayHelp* displayHelp = nullptr;
    std::vector<CVoDivPage_FwkAudioState*> frameworkAudioStates;  // to be told which audio list is listened to

    WindowRegions regions;
    CompactHeader compactHeader;
    ViewMode viewMode = ViewMode::Pages;
    int onlyDisplay = -1;
    bool isLocked = false;
    bool isScreenOff = false;  // of a front panel

private:
    bool OffersLocalAudio() const;

    CVoDivWindowBase& base_;
    Update request_ = Update::None;
};

}  // namespace nfgui
