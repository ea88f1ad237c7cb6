#pragma once

#include <future>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "farview/client/PanelWatchdog.h"
#include "farview/session/Session.h"
#include "nfguipages/base/GuiRelay.h"
#include "nftcp/client/NfTcpClientCallback.h"
#include "nftcp/client/NfTcpConnectInfo.h"

namespace farview {

// The direct client: connects to the engine that the options name and shows it, again and again until the operator
// has had enough. Returns the program's exit code.
int RunClient(const Program& program, const std::string& password);

// One run of the direct client, from connecting until its windows have closed.
class TcpTestMain : private CNfTcpClient_callback, private CGuiTimer_Handler {
public:
    enum class Outcome { End, Restart };

    // The numbers are those of the windows to open: none for as many as the options say.
    TcpTestMain(const Program& program, const std::string& password, std::vector<int> windowNumbers);
    ~TcpTestMain() override;

    Outcome Run();
    const std::vector<int>& GetWindowNumbers() const { return windowNumbers_; }  // for the next run

private:
    bool Init();
    std::string GetSettingsPath(const CNfProductInfo& product) const;
    bool UseSavedSettings() const;
    bool CreateGuiWindows();
    void ResetSerialFrontPanel(const std::string& port, const std::string& mode);

    void OnGuiWindowEvent(int number, const nfgui::VoDivWindowEvent& event);
    void OnConnectionLost();
    void OnWatchdogClose();
    void CloseWindow(int number);
    void RebuildWindow(uint32_t pauseMs);
    void Finish(Outcome outcome);
    void OnGuiTimer(CGuiTimer* timer) override;

    // On the link's thread.
    bool OnCollectSettings(std::vector<std::string>& paths) override;
    void OnSettingsRequest() override;

    const Program& program_;
    const CNfTcpConnectInfo connectInfo_;
    const std::optional<int> retrySeconds_;
    const bool isFrontPanel_;
    std::vector<int> windowNumbers_;
    std::optional<Outcome> outcome_;
    nfgui::CGuiRelay relay_;
    CGuiTimer autoSaveTimer_;
    std::future<bool> cardWake_;
    std::unique_ptr<CSession> session_;
    std::optional<CPanelWatchdog> watchdog_;  // of a front panel
};

}  // namespace farview
