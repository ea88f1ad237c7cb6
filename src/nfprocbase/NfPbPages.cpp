#include "nfprocbase/NfPbPages.h"

#include <utility>

#include "newframeworklib/groups/NfProxyParameter.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/system/machine/SystemFacilities.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfprocbase/NfProcBaseHooks.h"
#include "nfprocbase/NfProcBaseInitStruct.h"
#include "nfprocbase/audio/device/NfPbAudioASIOList.h"
#include "nfprocbase/life/NfPbFreezeGuard.h"
#include "nfprocbase/logs/NfPbLogs.h"
#include "nfprocbase/remote/NfPbRemoteControl.h"
#include "nftcpweb/NfHttp.h"
#include "platform/system/UserAccounts.h"

CNfProductInfo CNfPbPages::MakeProductInfo(const CNfPbProcess& process) {
    const CNfProcBaseInitStruct& setup = *process.setup;
    CNfProductInfo info;
    info.productName = setup.productName;
    info.identityName = setup.identityName;
    info.version = setup.version;
    info.productCode = setup.productCode;
    info.productInfoValue = setup.productInfoValue;
    info.hostName = process.hostInfo.hostName;
    info.mainAdapterText = process.hostInfo.mainAdapter;
    info.audioAdapterText = process.hostInfo.audioAdapter;
    const std::pair<bool, uint32_t> flags[] = {{setup.productInfoFlagA, NfProduct::FlagA},
                                               {setup.productInfoFlagB, NfProduct::FlagB},
                                               {setup.productInfoFlagC, NfProduct::FlagC},
                                               {setup.productInfoFlagD, NfProduct::FlagD},
                                               {process.startedByService, NfProduct::Service}};
    for (const auto& [isSet, flag] : flags) {
        if (isSet) info.flags |= flag;
    }
    return info;
}

CNfPbPages::CNfPbPages(const CNfPbProcess& process, CNfPbLogs& logs, CNfPbRemoteControl& remote,
                       CNfParameterCallback& owner, Callbacks callbacks)
    : access(process, *this),
      systemInfo(process, status, owner),
      process_(process),
      logs_(logs),
      remote_(remote),
      callbacks_(std::move(callbacks)),
      startupLog_(process.GetTracePath()) {}

CNfPbPages::~CNfPbPages() {
    status.Stop();
}

void CNfPbPages::SetUpProductInfo(CNfBuilder& tree) {
    CNfProductInfo info = MakeProductInfo(process_);
    process_.hooks->OnProductInfo(info);
    access.ReadCustomAccessLevels(info);
    tree.SetProductInfo(info);
    logs_.startup.Log(kLogInfo, "CNfProductInfo initialized.");

    const CNfProcBaseInitStruct& setup = *process_.setup;
    LogToAllQueued(logs_.GetManager(), kLogInfo, "Product: %s version %s %s (%s) - host %s - compiled %s",
                   setup.productName.GetLongestText().c_str(), setup.version.c_str(), info.platformText.c_str(),
                   process_.startedByService ? "svc" : "app", info.hostName.c_str(),
                   GetBuildTimeText().GetLongestText().c_str());
    logs_.startup.Log(kLogInfo, "Host...: %s", info.hostName.c_str());
    logs_.startup.Log(kLogInfo, "User...: %s", platform::CurrentUserName().c_str());
}

void CNfPbPages::StartStatus() {
    logs_.LogStep("PBI: StatusInit");
    status.Start(*this, process_.setup->version, process_.homeFolder);
}

void CNfPbPages::CreateHttp(int port) {
    if (port == 0) return;
    logs_.LogStep(FormatString("PBI: NewHTTP - port %i", port).c_str());
    httpPort_ = port;
    http_ = std::make_unique<CNfHttp>();
}

void CNfPbPages::ApplyAccessFiles(CNfBuilder& tree) {
    access.ApplyLevelAccessFiles(tree);
    if (http_) access.ApplyHttpAccessFile(tree);
    for (int i = 0; i < tree.GetParameterCount(); ++i) {
        if (CNfParameter* const parameter = tree.GetParameter(i)) NfNarrowToSource(*parameter);
    }
}

