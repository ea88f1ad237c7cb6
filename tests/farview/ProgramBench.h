#pragma once

#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "farview/base/Program.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfguilib/bench/GuiBench.h"
#include "nftcp/server/NfTcpServer.h"

namespace farview {

// A user with an empty home folder, a desktop, and a small engine behind the real server. The windows of a connection
// are bare ones, whose events the test makes up.
class CProgramBench : public nfgui::CGuiBench {
protected:
    static constexpr char kPassword[] = "se cret\"";

    class CWindow : public nfgui::CVoDivWindowBase {
    public:
        CWindow(CProgramBench& bench, const nfgui::CVoDivWindowParams& made);
        ~CWindow() override;

        void Report(nfgui::VoDivWindowEvent::Type type, int value = 0);
        int GetSaveCount() const;  // as its settings have it

        nfgui::WindowId GetHwnd() override { return physical.GetHwnd(); }
        void PostClose() override {}
        void SetBatteryState(int percent, bool, bool) override { batteryPercent = percent; }
        void SaveGuiSettings() override;
        void ToggleExpertMode() override { ++toggleCount; }
        std::string GetPlace() override { return "Hall"; }

        const nfgui::CVoDivWindowParams params;
        nfgui::CPhysicalWindow physical;
        int batteryPercent = -1, toggleCount = 0;

    private:
        CProgramBench& bench_;
    };

    CProgramBench();
    ~CProgramBench() override;

    void StartEngine();
    std::string GetAddress() const { return "127.0.0.1:" + std::to_string(server.GetPort()); }

    // The desktop's time runs on while the links work. False after a minute of it.
    bool RunUntil(const std::function<bool()>& isDone);
    // For code that runs the loop itself: the steps are done in their order, each as soon as its condition holds.
    void When(std::function<bool()> condition, std::function<void()> act);
    bool HasBox(const std::string& title) const;
    void AnswerBox(const std::string& title, int button);  // a step; counted from the default button

    const std::string home;  // ends with "/"
    Program program;
    CNfBuilder tree;
    CNfTcpServerInitStruct serverSettings;
    CNfTcpServer server;
    std::vector<CWindow*> windows;  // that exist
    int openedCount = 0;
    bool refusesWindows = false;

private:
    void DoNextStep();

    std::deque<std::pair<std::function<bool()>, std::function<void()>>> steps_;
    platform::TickMs lastStepTick_ = 0;
    platform::CEventLoop::TimerId stepTimer_ = 0;
};

}  // namespace farview
