#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "corvex/CorvexHwWatchdog.h"
#include "corvex/CorvexInst.h"
#include "corvex/DeviceChoice.h"
#include "corvex/RemoteView.h"
#include "corvex/appliance/CorvexCalibration.h"
#include "corvex/appliance/CorvexHwMonitor.h"
#include "nfprocbase/NfProcBase.h"
#include "nftcpweb/NfHttp.h"
#include "platform/threads/Event.h"

inline constexpr char kCorvexVersion[] = CORVEX_VERSION;  // of the top CMakeLists.txt

// The engine: the process host with what is this product's own.
class CCorvex final : public CNfProcBase, private CNfHttpShimCallback {
public:
    CCorvex();
    ~CCorvex() override;

    bool SetupProcBase(CNfProcBaseInitStruct& setup) override;
    bool GetPreInitTimeDate(PreInitTimeDateRecord& record) override;
    std::string GetConsoleName() override { return "Corvex"; }
    std::string GetUtilityWindowNames() override { return "Corvex utility window"; }
    void OnLogManagerSettings(CLogMgrConfig& settings) override;

    bool OpenCfgOptionFile() override;
    void OnAudioListCreated(CNfPbAudioList& list, int instance) override;
    void DeclareProductConfigParameters(CNfBuilder& config, CNfParameterCallback& owner) override;
    void OnAfterDeviceConfig(CNfBuilder& config, CNfParameterCallback& owner) override;

    void OnProductInfo(CNfProductInfo& info) override;
    bool OnInitFramework(CNfBuilder& tree, std::string& errorText) override;
    void OnSystemInfoBegin(int itemsPerColumn) override;
    void OnSystemInfoAfterRam() override;
    void OnSystemInfoEnd() override;
    void OnSystemInfoAfterBuildTime() override;
    void OnSystemInfoAfterHost() override;
    void OnIoStatusDeclared() override;
    void OnHttpOptions(CNfHttpOptions& options) override;
    void OnHttpWhitelistChanged(const CIpWhitelist& list) override;
    void OnProcBaseInitDone() override;

    void PreFinalize(CNfBuilder& tree) override;
    void PostFinalize(CNfBuilder& tree) override;
    int GetShortestTickMs() override { return 100; }
    void OnMaintenanceTimer(int intervalMs) override;
    void OnHttpStatusOptions(CNfPbHttpStatusSetup& setup) override;

    int GetSampleRate() override;
    bool IsAudioStartAllowed() override { return instance_ != nullptr; }
    bool IsAudioExpected() override { return instance_ && CNfProcBase::IsAudioExpected(); }
    std::string DescribeAudio() override { return instance_ ? instance_->GetStatus().Describe() : ""; }
    bool ProductStartAudio() override;
    bool ProductStopAudio() override;
    void OnDeviceBlock(CNfPbAudio& device, int32_t* const* channels, int frames) override;
    void OnBlockEnd(CNfPbAudio& device, int frames) override;
    void OnDeviceRestart(CNfPbAudio& device) override;

    void OnPowerOff() override;
    std::function<void()> GetForcedEnd(int exitStatus) override;
    void OnFreezeTerminate() override { hwWatchdog_.GetCard().BypassNow(); }
    void OnBeforeQuit() override;
    void OnPrimeKill() override;
    void OnShutdown() override;
    void OnAfterQuit() override;
    // The beginnings of options that a restart must not repeat, since the operator has chosen otherwise meanwhile.
    const std::vector<std::string>& GetOverruledOptions() const { return overruledOptions_; }

private:
    static void KeepOthersOnFirstCore();
    int FindProgrammeRate();
    std::vector<std::string> FindOverruledOptions() const;
    void RestMeters(bool on);
    void LookAfterAppliance(int intervalMs);
    void RestartAtNewRate();
    void AddTakenPorts(std::vector<std::string>& faults);
    void ShowStartFaults(const std::string& ftpFault);
    void DeclareSystem(CNfBuilder& tree);
    void DeclareUpkeep(CNfBuilder& tree);
    void NfHttp_ShimPath(CNfHttp& front, std::string& path, const std::string& hostPrefix) override;

    std::unique_ptr<CCorvexInst> instance_;  // null in maintenance mode: the system disk takes changes, audio rests
    CRemoteView remoteView_;
    CDeviceChoice deviceChoice_;
    std::string deviceAtStart_;
    std::vector<std::string> overruledOptions_;
    CCorvexCalibration calibration_;
    CCorvexHwMonitor hwMonitor_;
    CCorvexHwWatchdog hwWatchdog_{*this};
    bool isRestarting_ = false;                                       // of the maintenance timers
    platform::CEvent audioRests_{platform::ResetMode::Manual, true};  // between two blocks
};