void CNfPbPages::InitHttp(CNfBuilder& tree) {
    if (!http_) return;
    logs_.LogStep("PBI: InitHTTP");
    const CNfProcBaseInitStruct& setup = *process_.setup;
    CNfHttpOptions options;
    options.port = httpPort_;
    options.remoteControlPort = GetRemotePort();
    options.objectMgr = &tree;
    options.domain = MakeSafeFileName(setup.productName.GetLongestText());
    options.whitelistOn = setup.httpWhitelistSize != 0;
    options.levelMask = setup.httpOptionB;
    options.shimCallback = setup.httpOptionA;
    options.logFolder = process_.GetLogFolder();
    options.dumpFolder = process_.GetDumpFolder();
    options.devTweak = true;
    options.getAdminPassword = [this] { return access.GetAdminPassword(); };
    options.dataSources.emplace_back([product = setup.productName.GetLongestText()] {
        std::string table;
        if (CNfPbAudioASIO_List::Get().HasData()) CNfPbAudioASIO_List::Get().AppendData(product, table);
        return table;
    });
    process_.hooks->OnHttpOptions(options);
    if (!http_->Init(options)) {
        logs_.startup.Log(kLogError, "No web pages: port %i and those after it are in use", options.port);
    } else if (http_->GetPort() != options.port) {
        logs_.event.Log(kLogWarning, "The web pages are on port %i, since %i is in use", http_->GetPort(),
                        options.port);
    }
    startupPage_.Enter(http_.get(), startupLog_);
    if (setup.httpStatusPage) {
        CNfPbHttpStatusSetup page;
        page.http = http_.get();
        page.objectMgr = &tree;
        page.status = &status;
        process_.hooks->OnHttpStatusOptions(page);
        statusPage_.Init(page);
    }
    access.ShowHttpPort(http_->GetPort());
}

void CNfPbPages::RequestStop() {
    systemInfo.Wake();
    if (!http_) return;
    logs_.startup.Log(kLogDebug, "PrimeKill NfHttp");
    http_->PrimeKill();
}

void CNfPbPages::Stop() {
    if (http_) {
        logs_.startup.Log(kLogDebug, "HttpQuit");
        const CTimedOperationGuard guard("HttpQuit", 5000, 10000);
        http_->Stop();
        access.ForgetHttp();
        logs_.startup.Log(kLogDebug, "HttpQuit done");
    }
    systemInfo.Stop();
}

void CNfPbPages::LogUptime(int milestone) {
    constexpr int kLastLongText = 5;
    CStringAbbr text;
    status.FindStatusParameter("status_uptime")->GetTitleWithValue(text);
    logs_.startup.Log(kLogInfo, "%s, CPU load: %i %%, Free RAM: %u MB",
                      (milestone <= kLastLongText ? text.GetLongestText() : text.GetShortest()).c_str(),
                      status.FindStatusParameter("status_cpu")->GetValue(), static_cast<unsigned>(GetFreeMemoryMB()));
}

void CNfPbPages::OnPasswordChanged(int level, const std::string& password, const CNfParameterCallback* sender) {
    remote_.SetPassword(level, password, sender);
}

int CNfPbPages::GetRemotePort() {
    return remote_.GetServer().GetPort();
}

int CNfPbPages::GetConfigPort() {
    return remote_.GetConfigServer().GetPort();
}

int CNfPbPages::GetRemoteCount() {
    return remote_.GetServer().GetRemoteConnectionCount();
}

void CNfPbPages::OnWhitelistChanged(const CIpWhitelist& list) {
    process_.hooks->OnHttpWhitelistChanged(list);
}

std::string CNfPbPages::DescribeAudio() {
    return process_.hooks->DescribeAudio();
}

int CNfPbPages::GetLoadWarningPercent() {
    return process_.setup->statusLimitA;
}

int CNfPbPages::GetLoadAlarmPercent() {
    return process_.setup->statusLimitB;
}

int CNfPbPages::GetLeastFreeMemoryMB() {
    return process_.setup->statusLimitC;
}
