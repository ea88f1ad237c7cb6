#include "ProgramBench.h"

#include <algorithm>
#include <cstdlib>

#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "platform/files/File.h"
#include "platform/system/Process.h"
#include "platform/system/Registry.h"

namespace farview {

using namespace nfgui;

constexpr uint32_t kPatienceMs = 60000;

CProgramBench::CWindow::CWindow(CProgramBench& bench, const CVoDivWindowParams& made) : params(made), bench_(bench) {
    physical.Create({.title = "Session", .rect = made.rect, .activateOnShow = true});
    bench_.windows.push_back(this);
    ++bench_.openedCount;
    Report(VoDivWindowEvent::Type::Shown);
}

CProgramBench::CWindow::~CWindow() {
    Report(VoDivWindowEvent::Type::Destroyed);
    std::erase(bench_.windows, this);
}

void CProgramBench::CWindow::Report(VoDivWindowEvent::Type type, int value) {
    params.callback->OnGuiWindowEvent(*this, {type, value});
}

int CProgramBench::CWindow::GetSaveCount() const {
    return CVirtualPreset_item::GetInt(params.settings->FindItem("Test", "saves"));
}

void CProgramBench::CWindow::SaveGuiSettings() {
    CVirtualPreset_item::SetInt(params.settings->FindOrAddItem("Test", "saves"), GetSaveCount() + 1);
}

CProgramBench::CProgramBench()
    : home(platform::TempFolder() + "/farview-test-" + std::to_string(platform::CurrentProcessId()) + "/") {
    setenv("HOME", home.c_str(), 1);
    for (const char* name : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "STATE_DIRECTORY"}) unsetenv(name);
    platform::SetRegistryFolders(home + "registry", home + "volatile");
    program = {.displayName = "Farview", .homeFolder = home + "settings/", .fileBase = home + "settings/Farview"};
    program.openWindow = [this](const std::string&, const CVoDivWindowParams& params) {
        return refusesWindows ? nullptr : std::make_unique<CWindow>(*this, params);
    };
    EXPECT_TRUE(platform::MakeFolders(program.homeFolder));

    tree.usesVisualisation = false;
    tree.SetProductInfo({.productName = MakeTitle("Engine|Eng"), .hostName = "../tx1", .version = "1.2"});
    serverSettings.objectMgr = &tree;
    serverSettings.basePort = 0;
    serverSettings.handshakeSettleMs = 0;
}

CProgramBench::~CProgramBench() {
    EXPECT_TRUE(steps_.empty());
    server.Shutdown();
    tree.Stop();
    EXPECT_TRUE(platform::RemoveFolderTree(home));
}

void CProgramBench::StartEngine() {
    static constexpr NfRow kRows[] = {NfGroup("agc", "Gain Riding"), {.key = "gain", .title = "Gain: %.0f dB"}};
    tree.SetContext({MakeTitle("Unit"), MakeTitle("Processor"), MakeTitle("Audio"), 0, 0, 0});
    CNfTableDeclarer(tree, nullptr).Declare(kRows);
    tree.Finalize();
    ASSERT_TRUE(server.Init(serverSettings));
    // Else the simulated clock would outrun the links, whose threads take real time.
    desktop.StartTimer(10, [] { platform::SleepMs(5); });
}

bool CProgramBench::RunUntil(const std::function<bool()>& isDone) {
    return desktop.RunUntil(isDone, kPatienceMs);
}

void CProgramBench::When(std::function<bool()> condition, std::function<void()> act) {
    steps_.emplace_back(std::move(condition), std::move(act));
    if (stepTimer_ != 0) return;
    lastStepTick_ = platform::TickCount();
    stepTimer_ = desktop.StartTimer(10, [this] { DoNextStep(); });
}

void CProgramBench::DoNextStep() {
    if (!steps_.empty() && steps_.front().first()) {
        const std::function<void()> act = std::move(steps_.front().second);
        steps_.pop_front();
        lastStepTick_ = platform::TickCount();
        act();
    } else if (platform::TickCount() - lastStepTick_ > kPatienceMs && !desktop.GetExitCode()) {
        ADD_FAILURE() << "Stuck, with " << steps_.size() << " steps to go";
        desktop.Quit(99);
    }
}

bool CProgramBench::HasBox(const std::string& title) const {
    return std::ranges::count(desktop.GetShownWindows(), title, &platform::CSimulatedWindow::title) > 0;
}

void CProgramBench::AnswerBox(const std::string& title, int button) {
    When([this, title] { return HasBox(title); },
         [this, button] {
             Advance(500);  // until it takes keys
             for (int i = 0; i < button; ++i) HitKey(kKeyTab);
             HitKey(kKeyReturn);
         });
}

}  // namespace farview
