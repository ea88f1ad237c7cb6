#include "corvex/Corvex.h"
#include "nfaudioout/simulated/SimulatedAudio.h"
#include "nfaudioout/simulated/SimulatedSignals.h"
#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/system/settings/SettingsFile.h"
#include "platform/files/File.h"
#include "platform/signal/RealFft.h"
#include "platform/system/Process.h"
#include "platform/system/SystemControl.h"

namespace {

// Programs in a build folder neither switch the computer off nor keep their settings with those of the station.
bool IsInstalled() {
    const std::string path = platform::ProgramPath();
    return path.starts_with("/usr/") || path.starts_with("/opt/");
}

int RunEngine(bool& isInConsole, std::vector<std::string>& overruledOptions) {
    CCorvex corvex;
    corvex.SetDescription({"Corvex", "Corvex Service", kCorvexVersion});
    const std::vector<std::string> arguments = platform::CurrentArguments();
    const std::string commandLine = JoinCommandLine(arguments);
    if (HasOption(commandLine, "identify")) return corvex.IdentifyMain(commandLine);
    const int status = corvex.ServiceCmdLineMain(arguments);
    isInConsole = corvex.IsCommandLineTest();
    overruledOptions = corvex.GetOverruledOptions();
    return status;
}

}  // namespace

int main() {
    if (IsInstalled()) {
        platform::SetSystemControl(platform::MakeRealSystemControl());
        SetIniFile(GetAppDataFolder("Corvex") + "Corvex.ini");
    }
    platform::CRealFft::LoadMeasuredPlans((GetAppDataFolder("Corvex") + "fft.plans").c_str());
    InstallSimulatedAudio();

    bool isInConsole = false;
    std::vector<std::string> overruledOptions;
    const int status = RunEngine(isInConsole, overruledOptions);
    // In a console nobody else would start it again.
    if (status == ServiceStatus::kRestart && isInConsole) platform::StartThisProgramAgain(overruledOptions);
    return status == 0 && CSimulatedSignals::HasRecordingFailed() ? 1 : status;
}
