#include "corvex/Corvex.h"
#include "corvex/FftPlans.h"
#include "nfaudioout/simulated/SimulatedAudio.h"
#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/system/settings/SettingsFile.h"
#include "platform/system/Installation.h"
#include "platform/system/Process.h"

int main() {
    const std::vector<std::string> arguments = platform::CurrentArguments();
    if (arguments.size() == 2 && arguments[1] == "-measure_fft_plans") return MeasureFftPlansOnce() ? 0 : 1;
    LoadFftPlans();
    if (platform::IsInstalled())
        SetIniFile(GetAppDataFolder("Corvex") + "Corvex.ini");  // it cannot write beside itself
    InstallSimulatedAudio();

    CCorvex corvex;
    corvex.SetDescription({"Corvex", "Corvex Service", kCorvexVersion});
    const std::string commandLine = JoinCommandLine(arguments);
    if (HasOption(commandLine, "identify")) return corvex.IdentifyMain(commandLine);
    return corvex.ServiceCmdLineMain(arguments);
}
