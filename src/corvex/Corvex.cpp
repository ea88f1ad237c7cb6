#include "corvex/Corvex.h"

#include <utility>

#include "corvex/CorvexChannels.h"
#include "corvex/CorvexConfigPage.h"
#include "corvex/CorvexPictures.h"
#include "corvex/HelpTexts.h"
#include "corvex/RemoteGui.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/tree/base/NfProductInfo.h"
#include "newframeworklib/vis/meters/NfVisMeters.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/net/TcpThrottle.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/system/settings/RegistryHandler.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/ServerThreadSettings.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nfcommonlib/timers/MultimediaTimer.h"
#include "nfprocbase/NfPbUpkeep.h"
#include "nfprocbase/audio/NfPbAudioList.h"
#include "nfprocbase/audio/device/NfPbAudioASIO.h"
#include "nfprocbase/remote/NfPbRemoteControl.h"
#include "nfprocbase/time/NfProcBaseTimeDate.h"
#include "platform/system/Installation.h"
#include "platform/system/Process.h"
#include "platform/system/SystemInfo.h"
#include "platform/text/Console.h"
#include "platform/threads/Thread.h"

CCorvex::CCorvex() {
    constexpr int kLeastBytes = 512, kPieceBytes = 16384;
    constexpr uint32_t kWaitMs = 1;
    SetTcpThrottle(&audioRests_, kLeastBytes, kPieceBytes, kWaitMs, true);
}

CCorvex::~CCorvex() {
    SetTcpThrottle(nullptr, 0, 0, 0, false);
}

bool CCorvex::SetupProcBase(CNfProcBaseInitStruct& setup) {
    setup.productName = MakeTitle("Corvex", "corvex");
    setup.identityName = "Corvex";
    setup.version = kCorvexVersion;
    setup.configRemotePort = 7301;
    setup.outboundConnectionCount = 3;
    setup.recoveryAllowed = true;
    setup.offerLogDownload = true;
    setup.showSoftwareUpdatePlaceholder = true;  // only a front panel shows it
    setup.configModeAllowed = false;             // a station is on the air whatever has become of its settings
    setup.ioStatusWithMonitorOut = false;
    setup.cpuCoreThresholdA = 75;
    setup.cpuCoreThresholdB = 90;
    int32_t hasProcessorCard = 0;
    CRegistryHandler::ReadDwordAt(platform::RegistryRoot::LocalMachine, "SOFTWARE\\ZiVudidu", "HasQM424",
                                  hasProcessorCard);
    setup.createQm424Card = hasProcessorCard != 0;
    if (platform::ReadWriteFilterState() != platform::WriteFilterState::Disabled) {
        instance_ = std::make_unique<CCorvexInst>();
    }
    return true;
}

bool CCorvex::GetPreInitTimeDate(PreInitTimeDateRecord& record) {
    record.section = "Sys: system_config";
    record.setUtc = platform::ReadWriteFilterState() == platform::WriteFilterState::Disabled;
    return true;
}

void CCorvex::OnLogManagerSettings(CLogMgrConfig& settings) {
    for (const char* const name : {"ASIO", "Pellux", "StreamRecv", "Tamberlink", "Rivermax", serialcommdev::kCardLog,
                                   kFailedChecksLog}) {  // Pellux: stereo generator
        CLogMgrSettings log;
        log.name = name;
        settings.logs.push_back(log);
    }
}

// --- Configuration ---

bool CCorvex::OpenCfgOptionFile() {
    (void)CNfProcBase::OpenCfgOptionFile();  // without one everything has its default
    CDeviceChoice::Wishes wishes;
    wishes.device = GetOptionString(GetCommandLine(), "device");
    if (const int output = GetOptionInt(GetCommandLine(), "composite_output", -1); output >= 0) {
        wishes.compositeOutput = output;
    }
    deviceChoice_.Apply(*GetConfig().GetOptionFile(), wishes, CAsio::GetDriverNames());
    return true;
}

void CCorvex::OnAudioListCreated(CNfPbAudioList& list, int /*instance*/) {
    AddCorvexChannels(list);
    auto device = std::make_unique<CNfPbAudioASIO>(*this, CNfPbAudioSetup{.title = MakeTitle("ASIO"),
                                                                          .keyPrefix = "asio",
                                                                          .lowestOwnRate = kLowestCompositeRateHz,
                                                                          .isMaster = true,
                                                                          .is24Bit = true,
                                                                          .offersClockSource = true});
    CCorvexHwWatchdog::TuneDevice(*device);  // its status lines are declared before its first start
    list.AddDevice(std::move(device));
    if (instance_) instance_->SetChannels(list);
}

