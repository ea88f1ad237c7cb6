// The process host with next to nothing on it: one setting, and with the option "hanging_driver" a sound device that
// never stops, with "hanging_end" a thread. "app" runs it without the service host, "failing_start" and
// "throwing_start" keep it from starting, as does the setting at 13; "stop_in_start" asks it to stop before it runs.
// With "recovery_port=N" it has remote control, a password, backups and recovery mode. It takes orders from the file
// "order.txt": a value for the setting, or "sleep", "wake" and "reboot". "hold_ctrl" and "hold_alt" stand for those
// keys, and "with_config_mode" allows that mode.

#include <stdexcept>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nfprocbase/NfPbUpkeep.h"
#include "nfprocbase/NfProcBase.h"
#include "nfprocbase/audio/NfPbAudio.h"
#include "nfprocbase/audio/NfPbAudioList.h"
#include "platform/files/File.h"
#include "platform/system/HeldKeys.h"
#include "platform/system/Process.h"
#include "platform/threads/Clock.h"

namespace {

class CHangingDevice final : public CNfPbAudio {
public:
    using CNfPbAudio::CNfPbAudio;
    bool IsEnabled() const override { return true; }
    bool IsRunning() const override { return true; }
    int GetSampleRate() const override { return 48000; }
    int GetBufferSize() const override { return 256; }
    int GetRateShift() const override { return 0; }
    int GetInputCount() const override { return 0; }
    int GetOutputCount() const override { return 0; }
    CNfParameterMultistringItem GetInputItem(int) const override { return {}; }
    CNfParameterMultistringItem GetCurrentDeviceItem() const override { return {}; }
    CNfParameter* GetDeviceParameter() const override { return nullptr; }
    void DeclareRuntimeStatus(CNfBuilder&, bool) override {}
    bool Restart() override { return true; }
    void NfParameterCallback(CNfParameterCallback*, CNfParameter*, int, void*) override {}

private:
    void BuildParameters() override {}
    bool OnStartAudio(CStringAbbr&) override { return true; }
    void OnStopAudio() override { platform::SleepMs(3600000); }
    int GetDeviceRate() const override { return 48000; }
};

class CTestHost final : public CNfProcBase {
public:
    bool SetupProcBase(CNfProcBaseInitStruct& setup) override {
        setup.productName = MakeTitle("Test Host");
        setup.version = "1.2";
        setup.configModeAllowed = HasOption(GetCommandLine(), "with_config_mode");
        setup.httpPort = 0;
        setup.remotePort = GetOptionInt(GetCommandLine(), "recovery_port", 0);
        setup.recoveryAllowed = setup.remotePort != 0;
        setup.recoverySeconds = GetOptionInt(GetCommandLine(), "trial_seconds", setup.recoverySeconds);
        setup.metaConfigEnabled = HasOption(GetCommandLine(), "with_meta");
        if (HasOption(GetCommandLine(), "hanging_driver")) setup.audioWatchdogStopMs = 500;
        setup.restartDelayMs = 0;
        return true;
    }
    void OnAudioListCreated(CNfPbAudioList& list, int) override {
        if (!HasOption(GetCommandLine(), "hanging_driver")) return;
        list.AddDevice(std::make_unique<CHangingDevice>(*this, CNfPbAudioSetup{.title = MakeTitle("Hanging")}));
    }
    bool OnInitFramework(CNfBuilder& tree, std::string& errorText) override {
        if (HasOption(GetCommandLine(), "throwing_start")) throw std::runtime_error("as ordered");
        errorText = "as ordered";
        level_ = tree.AddParameter(NfMakeParameter({.key = "level"}, this));
        if (GetSetup().recoveryAllowed) {
            GetAccess().DeclarePasswords(tree);
            GetUpkeep().DeclareBackup(tree);
            GetSystemInfo().DeclareSystemInfo(tree);
        }
        const bool isBroken = tree.primaryFile->GetText().find("level=13") != std::string::npos;
        if (HasOption(GetCommandLine(), "hanging_end")) resolver_.Start();
        if (HasOption(GetCommandLine(), "stop_in_start")) RequestStop();
        return !isBroken && !HasOption(GetCommandLine(), "failing_start");
    }
    void DeclareMetaConfigParameters(CNfBuilder& tree, CNfParameterCallback& owner) override {
        tree.AddParameter(NfMakeParameter({.key = "cores", .value = 2}, &owner));
    }
    void OnMetaConfigLoaded(CNfBuilder& tree) override {
        GetLog().Log(kLogInfo, "Cores: %i", tree.FindParameterByName("cores")->GetValue());
    }
    void OnMaintenanceTimer(int intervalMs) override {
        const std::string order = GetHomeFolder() + "order.txt";
        if (intervalMs != 25) return;
        (void)GetConfig().FlushConfig(false);  // sooner than the ten seconds of a station
        const auto text = platform::ReadWholeFile(order);
        if (!text || text->empty()) return;
        if (*text == "sleep") {
            OnServicePowerEvent(4);
        } else if (*text == "wake") {
            OnServicePowerEvent(7);
        } else if (*text == "reboot") {
            PowerOff(true, true);
        } else {
            level_->SetValueText(nullptr, *text);
        }
        (void)platform::DeleteFile(order);
    }
    void OnShutdown() override {
        if (HasOption(GetCommandLine(), "hanging_end")) resolver_.Stop();
    }
    std::string GetUtilityWindowNames() override { return GetUniqueName(); }
    int GetSampleRate() override { return 48000; }

private:
    struct CHangingWork : CSimpleThreadHandler {
        void ThreadProc(CSimpleThread&) override { platform::SleepMs(3600000); }
    };

    CNfParameter* level_ = nullptr;
    CHangingWork work_;
    CSimpleThread resolver_{"CTestHost::resolver", &work_};
};

}  // namespace

int main() {
    CTestHost host;
    host.SetDescription({"TestHost", "Test Host Service", "1.2"});
    const std::vector<std::string> arguments = platform::CurrentArguments();
    const std::string commandLine = JoinCommandLine(arguments);
    platform::SetHeldKeys({.control = HasOption(commandLine, "hold_ctrl"), .alt = HasOption(commandLine, "hold_alt")});
    return HasOption(commandLine, "app") ? host.EntryPointRecovery(commandLine) : host.ServiceCmdLineMain(arguments);
}
