#include <memory>
#include <string>

#include "desktop/sdl/SdlDesktop.h"
#include "nfcommonlib/logs/CrashReport.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/skins/Skins.h"
#include "nfguilib/text/TypeFace.h"
#include "platform/system/Process.h"
#include "platform/text/Console.h"
#include "scriptoptions/ScriptOptions.h"
#include "selvane/UpdaterMenuWindow.h"

namespace {

using namespace nfgui;

// Without a screen the answer is 0, which is no choice and no button.
int Ask(const std::string& options) {
    std::string error;
    const std::unique_ptr<platform::CDesktop> desktop = platform::OpenDesktop(error);
    if (!desktop) {
        platform::WriteStandardError(error + "\n");
        return 0;
    }
    const CGuiSession session(*desktop);
    ApplyGuiOptions(options);
    SetSkinChoice(
        {HasOption(options, "gliskin") ? BuildVariant::GL : BuildVariant::Standard, HasOption(options, "monoskin")});
    // Letters are drawn for a screen of 16 by 12.
    constexpr int kPlainHeight = 12;
    if (const int height = GetOptionInt(options, "AspectRatio_16by", 0); height > 0) {
        SetFontWidthScale(static_cast<float>(height) / kPlainHeight);
    }
    return selvane::CUpdaterMenuWindow(options).Run();
}

}  // namespace

int main() {
    const std::string options = scriptoptions::GetScriptOptions();
    if (HasOption(options, "console")) CreateDebugConsole("NfUpdater", -1000, 100);
    DebugPrintf("%s\n", JoinCommandLine(platform::CurrentArguments()).c_str());
    SetCrashReportSettings({.openReport = false});
    int exitCode = 0;
    RunGuarded([&] { exitCode = Ask(options); });
    DebugPrintf("destroying worker threads\nwsa cleanup\nreturning\n");
    return exitCode;
}