void CCorvex::DeclareProductConfigParameters(CNfBuilder& config, CNfParameterCallback& owner) {
    constexpr int kInEveryPageHeader = 1001;
    DeclareCorvexConfigPage(config, owner);
    config.AddParameter(CreateApplyConfigParameter())->priority = kInEveryPageHeader;
    hwWatchdog_.GetCard().DeclareConfig(config);
    AddConfigHelpTexts(config);
}

void CCorvex::OnAfterDeviceConfig(CNfBuilder& /*config*/, CNfParameterCallback& /*owner*/) {
    deviceChoice_.RemoveStandIn();
}

// --- Tree ---

void CCorvex::OnProductInfo(CNfProductInfo& info) {
    info.modelTitle = MakeTitle("Corvex");
    CRemoteView::DescribeProduct(info);
}

bool CCorvex::OnInitFramework(CNfBuilder& tree, std::string& /*errorText*/) {
    deviceAtStart_ = GetCfgString("asio_device", "");
    // With four cores, core 1 is the audio driver's.
    const bool hasFour = platform::ProcessorCount() == 4;
    CNfPbAudioASIO::SetThreadTuning(hasFour && platform::IsRealtimeProcess() ? 7 : 0, hasFour ? 2 : 0);
    // Engines in consoles often run side by side. Their audio threads share a core well, with an eighth of it each, but
    // the rest would crowd onto the same three.
    const bool pinsThreads = platform::ProcessorCount() >= 4 && !IsCommandLineTest();
    if (pinsThreads && hasFour) KeepOthersOnFirstCore();
    const CCorvexInst::Setup setup{.sampleRate = FindProgrammeRate(),
                                   .webPort = GetCfgInt("http_port", GetSetup().httpPort),
                                   .pinsThreads = pinsThreads,
                                   .hasConsole = IsCommandLineTest(),
                                   .hasSoundCard = deviceChoice_.HasFoundCard(),
                                   .homeFolder = GetHomeFolder(),
                                   .playback = {.libraryFolder = GetCfgString("playback_folder", ""),
                                                .ftpPassword = GetCfgString("ftp_password", ""),
                                                .logFolder = GetHomeFolder() + "log",
                                                .dumpFolder = GetHomeFolder() + "dump"},
                                   .hasAudioOverIp = GetCfgInt("audio_over_ip", 0) != 0,
                                   .hasNetworkInputs = GetCfgInt("network_inputs", 0) != 0,
                                   .saveSettings = [this] { (void)SaveState(); }};
    // First, since it names the monitors' audio sets, and the section in which GUIs keep their displays.
    tree.NeedLists(0, MakeTitle("Corvex", "corvex"));
    if (instance_) instance_->OnInitFramework(tree, setup);
    DeclareSystem(tree);
    if (instance_) instance_->GetAutomation().Declare(tree, GetHttp(), GetHomeFolder());
    AddProductPictures(tree);
    remoteView_.Declare(tree);
    return true;
}

// Of four: 1 is the audio driver's, 2 and 3 belong to the generator's workers.
void CCorvex::KeepOthersOnFirstCore() {
    constexpr uint64_t kOthersMask = 1;
    constexpr int kTimerPriority = 6, kIdlePriority = -15;
    SetDefaultThreadAffinity(kOthersMask);
    CSimpleThreadManager::Get().ApplyDefaultAffinity();
    CTimerManager& timers = CTimerManager::Get();
    timers.SetDefaultAffinity(kOthersMask);
    timers.ApplyDefaultAffinity();
    if (!platform::IsRealtimeProcess()) return;
    timers.SetThreadPriorityCode(kTimerPriority);
    serverThreadSettings.networkPriority = serverThreadSettings.transportPriority = kIdlePriority;
    serverThreadSettings.compression = false;
}

// The clock of the sound card counts. Many follow that of the studio, whatever is chosen here.
int CCorvex::FindProgrammeRate() {
    int rate = GetCfgInt("asio_samplerate", 48000);
    for (CNfPbAudioList* const list : GetAudioLists()) {
        for (const CNfPbAudio* const device : list->GetDevices()) {
            if (device->IsMaster() && device->GetBufferSize() > 0) rate = device->GetOwnerRate();
        }
    }
    return rate == 44100 ? 44100 : 48000;
}

