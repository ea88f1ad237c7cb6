#pragma once

#include <functional>
#include <memory>

#include "farview/launcher/ControlModes.h"
#include "farview/session/Session.h"
#include "nfguipages/base/GuiRelay.h"

namespace farview {

// A connection that the launcher has made, for as long as it has windows.
class CLauncherSession {
public:
    // Called from the loop, outside any handler of a window.
    class Owner {
    public:
        virtual void OnSessionShown() = 0;
        // It has no windows any more, and may be deleted in the call. The title is the engine's, for the list.
        virtual void OnSessionEnded(const CStringAbbr& productTitle, bool wantsReconnect) = 0;

    protected:
        ~Owner() = default;
    };

    CLauncherSession(const Program& program, Owner& owner, std::unique_ptr<CNfTcpClient> client,
                     const nfgui::Rect& rect, const ControlMode& mode);

    bool CreateSessionWindow(bool useSavedSettings);
    bool IsConnected();

private:
    void OnGuiWindowEvent(int number, CSession::Window& window, const nfgui::VoDivWindowEvent& event);
    void Handle(int number, nfgui::VoDivWindowEvent::Type type);

    const Program& program_;
    Owner& owner_;
    std::string place_;
    nfgui::CGuiRelay relay_;
    std::shared_ptr<CSession> session_;  // watched while the operator is asked
};

}  // namespace farview
