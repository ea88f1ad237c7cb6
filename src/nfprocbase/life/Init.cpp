// Builds the framework of a running engine: tree, settings, the product's blocks, audio, timers and servers.

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/system/machine/SystemFacilities.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfprocbase/NfProcBase.h"
#include "nfprocbase/audio/NfPbAudioList.h"
#include "nftcp/web/NfHttp.h"
#include "platform/system/UserAccounts.h"

bool CNfProcBase::ProcBaseInit() {
    if (startedByService_) setup_.appModeOption = false;
    builder_ = std::make_unique<CNfBuilder>();
    pages_ = std::make_unique<Pages>(*this);
    SetUpProductInfo();
    const std::string settingsName = process_.uniqueName + " - " + setup_.settingsCategory + ".ini";
    builder_->primaryFile = config_->OpenSettingsFile(settingsName, false);
    builder_->primaryFile->Load();
    config_->SetMainBuilder(builder_.get());

    LogStep("PBI: StatusInit");
    pages_->status.Start(*this, setup_.version, process_.homeFolder);
    for (const auto& list : audioLists_) OnStatusInit(*builder_, *list);
    if (setup_.httpPort != 0 && GetCfgInt("http_port", setup_.httpPort) != 0) {
        LogStep("PBI: NewHTTP");
        http_ = std::make_unique<CNfHttp>();
    }

    LogStep("PBI: OnInitFramework");
    std::string errorText;
    if (!OnInitFramework(*builder_, errorText)) {
        log_.Log(kLogError, "OnInitFramework error: %s", errorText.c_str());
        AbandonStart();
        return false;
    }
    LogStep("PBI: OnInitFramework done.");
    ApplyGlobalGrayCondition();
    builder_->logClient = &log_;
    LogStep("PBI: PreFinalize");
    PreFinalize(*builder_);
    LogStep("PBI: Finalize");
    builder_->usesVisualisation = UsesVisTimer();
    builder_->Finalize();
    pages_->access.ApplyLevelAccessFiles(*builder_);
    if (http_) pages_->access.ApplyHttpAccessFile(*builder_);
    LogStep("PBI: PostFinalize");
    uptime_.Start(platform::TickCount());
    PostFinalize(*builder_);
    uptime_.Start(platform::TickCount());
    OnFinalized();

    LogStep("PBI: StartAudio");
    if (!ProductStartAudio() && IsAudioStartAllowed()) StartAudio();
    CreateIpc();
    LogStep("PBI: StartTimers");
    if (UsesUtilityTimers()) StartUtilityTimers();
    OnStartTimers(*builder_);
    if (http_) InitHttp();
    if (setup_.freezeWatchdog) {
        LogStep("PBI: Starting FreezeTerminate");
        StartFreezeWatchdog();
    }
    LogStep("PBI: done");
    OnProcBaseInitDone();
    return true;
}

void CNfProcBase::SetUpProductInfo() {
    CNfProductInfo info;
    info.productName = setup_.productName;
    info.identityName = setup_.identityName;
    info.version = setup_.version;
    info.productCode = setup_.productCode;
    info.productInfoValue = setup_.productInfoValue;
    info.hostName = process_.hostInfo.hostName;
    info.mainAdapterText = process_.hostInfo.mainAdapter;
    info.audioAdapterText = process_.hostInfo.audioAdapter;
    const std::pair<bool, uint32_t> flags[] = {{setup_.productInfoFlagA, NfProduct::FlagA},
                                               {setup_.productInfoFlagB, NfProduct::FlagB},
                                               {setup_.productInfoFlagC, NfProduct::FlagC},
                                               {setup_.productInfoFlagD, NfProduct::FlagD},
                                               {startedByService_, NfProduct::Service}};
    for (const auto& [isSet, flag] : flags) {
        if (isSet) info.flags |= flag;
    }
    OnProductInfo(info);
    pages_->access.ReadCustomAccessLevels(info);
    builder_->SetProductInfo(info);
    log_.Log(kLogInfo, "CNfProductInfo initialized.");

    LogToAll(logMgr_.get(), kLogInfo, "Product: %s version %s %s (%s) - host %s - compiled %s",
             setup_.productName.GetLongestText().c_str(), setup_.version.c_str(), info.platformText.c_str(),
             startedByService_ ? "svc" : "app", info.hostName.c_str(), GetBuildTimeText().GetLongestText().c_str());
    log_.Log(kLogInfo, "Host...: %s", info.hostName.c_str());
    log_.Log(kLogInfo, "User...: %s", platform::CurrentUserName().c_str());
}

void CNfProcBase::InitHttp() {
    LogStep("PBI: InitHTTP");
    CNfHttpOptions options;
    options.port = GetCfgInt("http_port", setup_.httpPort);
    options.objectMgr = builder_.get();
    options.domain = MakeSafeFileName(setup_.productName.GetLongestText());
    options.whitelistOn = setup_.httpWhitelistSize != 0;
    options.levelMask = setup_.httpOptionB;
    options.shimCallback = setup_.httpOptionA;
    OnHttpOptions(options);
    if (!http_->Init(options)) {
        log_.Log(kLogError, "No web pages: port %i and those after it are in use", options.port);
    }
    http_->RegisterCustomHandler(&pages_->startupLog);
    if (setup_.httpStatusPage) {
        CNfPbHttpStatusSetup status;
        status.http = http_.get();
        status.objectMgr = builder_.get();
        status.status = &pages_->status;
        OnHttpStatusOptions(status);
        pages_->statusPage.Init(status);
    }
    pages_->access.ShowHttpPort(http_->GetPort());
}

void CNfProcBase::ApplyGlobalGrayCondition() {
    const auto& [op, source, value, expression, sourceIndex] = globalGrayCondition_;
    if (!source) return;
    for (int i = 0; i < builder_->GetParameterCount(); ++i) {
        CNfParameter* const parameter = builder_->GetParameter(i);
        if (parameter && parameter != source && parameter->controlType != nftext) {
            parameter->AddAutoGrayCondition(op, source, value);
        }
    }
}

void CNfProcBase::StartFreezeWatchdog() {
    const std::string program = GetFileNamePart(platform::ProgramPath());
    GetFreezeTerminate().Start({.threadStopLimitMs = 5000,
                                .threadStallLimitMs = 5000,
                                .lockWaitLimitMs = 5000,
                                .gracePeriodMs = 60000,
                                .logFile = GetDumpFolder() + StripExtension(program) + "_freeze.log.txt",
                                .callback = this});
}