// Its settings stand in the section "Sys: system_config", where tools look for them.
void CCorvex::DeclareSystem(CNfBuilder& tree) {
    CNfBuilderContext context = tree.GetContext();
    context.instance++;
    context.core = 0;
    context.instanceTitle = MakeTitle("System|Sys", "Sys");
    context.coreTitle = MakeTitle("System Configuration|Sys Config", "system_config");
    tree.SetContext(context);
    GetSystemInfo().DeclareSystemInfo(tree);
    CreateTimeDate({.useSubPages = true});
    tree.SetGroupTitle(MakeTitle("Front Panel|Panel"), "front_panel");
    tree.AddParameter(GetSystemInfo().CreatePanelMonitorPower(tree, false));
    if (instance_) instance_->GetMonitors().AddTo(GetSystemInfo());
    GetSystemInfo().DeclareMonitorOutStatus(tree);
    GetRemoteControl().DeclareOutboundConnections(tree);
    GetAccess().DeclarePasswords(tree);
    GetAccess().DeclareHttpAccess(tree, GetHttp());
    DeclareUpkeep(tree);
    if (instance_) {
        hwWatchdog_.GetCard().DeclareStatus(tree);
        calibration_.Declare(tree, *GetAudioLists().front());
        instance_->GetMonitoring().Declare(tree, GetStatus(), GetHttp(), GetCfgString("snmpd_conf_path", ""));
    }

    context.core++;
    context.coreTitle = MakeTitle("Status", "status");
    tree.SetContext(context);
    tree.SetGroupTitle(MakeTitle("Status"), "status");
    GetStatus().AddToTree(tree);
}

// Right after the web pages' whitelist, which is the UDP port's too.
void CCorvex::DeclareUpkeep(CNfBuilder& tree) {
    CNfPbUpkeep& upkeep = GetUpkeep();
    if (GetCfgInt("udp_port", 0) != 0 && !upkeep.DeclareUdpPort(tree)) {
        const std::string fault = FormatString("UDP port %i cannot be opened", CNfUDP::kDefaultPort);
        GetLog().Log(kLogError, "%s", fault.c_str());
        GetStatus().AddFault(fault);
    }
    upkeep.DeclareBackup(tree);
    if (GetCfgInt("update_from_gui", 0) != 0)
        SetGlobalGrayCondition(NfGray::NotEqual, upkeep.DeclareUpdate(tree, {}), 0);
    upkeep.DeclareNetwork(tree);
}

// What the unit is called everywhere, where an operator looks first.
void CCorvex::OnSystemInfoBegin(int /*itemsPerColumn*/) {
    if (!instance_) return;
    CNfParameter* const location = instance_->GetMonitoring().DeclareLocation(*GetBuilder());
    GetBuilder()->splitter.Add(location);
}

void CCorvex::OnSystemInfoAfterRam() {
    hwMonitor_.Declare(*GetBuilder(), platform::ListSensors());
}

void CCorvex::OnSystemInfoEnd() {
    if (instance_) instance_->GetLeds().DeclareStatus(*GetBuilder());
}

void CCorvex::OnSystemInfoAfterBuildTime() {
    if (instance_) instance_->GetStatus().DeclareSystemInfo(*GetBuilder());
}

void CCorvex::OnIoStatusDeclared() {
    if (instance_) instance_->GetStatus().DeclareIoStatus(*GetBuilder());
}

void CCorvex::OnSystemInfoAfterHost() {
    std::vector<CNfPbAudio*> devices;
    for (CNfPbAudioList* const list : GetAudioLists()) {
        devices.insert(devices.end(), list->GetDevices().begin(), list->GetDevices().end());
    }
    const CNfTitle page = GetBuilder()->groupTitle;
    GetSystemInfo().DeclareIoStatus(*GetBuilder(), devices, {.keepTitle = true});
    GetBuilder()->groupTitle = page;  // with its key, for the lines that still follow
}

void CCorvex::OnHttpOptions(CNfHttpOptions& options) {
    options.shimCallback = this;
    OfferRemoteGui(options);
    CCorvexMonitoring::OfferMib(options);
}

