#include "nfprocbase/NfProcBase.h"

#include "newframeworklib/NfLog.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/logs/PreinitLog.h"
#include "nfcommonlib/net/TcpConsole.h"
#include "nfcommonlib/system/settings/RegistryHandler.h"
#include "nfcommonlib/system/settings/SettingsFile.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/text/TimeTexts.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfprocbase/audio/NfPbAudioList.h"
#include "nfprocbase/life/HomePlace.h"
#include "nftcp/web/NfHttp.h"
#include "platform/files/File.h"

namespace {

std::atomic<CNfProcBase*> theProcBase{nullptr};

void LogOfObjectModel(LogLevel level, const char* text) {
    if (CNfProcBase* const host = theProcBase) host->GetLog().Log(level, "%s", text);
}

}  // namespace

CNfProcBase::CNfProcBase() : constructed_(platform::LocalTimeNow()) {
    PreinitLog("NfProcBase constructor\n");
    int32_t noLogMgr = 0;
    CRegistryHandler::ReadDwordAt(platform::RegistryRoot::LocalMachine, "SOFTWARE\\ZiVudidu", "NoLogMgr", noLogMgr);
    if (noLogMgr == 0) logMgr_ = std::make_unique<CLogMgr>();
    for (const PipelineInterfaceClass& interfaceClass : kPipelineClasses) {
        pipelineDevices_.push_back(OpenPipelineDevice(interfaceClass));
    }
    process_.setup = &setup_;
    process_.hooks = this;
    process_.log = &log_;
    theProcBase = this;
    SetNfLogSink(LogOfObjectModel);
}

CNfProcBase::~CNfProcBase() {
    log_.Log(kLogDebug, "-------------------- Procbase Destructor -------------------");
    GetFreezeTerminate().Stop();
    GetFreezeTerminate().SetCallback(nullptr);
    SetNfLogSink(nullptr);
    theProcBase = nullptr;
    if (GetLogMgr() == logMgr_.get()) SetGlobalLogMgr(nullptr);
    log_ = eventLog_ = debugLog_ = {};
    logMgr_.reset();
    DebugPrintf("~CNfProcBase() exiting\n");
}

CNfProcBase* CNfProcBase::Get() {
    return theProcBase;
}

int CNfProcBase::GetCfgInt(const char* key, int defaultValue) const {
    return config_ ? config_->GetCfgInt(key, defaultValue) : defaultValue;
}

std::string CNfProcBase::GetCfgString(const char* key, const std::string& defaultText) const {
    return config_ ? config_->GetCfgString(key, defaultText) : defaultText;
}

int CNfProcBase::ReadMasterIniInt(const char* key, int defaultValue) const {
    return ReadIniInt(defaultValue, GetMasterIniSection(), key);
}

std::string CNfProcBase::ReadMasterIniString(const char* key, const std::string& defaultText) const {
    return ReadIniString(defaultText, GetMasterIniSection(), key);
}

std::string CNfProcBase::GetVolatileRegistryKey() const {
    return "SOFTWARE\\NfVolatile\\" + MakeSafeFileName(setup_.productName.GetIdentifier()) + "_" + process_.uniqueName;
}

std::string CNfProcBase::GetProgramBaseName() {
    return ProgramBaseName(platform::ProgramPath());
}

void CNfProcBase::CreateGlobalTcpConsole() {
    constexpr int kPort = 3270;
    if (!console_.IsRunning()) console_.Start(kPort, "NfProcBase_TcpDebugConsoleGlobal");
}

bool CNfProcBase::IsUptimeAtLeast(uint32_t ms, uint32_t& remainingMs) {
    return uptime_.IsAtLeast(platform::TickCount(), ms, remainingMs);
}
