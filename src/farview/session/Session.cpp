#include "farview/session/Session.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "farview/base/Variant.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nftcp/client/NfTcpClient.h"

namespace farview {

using namespace nfgui;

namespace {

// The engine's "force_crash_gui": it exists to try out what watches over this process.
void OnCrashButton(CNfParameter& /*button*/, int kind) {
    if (kind == NfKind::Command) std::abort();
}

}  // namespace

CSession::CSession(const Program& program, std::unique_ptr<CNfTcpClient> client, std::string settingsPath,
                   CVoDivWindowParams params, EventHandler onEvent)
    : program_(program),
      onEvent_(std::move(onEvent)),
      params_(std::move(params)),
      localParams_(program.options),
      settings_(std::move(settingsPath)),
      client_(std::move(client)),
      crashButton_(OnCrashButton, "CSession", false),
      maySave_(!(client_->GetProductInfo().flags & (NfProduct::NoSettings | NfProduct::DoNotSave)) &&
               !HasOption(program.options, "no_save_gui")) {
    const bool isOnDesktop = !params_.IsAnyFrontPanel();
    localParams_.Start(isOnDesktop, isOnDesktop,
                       [this] { ForEachWindow([this](Window& window) { localParams_.ReportPowerStatusTo(window); }); });
    crashButton_.Watch(client_->FindParameterByName("force_crash_gui"));
    params_.programVersion = kVersion;
    params_.client = client_.get();
    params_.callback = this;
    params_.accessLevel = client_->GetAccessLevel();
    params_.localParameters = localParams_.GetParameters();
    params_.showBattery = localParams_.HasPowerStatus();
    params_.cursorStretch = program.GetWidthScale();
    params_.maxDisplays = GetOptionInt(program.options, "max_displays", params_.maxDisplays);
    if (HasOption(program.options, "factorycal")) params_.accessMask |= CVoDivWindowParams::kAccessFactoryCalibration;
    if (isOnDesktop) {
        params_.homeFolder = program.homeFolder;
        params_.localCopiesFolder = program.homeFolder + "local_copies/";
    }
}

CSession::~CSession() {
    CloseAllWindows();
    DebugPrintf("Client QUIT\n");
    client_->Close();
    DebugPrintf("VPM Write\n");
    Save();
    DebugPrintf("Destroyed\n");
}

bool CSession::OpenWindow(int number, bool useSavedSettings) {
    const bool hasSettings = !(client_->GetProductInfo().flags & NfProduct::NoSettings);
    CVirtualPreset_file& settings = settings_.Open(number, useSavedSettings && hasSettings);
    if (!std::exchange(hasLinkSettings_, true)) client_->LoadSettings(*settings.FindOrAddSection("TCP"));
    params_.settings = &settings;
    params_.windowIndex = static_cast<int>(windows_.size());

    openingNumber_ = number;
    std::unique_ptr<Window> window = program_.openWindow(program_.options, params_);
    openingNumber_.reset();
    if (!window) return false;
    if (CPhysicalWindow* const physical = CPhysicalWindow::FromHwnd(window->GetHwnd())) physical->SetProcOverride(this);
    localParams_.ReportPowerStatusTo(*window);
    windows_[number] = std::move(window);
    return true;
}

// Out of the map first: what a window reports while it goes is of no interest.
void CSession::CloseWindow(int number) {
    auto closing = windows_.extract(number);
    if (!closing) return;
    if (maySave_) closing.mapped()->SaveGuiSettings();
    closing.mapped().reset();
    if (maySave_) settings_.SaveAll();
}

void CSession::CloseAllWindows() {
    for (const int number : GetWindowNumbers()) CloseWindow(number);
}

void CSession::BringToForeground(int number) {
    const auto found = windows_.find(number);
    CPhysicalWindow* const window =
        found != windows_.end() ? CPhysicalWindow::FromHwnd(found->second->GetHwnd()) : nullptr;
    if (window) window->BringToForeground();
}

std::vector<int> CSession::GetWindowNumbers() const {
    std::vector<int> numbers;
    for (const auto& [number, window] : windows_) numbers.push_back(number);
    return numbers;
}

int CSession::GetFreeNumber() const {
    int number = 0;
    while (windows_.contains(number)) ++number;
    return number;
}

void CSession::ForEachWindow(const std::function<void(Window&)>& act) {
    for (const auto& [number, window] : windows_) act(*window);
}

void CSession::Save() {
    if (!maySave_) return;
    ForEachWindow(&Window::SaveGuiSettings);
    settings_.SaveAll();
}

void CSession::OnGuiWindowEvent(Window& window, const VoDivWindowEvent& event) {
    const auto found = std::ranges::find_if(windows_, [&](const auto& entry) { return entry.second.get() == &window; });
    const std::optional<int> number = found != windows_.end() ? found->first : openingNumber_;
    if (!number) return;
    if (event.type == VoDivWindowEvent::Type::SaveSettings) Save();
    if (event.type == VoDivWindowEvent::Type::Reconnect) {
        ForEachWindow(&Window::DisableReconnectQuestion);
        ForEachWindow(&Window::KeepRecordings);
    }
    onEvent_(*number, window, event);
}

// Before any control sees the key, since an edit box would keep it.
bool CSession::OnDesktopEvent(CPhysicalWindow& window, const platform::DesktopEvent& event) {
    if (event.kind == platform::DesktopEvent::Kind::KeyUp && event.key.key == kKeyF2) {
        window.PostTask([this] { ForEachWindow(&Window::ToggleExpertMode); });
    }
    return false;
}

}  // namespace farview