void CCorvex::OnHttpWhitelistChanged(const CIpWhitelist& list) {
    if (instance_) instance_->GetPlayback().SetWhitelist(list);
}

// Automation systems of older installations know the RDS parameters by this address.
void CCorvex::NfHttp_ShimPath(CNfHttp& /*front*/, std::string& path, const std::string& /*hostPrefix*/) {
    constexpr std::string_view kOld = "/fm/rds/";
    if (path.starts_with(kOld)) path.replace(0, kOld.size(), "/CVX/rds/");
}

void CCorvex::PreFinalize(CNfBuilder& tree) {
    AddHelpTexts(tree);  // only now, since the host declares the processor card last
    if (instance_) instance_->GetMonitoring().WatchAlarms();
}

void CCorvex::PostFinalize(CNfBuilder& tree) {
    calibration_.Load(GetHomeFolder());
    if (instance_) instance_->GetLeds().Start(tree);
    if (instance_) instance_->StartThreads();
}

void CCorvex::OnMaintenanceTimer(int intervalMs) {
    LookAfterAppliance(intervalMs);
    if (!instance_) return;
    if (intervalMs == 250) {
        const bool needsRestart = instance_->NeedsRestart();  // asked first, so that the status has told why
        instance_->UpdateStatus(IsAudioExpected());
        GetStatus().SetOffAir(instance_->GetStatus().GetOffAirText());
        RestMeters(!instance_->GetStatus().HasProgramme());
        instance_->GetSonaplex().FollowNetwork(GetUpkeep().GetAudioNetwork());
        if (needsRestart) RestartAtNewRate();
    }
    if (intervalMs == 1000) instance_->OnSecond();
}

void CCorvex::RestMeters(bool on) {
    for (int i = 0; i < GetBuilder()->GetVisCount(); ++i) {
        if (auto* const meters = dynamic_cast<CNfVisMeters*>(GetBuilder()->GetVis(i))) meters->SetAtRest(on);
    }
}

void CCorvex::LookAfterAppliance(int intervalMs) {
    if (intervalMs == 2000) hwMonitor_.Update();
    if (!instance_) return;
    if (CManagementCard& card = hwWatchdog_.GetCard(); intervalMs == 100 && card.IsRunning()) {
        card.Maintain();
        auto& gpio = instance_->GetAutomation().GetGpio();
        const auto inputs = card.ExchangeContacts(static_cast<uint8_t>(gpio.GetLocalGpoBits()));
        if (inputs) gpio.SetLocalGpiBits(*inputs);
    }
    if (intervalMs == 500) {
        instance_->UpdateLeds();
        calibration_.SaveChanges();
    }
    if (intervalMs == 2000) instance_->GetLeds().UpdateStatus();
}

// Every filter and the generator's carriers are made for one rate. Also in a console: main starts the program again.
void CCorvex::RestartAtNewRate() {
    if (std::exchange(isRestarting_, true)) return;
    GetEventLog().Log(kLogWarning, "Restarting at the sound device's new rate");
    RestartOnPurpose();
}

void CCorvex::OnHttpStatusOptions(CNfPbHttpStatusSetup& setup) {
    if (!instance_) return;
    setup.extraItems = instance_->GetMainStatusItems();
    setup.alarms = &instance_->GetMonitoring();
}

// The servers have taken the next free ports. Where operators look for them, somebody else may be waiting for
// passwords.
void CCorvex::AddTakenPorts(std::vector<std::string>& faults) {
    const CNfProcBaseInitStruct& setup = GetSetup();
    const struct {
        const char* name;
        int wanted, port;
    } ports[] = {
        {"Remote", GetCfgInt("remote_port", setup.remotePort), GetRemoteControl().GetServer().GetPort()},
        {"Configuration", GetCfgInt("config_remote_port", setup.configRemotePort),
         GetRemoteControl().GetConfigServer().GetPort()},
        {"Web", GetCfgInt("http_port", setup.httpPort), GetHttp() ? GetHttp()->GetPort() : 0},
    };
    for (const auto& [name, wanted, port] : ports) {
        if (port != 0 && port != wanted) {
            faults.push_back(FormatString("%s port %i is taken, %i is used", name, wanted, port));
        }
    }
}

