#include "corvex/Corvex.h"
#include "corvex/FftPlans.h"
#include "nfaudioout/simulated/SimulatedAudio.h"
#include "nfaudioout/simulated/SimulatedSignals.h"
#include "nfcommonlib/system/files/FileVersion.h"
#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/system/settings/SettingsFile.h"
#include "platform/net/Socket.h"
#include "platform/system/Heap.h"
#include "platform/system/Installation.h"
#include "platform/system/Process.h"

CORVEX_VERSION_NOTE("FileVersion=" CORVEX_VERSION "\0ProductVersion=" CORVEX_VERSION "\0FileDescription=Corvex");

namespace {

int RunEngine(const std::vector<std::string>& arguments, bool& isInConsole,
              std::vector<std::string>& overruledOptions) {
    CCorvex corvex;
    corvex.SetDescription({"Corvex", "Corvex Service", kCorvexVersion});
    const std::string commandLine = JoinCommandLine(arguments);
    if (HasOption(commandLine, "identify")) return corvex.IdentifyMain(commandLine);
    const int status = corvex.ServiceCmdLineMain(arguments);
    isInConsole = corvex.IsCommandLineTest();
    overruledOptions = corvex.GetOverruledOptions();
    return status;
}

}  // namespace

int main() {
    platform::KeepHeapSmall();
    platform::AskNextNameServerSoon();
    const std::vector<std::string> arguments = platform::CurrentArguments();
    if (arguments.size() == 2 && arguments[1] == "-measure_fft_plans") return MeasureFftPlansOnce() ? 0 : 1;
    LoadFftPlans();
    // An installed program cannot write beside itself.
    if (platform::IsInstalled()) SetIniFile(GetAppDataFolder("Corvex") + "Corvex.ini");
    InstallSimulatedAudio();

    bool isInConsole = false;
    std::vector<std::string> overruledOptions;
    const int status = RunEngine(arguments, isInConsole, overruledOptions);
    // In a console nobody else would start it again.
    if (status == ServiceStatus::kRestart && isInConsole) platform::StartThisProgramAgain(overruledOptions);
    return status == 0 && CSimulatedSignals::HasRecordingFailed() ? 1 : status;
}
