#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "newframeworklib/groups/NfParameterList.h"
#include "newframeworklib/texts/NfTitle.h"
#include "nfguilib/graphics/Drawing.h"
#include "nfguilib/physical/PhysicalWindowParams.h"

class CNfTcpClient;
class CVirtualPreset_file;

namespace nfgui {

class CWatchdogLink;

// A main window as its owner knows it.
class CVoDivWindowBase {
public:
    virtual ~CVoDivWindowBase() = default;

    virtual WindowId GetHwnd() = 0;
    virtual void PostClose() = 0;
    virtual void SetBatteryState(int percent, bool charging, bool onMains) = 0;

    virtual void SaveGuiSettings() {}  // its place and state, into its settings
    virtual void ToggleExpertMode() {}
    virtual void DisableReconnectQuestion() {}
    virtual void KeepRecordings() {}               // the next window that has its settings begins anew those that run
    virtual std::string GetPlace() { return {}; }  // where the engine says it stands
};

struct VoDivWindowEvent {
    enum class Type {
        Shown = 1,
        ConnectionLost = 2,  // and the operator was not asked, or wants no new one
        Reconnect = 3,
        CloseRequested = 4,
        PositionQuery = 5,
        Shutdown = 6,
        UserChosen = 7,  // value: the access level whose password was typed
        SaveSettings = 8,
        DpiChanged = 9,
        NewWindow = 10,
        Destroyed = 11,  // without a request to close
    };

    Type type;
    int value = 0;
};

// The owner of main windows. Called on the GUI thread; it must not delete the window before the call is over.
class CVoDivWindowCallback {
public:
    virtual ~CVoDivWindowCallback() = default;

    virtual void OnGuiWindowEvent(CVoDivWindowBase& window, const VoDivWindowEvent& event) = 0;
};

// What a main window is created from. All that it points at outlives the window.
struct CVoDivWindowParams {
    static constexpr uint32_t kAccessFactoryCalibration = 1;
    static constexpr uint32_t kAccessNotOnWebPages = 4;

    CNfTcpClient* client = nullptr;
    CVoDivWindowCallback* callback = nullptr;
    CVirtualPreset_file* settings = nullptr;
    CWatchdogLink* watchdog = nullptr;  // on an appliance
    CNfParameterList localParameters;   // of the program itself; offered in the header
    CStringAbbr title;                  // stands after the product's name and host
    int windowIndex = 0;                // how many windows of this connection were open before it

    // --- Access ------------------------------------------------------------------------------------------------------
    uint32_t accessMask = kAccessNotOnWebPages;  // a parameter is shown when all its access bits are in here
    int accessLevel = 0;                         // 0: the administrator; n: the product's n-th user
    bool startUnlocked = false;                  // a front panel that can be locked

    // --- Place and look ----------------------------------------------------------------------------------------------
    Rect rect = {CDPI::Scaled(100), CDPI::Scaled(100), CDPI::Scaled(550), CDPI::Scaled(550)};
    bool isRectGiven = false;  // a front panel stays there instead of filling its monitor
    int skin = 0;
    float cursorStretch = 1;  // for a panel whose pixels are not square
    bool noTaskbarButton = false;
    bool showBattery = false;
    int prioritySelectorCount = 7;
    int maxDisplays = 0;  // 0: as many as the product allows
    int memoryCount = 6;
    std::array<float, 2> splitFractions = {0.3f, 0.2f};  // of displays and menu, in a memory that has none stored

    // --- How it is worked --------------------------------------------------------------------------------------------
    bool touchLayout = false;
    bool presentation = false;     // a large cursor, for an audience
    bool touchSimulation = false;  // the touch layout, worked with a mouse
    bool remoteDesktop = false;    // the cursor cannot be moved by the program
    bool frontPanel = false;
    bool fakeFrontPanel = false;
    int frontPanelMonitor = -1;  // -1: the default one

    // --- What it may do ----------------------------------------------------------------------------------------------
    bool askBeforeReconnect = true;
    bool slowSplitMoves = false;  // follows a dragged split ten times a second only, to spare a busy machine
    bool writeMenuTree = false;
    bool stress = false;  // reconnects again and again
    int stressPeriodMs = 2500;

    // --- This computer's files and sound -----------------------------------------------------------------------------
    std::string programVersion;  // for the visitors of the local audio's servers
    std::string homeFolder;
    std::string localCopiesFolder;              // every preset that is saved is also kept below it; empty: none is
    int localPort = 7400, localWebPort = 7480;  // of the servers for the local audio's own tree
    CStringAbbr patchPointTitle = MakeTitle("Patch Point|Patch\nPoint|Patch Pnt|Patch|Ptch", "patch_point");
    CStringAbbr remoteAudioTitle = MakeTitle(
        "Remote Audio Monitoring|Remote Audio\nMonitoring|Remote Audio|Remote\nAudio|Remote Aud|R Audio|R Aud",
        "remote_audio_mon");

    bool IsAnyFrontPanel() const { return frontPanel || fakeFrontPanel; }

    // --- Idle: no program switches these on ---
    bool noTitleBar = false;
    bool keepCursorShown = false;
    bool allowNewWindows = true, allowClose = true;     // in the menus
    bool waitForPageWorkers = false;                    // builds items on the page builder's threads
    uint32_t audioOutMask = ~0U, microphoneMask = ~0U;  // against the bits that the product offers
};

}  // namespace nfgui