// The engine is on the air all the same, but not as its operator has set it up.
void CCorvex::ShowStartFaults(const std::string& ftpFault) {
    std::vector<std::string> faults = GetRemoteControl().GetFaults();
    if (!ftpFault.empty()) faults.push_back(ftpFault);
    for (const std::string& file : GetConfig().GetDamagedFiles()) {
        faults.push_back("Settings file damaged, defaults in use: " + file);
    }
    if (GetHttp() && GetHttp()->GetPort() == 0) {
        faults.push_back(FormatString("Web port %i cannot be opened", GetCfgInt("http_port", GetSetup().httpPort)));
    }
    if (platform::IsInstalled() && IsStartedByService() && !IsCommandLineTest()) AddTakenPorts(faults);
    CCorvexNotices notices;
    notices.Open(IsCommandLineTest());
    for (const std::string& fault : faults) {
        GetStatus().AddFault(fault);
        notices.Tell(kLogError, fault);
    }
}

void CCorvex::OnProcBaseInitDone() {
    ShowStartFaults(instance_ ? instance_->GetPlayback().StartServing(GetHttp()) : "");
    if (!instance_) {
        constexpr char kReason[] = "No audio while the write filter is off";
        GetEventLog().Log(kLogWarning, "%s", kReason);
        GetStatus().SetOffAir(kReason);
    }
    if (IsStartedByService()) GetEventLog().Log(kLogInfo, "Init Complete");
    if (IsCommandLineTest()) {
        platform::WriteConsole(
            FormatString("Remote control: port %i, configuration: port %i\n", GetRemoteControl().GetServer().GetPort(),
                         GetRemoteControl().GetConfigServer().GetPort()),
            platform::ConsoleStream::Output);
    }
    if (IsStartedByService() || IsCommandLineTest())
        LaunchRemoteGui(GetCommandLine(), GetRemoteControl().GetServer().GetPort(), GetEventLog());
    const int webPort = GetHttp() ? GetHttp()->GetPort() : 0;
    if (webPort == 0) return;
    if (instance_) instance_->SetWebPort(webPort);
    if (IsCommandLineTest()) {
        platform::WriteConsole(FormatString("Status page: http://localhost:%i/status?refresh=15\n"
                                            "All settings: http://localhost:%i/parameter\n",
                                            webPort, webPort),
                               platform::ConsoleStream::Output);
    }
}

// As at the end of main, which is not reached.
std::function<void()> CCorvex::GetForcedEnd(int exitStatus) {
    const auto end = CNfProcBase::GetForcedEnd(exitStatus);
    if (exitStatus != ServiceStatus::kRestart || !IsCommandLineTest()) return end;
    return [end, overruled = FindOverruledOptions()] {
        platform::StartThisProgramAgain(overruled);
        end();
    };
}

// --- Audio ---

int CCorvex::GetSampleRate() {
    return instance_ ? instance_->GetRate() : 48000;
}

bool CCorvex::ProductStartAudio() {
    if (instance_) hwWatchdog_.Start();
    return true;
}

bool CCorvex::ProductStopAudio() {
    hwWatchdog_.Stop();
    return true;
}

void CCorvex::OnDeviceBlock(CNfPbAudio& device, int32_t* const* channels, int frames) {
    audioRests_.Reset();
    if (instance_) instance_->OnDeviceBlock(device, channels, frames);
}

void CCorvex::OnBlockEnd(CNfPbAudio& /*device*/, int /*frames*/) {
    audioRests_.Set();
    if (instance_) instance_->OnBlockEnd();
}

void CCorvex::OnDeviceRestart(CNfPbAudio& device) {
    CCorvexHwWatchdog::TuneDevice(device);
    if (instance_) instance_->OnDeviceRestart(device);
}

// --- End ---

void CCorvex::OnPowerOff() {
    if (instance_) instance_->GetLeds().ClearLeds();
}

std::vector<std::string> CCorvex::FindOverruledOptions() const {
    if (GetCfgString("asio_device", "") == deviceAtStart_) return {};
    return {"device=", "composite_output="};
}

void CCorvex::OnBeforeQuit() {
    overruledOptions_ = FindOverruledOptions();
}

void CCorvex::OnPrimeKill() {
    if (instance_) instance_->RequestStop();
}

void CCorvex::OnShutdown() {
    calibration_.SaveChanges();
    if (instance_) instance_->OnShutdown();
}

// The tree refers to what belongs to the instance until it is gone itself.
void CCorvex::OnAfterQuit() {
    instance_.reset();
}
