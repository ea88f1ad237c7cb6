#include "farview/client/TcpTestMain.h"

#include <algorithm>
#include <future>
#include <numeric>

#include "farview/base/Variant.h"
#include "farview/client/ClientOptions.h"
#include "farview/client/ConnectLoop.h"
#include "farview/client/CrashLoop.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/dialogs/GlMessageBox.h"
#include "nfguilib/messages/GuiSession.h"
#include "nftcp/client/NfTcpClient.h"
#include "platform/system/ProcessShare.h"
#include "platform/text/Console.h"
#include "serialcommdev/link/CardWake.h"

namespace farview {
namespace {

using namespace nfgui;
using Event = VoDivWindowEvent::Type;

constexpr int kAutoSaveCheckMs = 2000;
constexpr uint32_t kAutoSaveAfterMs = 30000;
constexpr uint32_t kRescalePauseMs = 1000;
constexpr int kMostWindows = 32;
constexpr std::chrono::milliseconds kCollectLimit{900};  // the engine waits for a second

}  // namespace

int RunClient(const Program& program, const std::string& password) {
    DebugPrintf("You can specify host=domain.com port=x on the command line\n\n");
    if (const auto mode = ReadDisplayMode(program.options); mode && IsFrontPanel(program.options)) {
        Desktop().SetDisplayMode(*mode);
    }
    SetMessageBoxesFixed(ReadConnectInfo(program.options, "").frontPanel);

    std::vector<int> windowNumbers;
    for (;;) {
        TcpTestMain run(program, password, windowNumbers);
        if (run.Run() == TcpTestMain::Outcome::End) return Desktop().GetExitCode().value_or(0);
        windowNumbers = run.GetWindowNumbers();
    }
}

TcpTestMain::TcpTestMain(const Program& program, const std::string& password, std::vector<int> windowNumbers)
    : program_(program),
      connectInfo_(ReadConnectInfo(program.options, password)),
      retrySeconds_(ReadRetrySeconds(program.options)),
      isFrontPanel_(IsFrontPanel(program.options)),
      windowNumbers_(std::move(windowNumbers)) {
    if (!windowNumbers_.empty()) return;
    const bool isSingle =
        connectInfo_.frontPanel || HasOption(program.options, "ini_file") || HasOption(program.options, "menu");
    windowNumbers_.resize(isSingle ? 1 : std::clamp(GetOptionInt(program.options, "multi", 1), 1, kMostWindows));
    std::iota(windowNumbers_.begin(), windowNumbers_.end(), 0);
}

// The link's threads call back until the client is closed.
TcpTestMain::~TcpTestMain() {
    if (!session_) return;
    session_->CloseAllWindows();
    watchdog_.reset();
    session_->GetClient().Close();
}

TcpTestMain::Outcome TcpTestMain::Run() {
    const bool hasFinished = Init() && Desktop().RunUntil([this] { return outcome_.has_value(); });
    return hasFinished ? *outcome_ : Outcome::End;
}

// --- Starting --------------------------------------------------------------------------------------------------------

bool TcpTestMain::Init() {
    if (isFrontPanel_) watchdog_.emplace([this] { OnWatchdogClose(); });
    auto client = std::make_unique<CNfTcpClient>();
    if (!ConnectWithRetries(*client, connectInfo_, retrySeconds_, !isFrontPanel_)) return false;
    DebugPrintf("Connected! Creating gui.\n");
    const CNfProductInfo& product = client->GetProductInfo();
    if (isFrontPanel_) platform::SetProcessAffinity(product.frontPanelProcessorMask);

    const std::string settingsPath = GetSettingsPath(product);
    session_ =
        std::make_unique<CSession>(program_, std::move(client), settingsPath, ReadWindowParams(program_.options),
                                   [this](int number, CSession::Window&, const VoDivWindowEvent& event) {
                                       relay_.PostTask([this, number, event] { OnGuiWindowEvent(number, event); });
                                   });
    if (connectInfo_.frontPanel) session_->GetClient().SetCallback(this);  // a desktop's files are not the engine's
    if (watchdog_) {
        watchdog_->WatchEngine(session_->GetClient());
        session_->GetWindowParams().watchdog = &*watchdog_;
    }
    if (!CreateGuiWindows()) return false;
    if (HasOption(program_.options, "fp424")) {
        ResetSerialFrontPanel(serialcommdev::kProcessorCardPort, serialcommdev::kCardMode);
    }

    // A front panel is never closed, only switched off.
    autoSaveTimer_.SetHandler(this);
    if (isFrontPanel_) autoSaveTimer_.Start(kAutoSaveCheckMs);
    return true;
}

std::string TcpTestMain::GetSettingsPath(const CNfProductInfo& product) const {
    if (HasOption(program_.options, "ini_file")) return program_.GetChosenSettingsFile();
    return connectInfo_.frontPanel ? program_.GetOwnFolder() + FrontPanelSettingsName(product)
                                   : program_.homeFolder + RemoteSettingsName(product);
}

bool TcpTestMain::UseSavedSettings() const {
    if (!isFrontPanel_ && !AskToUseSavedSettings(GetVariant().name)) return false;
    return !connectInfo_.frontPanel || !IsCrashLoop(program_.GetCrashReportBase());
}

bool TcpTestMain::CreateGuiWindows() {
    const bool useSavedSettings = UseSavedSettings();
    for (const int number : windowNumbers_) {
        if (!session_->OpenWindow(number, useSavedSettings)) return false;
    }
    // A loss before the windows were there is one that they have not heard of.
    if (session_->GetClient().GetState() != NfTcpLinkState::Connected) {
        const bool goesOn = !retrySeconds_ || session_->GetWindowParams().askBeforeReconnect;
        Finish(goesOn ? Outcome::Restart : Outcome::End);
    }
    return true;
}

// Lights the display, and switches off the watchdog of the card that holds it dark. Beside the windows, which must not
// stand still for the ten seconds that a missing card takes.
void TcpTestMain::ResetSerialFrontPanel(const std::string& port, const std::string& mode) {
    cardWake_ = std::async(std::launch::async, [=] { return serialcommdev::WakeCard(port, mode, {"l 0\r", "w\r"}); });
}

// --- Running ---------------------------------------------------------------------------------------------------------

void TcpTestMain::OnGuiWindowEvent(int number, const VoDivWindowEvent& event) {
    if (outcome_) return;
    switch (event.type) {
        case Event::ConnectionLost:
            return OnConnectionLost();
        case Event::Reconnect:
            return Finish(Outcome::Restart);
        case Event::CloseRequested:
            if (watchdog_) watchdog_->Send(CNfRackmount::Command::EndNotice);
            return CloseWindow(number);
        case Event::Destroyed:
            return CloseWindow(number);
        case Event::Shutdown:
            if (watchdog_) watchdog_->Send(CNfRackmount::Command::None);
            return Finish(Outcome::End);
        case Event::UserChosen:
            session_->GetWindowParams().accessLevel = event.value;
            return RebuildWindow(0);
        case Event::DpiChanged:
            return RebuildWindow(kRescalePauseMs);
        case Event::NewWindow: {
            const bool useSavedSettings = UseSavedSettings();
            if (!outcome_) session_->OpenWindow(session_->GetFreeNumber(), useSavedSettings);
            return;
        }
        default:
            return;
    }
}

// A front panel only ends: the watchdog that has started it starts it again.
void TcpTestMain::OnConnectionLost() {
    if (isFrontPanel_ && !outcome_) {  // nothing else would tell why it has ended
        platform::WriteConsole("The link to the engine is lost. " + session_->GetClient().GetErrorText() + "\n");
    }
    if (retrySeconds_ || isFrontPanel_) return Finish(Outcome::End);
    session_->ForEachWindow(&CSession::Window::KeepRecordings);
    Finish(Outcome::Restart);
}

void TcpTestMain::OnWatchdogClose() {
    Finish(Outcome::End);
}

void TcpTestMain::CloseWindow(int number) {
    session_->CloseWindow(number);
    if (session_->GetWindowNumbers().empty()) Finish(Outcome::End);
}

// For somebody who stands in front of it, and has unlocked it.
void TcpTestMain::RebuildWindow(uint32_t pauseMs) {
    const std::vector<int> numbers = session_->GetWindowNumbers();
    if (numbers.size() != 1) return;
    session_->ForEachWindow(&CSession::Window::KeepRecordings);
    session_->CloseWindow(numbers.front());
    if (pauseMs > 0) Desktop().RunUntil([] { return false; }, pauseMs);
    if (outcome_) return;
    session_->GetWindowParams().startUnlocked = true;
    if (!session_->OpenWindow(numbers.front(), true)) Finish(Outcome::End);
    session_->GetWindowParams().startUnlocked = false;
    if (session_->GetClient().GetState() != NfTcpLinkState::Connected) OnConnectionLost();
}

// The windows go at once and take their message boxes along, which would else keep the loop from returning.
void TcpTestMain::Finish(Outcome outcome) {
    if (outcome_) return;
    outcome_ = outcome;
    windowNumbers_ = session_->GetWindowNumbers();
    session_->CloseAllWindows();
}

void TcpTestMain::OnGuiTimer(CGuiTimer*) {
    if (session_->GetSettings().HasChangeOlderThan(kAutoSaveAfterMs)) session_->Save();
}

// --- The engine's backup of a front panel ----------------------------------------------------------------------------

// With a limit, since the GUI thread may itself be waiting for this one to end.
bool TcpTestMain::OnCollectSettings(std::vector<std::string>& paths) {
    const auto saved = std::make_shared<std::promise<std::vector<std::string>>>();
    auto answer = saved->get_future();
    relay_.PostTask([this, saved] {
        session_->Save();
        DebugPrintf("Settings Saved on command\n");
        saved->set_value(session_->GetSettings().GetPaths());
    });
    if (answer.wait_for(kCollectLimit) != std::future_status::ready) return false;
    paths = answer.get();
    return true;
}

// The engine has restored the files, and what this run holds is older.
void TcpTestMain::OnSettingsRequest() {
    session_->ForbidSaving();
}

}  // namespace farview
