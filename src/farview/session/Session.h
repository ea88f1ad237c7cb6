#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "farview/base/Program.h"
#include "farview/session/FarviewLocalParams.h"
#include "farview/session/SessionSettings.h"
#include "nfguilib/physical/PhysicalWindow.h"
#include "nfguipages/base/GuiWatch.h"

namespace farview {

// One connection to an engine, with the windows that show it and their settings. Windows are known by numbers from 0,
// each of which has a settings file of its own. Deleting it closes the windows, ends the link and saves.
//
// For the GUI thread. The owner hears the windows' events from inside their handlers, so it closes them, or deletes the
// session, from a posted task.
class CSession : private nfgui::CVoDivWindowCallback, private nfgui::CPhysicalWindowProcOverride {
public:
    using Window = nfgui::CVoDivWindowBase;
    using EventHandler = std::function<void(int number, Window& window, const nfgui::VoDivWindowEvent& event)>;

    // `params` is what each window is made from; the session adds what it knows itself.
    CSession(const Program& program, std::unique_ptr<CNfTcpClient> client, std::string settingsPath,
             nfgui::CVoDivWindowParams params, EventHandler onEvent);
    ~CSession() override;

    CNfTcpClient& GetClient() { return *client_; }
    nfgui::CVoDivWindowParams& GetWindowParams() { return params_; }
    CSessionSettings& GetSettings() { return settings_; }

    // --- Windows -----------------------------------------------------------------------------------------------------
    bool OpenWindow(int number, bool useSavedSettings);
    void CloseWindow(int number);  // and saves
    void CloseAllWindows();
    void BringToForeground(int number);
    std::vector<int> GetWindowNumbers() const;
    int GetFreeNumber() const;
    void ForEachWindow(const std::function<void(Window&)>& act);

    // --- Saving; none of it happens once the engine or the option "no_save_gui" has forbidden it ---------------------
    void Save();                               // asks the windows for their state first
    void ForbidSaving() { maySave_ = false; }  // any thread
    bool MaySave() const { return maySave_; }

private:
    void OnGuiWindowEvent(Window& window, const nfgui::VoDivWindowEvent& event) override;
    bool OnDesktopEvent(nfgui::CPhysicalWindow& window, const platform::DesktopEvent& event) override;

    const Program& program_;
    const EventHandler onEvent_;
    nfgui::CVoDivWindowParams params_;
    CFarviewLocalParams localParams_;
    CSessionSettings settings_;
    std::unique_ptr<CNfTcpClient> client_;  // has variables in the settings
    nfgui::CGuiParameterWatch crashButton_;
    std::atomic<bool> maySave_;
    bool hasLinkSettings_ = false;
    std::map<int, std::unique_ptr<Window>> windows_;
    std::optional<int> openingNumber_;  // of a window that reports before it stands in the map
};

}  // namespace farview
