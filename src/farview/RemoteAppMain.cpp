#include "farview/RemoteAppMain.h"

#include "desktop/sdl/SdlDesktop.h"
#include "farview/base/Variant.h"
#include "farview/client/ClientOptions.h"
#include "farview/client/TcpTestMain.h"
#include "farview/client/UrlLaunch.h"
#include "farview/install/FarviewInstall.h"
#include "farview/launcher/FarviewMain.h"
#include "nfcommonlib/logs/CrashReport.h"
#include "nfcommonlib/net/TcpConsole.h"
#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/system/settings/SettingsFile.h"
#include "nfcommonlib/threads/DeadlockMonitoring.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/dialogs/GlMessageBox.h"
#include "nfguilib/dialogs/TextPopup.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/physical/Monitors.h"
#include "nfguilib/physical/input/PointerAPI.h"
#include "nfguivis/analysers/rta/RtaManager.h"
#include "platform/files/File.h"
#include "platform/system/Process.h"
#include "platform/system/ProcessShare.h"
#include "platform/text/Console.h"

namespace farview {
namespace {

using namespace nfgui;

constexpr int kConsolePort = 3200;
constexpr int kCrashReportsKept = 8;
constexpr Size kTextSize = {1000, 640};  // of a window to read in, at 96 dpi

void PrintError(const std::string& text) {
    platform::WriteStandardError(text + "\n");
}

// The desktop with the toolkit on it, opened when it is first needed: a silent installation does without.
class CScreen {
public:
    explicit CScreen(const std::string& options) : options_(options) {}

    [[nodiscard]] bool Open() {
        if (session_) return true;
        std::string error;
        desktop_ = platform::OpenDesktop(error);
        if (!desktop_) {
            PrintError(error);
            hasFailed_ = true;
            return false;
        }
        session_.emplace(*desktop_);
        ApplyGuiOptions(options_);
        CPointerAPI::SetDisabled(HasOption(options_, "no_pointer_api"));
        CRtaManager::InitLightMode(options_);
        SetSkinChoice({GetVariant().look, HasOption(options_, "monoskin")});
        SetFontWidthScale(Program{.options = options_}.GetWidthScale());
        if (!AreFontsInstalled()) PrintError("No fonts were found. Install fonts-wine and fonts-liberation.");
        return true;
    }
    bool HasFailed() const { return hasFailed_; }

    void ShowText(const std::string& title, const std::string& text) {
        if (!Open()) return;
        CTextPopupParams params;
        params.title = title;
        params.text = text;
        params.rect = GetCentredRect({CDPI::Scaled(kTextSize.width), CDPI::Scaled(kTextSize.height)});
        CTextPopup window;
        window.Open(params);
        Desktop().RunUntil([&] { return !window.IsOpen(); });
    }

    int RunBox(CGlMessageBoxParams& box) {
        if (!HasOption(options_, "silent") && Open()) return RunGlMessageBox(box);
        PrintError(box.text);
        return kResultClosed;
    }

private:
    const std::string options_;
    std::unique_ptr<platform::CDesktop> desktop_;
    std::optional<CGuiSession> session_;
    bool hasFailed_ = false;
};

Program Describe(const std::string& options, const CFarviewInstall& install, const WindowFactory& openWindow) {
    const bool mayWriteBeside = !install.IsFromPackage() && platform::MakeFolders(GetModuleFolder() + "dump");
    return {.options = options,
            .displayName = install.GetDisplayName(),
            .homeFolder = install.GetFolder(),
            .fileBase = mayWriteBeside ? GetModulePathWithSuffix("", "") : install.GetInstalledProgram(),
            .openWindow = openWindow};
}

void SetUpProcess(const Program& program) {
    SetIniFile(program.fileBase + ".ini");
    SetDeadlockMonitoring(true);
    CreateDirectoryPath(program.GetOwnFolder() + "dump");
    SetCrashReportSettings({.reportBase = program.GetCrashReportBase(), .openReport = !IsFrontPanel(program.options)});
    PruneCrashFiles(kCrashReportsKept);
    if (HasOption(program.options, "console") || ReadIniInt(0, GetVariant().name, "debug_console") != 0) {
        CreateDebugConsole((std::string(GetVariant().name) + " Debug Console").c_str(),
                           ReadIniInt(100, "Console", "debug_console_x"),
                           ReadIniInt(100, "Console", "debug_console_y"));
    }
    if (HasOption(program.options, "idle")) platform::SetProcessIdle();
    platform::SetProcessAffinity(static_cast<uint32_t>(GetOptionInt(program.options, "affinity", 0)));
}

// With what every mode needs that shows an engine.
int RunWindows(const Program& program, CScreen& screen, const std::function<int()>& run) {
    SetUpProcess(program);
    if (!screen.Open()) return 1;
    CTcpConsole::ListenLocallyOnly();
    CTcpConsoleGlobal console;
    console.Start(kConsolePort, "TcpTestMain");
    return run();
}

bool StartInstalledCopy(const CFarviewInstall& install) {
    return platform::CProcess().Start(
        {.arguments = {install.GetInstalledProgram()}, .workingFolder = install.GetFolder(), .newSession = true});
}

}  // namespace

int RemoteAppMain(const Arguments& arguments, const WindowFactory& openWindow) {
    const auto has = [&](const char* name) { return HasOption(arguments.options, name); };
    CScreen screen(arguments.options);
    CFarviewInstall install(
        platform::ProgramPath(), arguments.options, [&screen](CGlMessageBoxParams& box) { return screen.RunBox(box); },
        [&screen](const std::string& title, const std::string& text) { screen.ShowText(title, text); });
    const auto run = [&](const auto& mode) {
        const Program program = Describe(arguments.options, install, openWindow);
        return RunWindows(program, screen, [&] { return mode(program); });
    };

    if (arguments.url) return run([&](const Program& program) { return LaunchUrl(program, *arguments.url); });
    if (has("uninstall")) {
        install.Uninstall();
        return screen.HasFailed() ? 1 : 0;
    }
    if (has("host") || has("listen")) {
        return run([&](const Program& program) { return RunClient(program, arguments.password); });
    }
    if (has("run") || has("ini_file") || install.IsRunningInstalled()) return run(RunLauncher);

    // The question's width depends on the screen's resolution.
    if (!has("silent") && !has("silent_unless_downgrade") && !screen.Open()) return 1;
    const CFarviewInstall::Next next = install.InstallIfNeeded();
    if (next == CFarviewInstall::Next::RunHere) return run(RunLauncher);
    if (next == CFarviewInstall::Next::RunInstalled) return StartInstalledCopy(install) ? 0 : 1;
    return next == CFarviewInstall::Next::Failed || screen.HasFailed() ? 1 : 0;
}

}  // namespace farview
