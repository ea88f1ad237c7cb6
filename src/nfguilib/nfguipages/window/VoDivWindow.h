#pragma once

#include <memory>
#include <string>

#include "nfguilib/frames/MainWindowGL.h"
#include "nfguipages/base/VoDivWindowParams.h"

namespace nfgui {

// The main window of the remote GUI: header, displays, navigation and one page of a tree.
//
//     auto window = std::make_unique<CVoDivWindow>(commandLine);
//     if (!window->Create(params)) ...
//     ...
//     window->SaveGuiSettings();
//     window.reset();  // before the tree and the settings file go
//
// It tells its owner through the record's callback, always on the GUI thread. The owner deletes it from the loop (a
// timer or a posted task), never inside such a call.
class CVoDivWindow : public CMainWindowGL, public CVoDivWindowBase {
public:
    // Takes the options always_on_top, factory_mode, wheel_adjust, show_logo, helpdev, all_levels, no_brenn_logo,
    // displays_only, no_save_gui and file_recorders.
    explicit CVoDivWindow(const std::string& commandLine = "");
    ~CVoDivWindow() override;

    WindowId Create(const CVoDivWindowParams& params);  // once; 0 when the desktop refuses
    void Destroy() override;

    void SaveGuiSettings();
    void ToggleExpertMode();
    void DisableReconnectQuestion();

    // CVoDivWindowBase
    WindowId GetHwnd() override;
    void PostClose() override;
    void SetBatteryState(int percent, bool charging, bool onMains) override;
};

}  // namespace nfgui
