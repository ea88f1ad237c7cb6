#pragma once

#include <optional>
#include <string>
#include <vector>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPresetManager.h"
#include "nfprocbase/NfPbProcess.h"
#include "nfprocbase/NfProcBaseHooks.h"
#include "nfprocbase/NfProcBaseInitStruct.h"
#include "nfprocbase/access/NfPbAccess.h"
#include "nfprocbase/config/NfPbConfig.h"
#include "nfprocbase/status/NfPbHttpStatus.h"
#include "nfprocbase/status/NfPbSystemInfo.h"
#include "nfprocbase/status/NfProcBaseStatus.h"
#include "nftcpweb/NfHttp.h"
#include "platform/net/Socket.h"

// A small engine without sound: the blocks of the process host that an operator sees, put together as the host does.
class CDemoHost : public CNfProcBaseHooks,
                  public CNfPbConfigCallback,
                  public CNfPbAccessCallback,
                  public CNfProcBaseStatus_Interface,
                  public CNfParameterCallback {
public:
    explicit CDemoHost(const std::string& homeFolder) {
        setup.productName = MakeTitle("Corvex", "corvex");
        setup.version = "3.30.73";
        process.setup = &setup;
        process.hooks = this;
        process.homeFolder = homeFolder + "/";
        process.uniqueName = "Corvex";
        process.hostInfo.hostName = platform::HostName();
    }
    ~CDemoHost() override { Stop(); }

    void Start(int port) {
        config.emplace(process, *this, *this);
        isConfigRead = config->CreateNfCfg();
        tree.emplace();
        CNfProductInfo info;
        info.productName = setup.productName;
        info.hostName = process.hostInfo.hostName;
        info.version = setup.version;
        access.ReadCustomAccessLevels(info);
        tree->SetProductInfo(info);
        tree->primaryFile = config->OpenSettingsFile("Corvex - Processing.ini", false);
        tree->primaryFile->Load();
        status.Start(*this, setup.version, process.homeFolder);
        OnInitFramework();
        tree->usesVisualisation = false;
        tree->Finalize();
        access.ApplyLevelAccessFiles(*tree);
        access.ApplyHttpAccessFile(*tree);
        config->SetMainBuilder(&*tree);

        CNfHttpOptions options;
        options.port = port;
        options.objectMgr = &*tree;
        options.whitelistOn = true;
        isServing = http.Init(options);
        access.ShowHttpPort(http.GetPort());
        page.emplace();
        page->Init({.http = &http,
                    .objectMgr = &*tree,
                    .status = &status,
                    .extraItems = {tree->FindParameterByName("status_input")},
                    .alarms = alarms});
    }

    void Stop() {
        if (!tree) return;
        http.PrimeKill();
        systemInfo.Stop();
        (void)config->FlushConfig(true);
        page.reset();
        http.Stop();
        config->SetMainBuilder(nullptr);
        tree.reset();
        status.Stop();
        config->DestroyNfCfg();
    }

    CNfProcBaseInitStruct setup;
    CNfPbProcess process;
    CNfPbHttpStatus_Alarms* alarms = nullptr;
    int remoteCount = 0;
    bool isAudioExpected = false, isAudioRunning = false;

    std::optional<CNfPbConfig> config;
    std::optional<CNfBuilder> tree;
    CNfProcBaseStatus status;
    CNfPbAccess access{process, *this};
    CNfPbSystemInfo systemInfo{process, status, *this};
    CNfHttp http;
    std::optional<CNfPbHttpStatus> page;
    bool isConfigRead = false, isServing = false;
    std::vector<std::string> passwords;

private:
    void OnInitFramework() {
        CNfBuilderContext context = tree->GetContext();
        context.instance = context.core = 0;
        context.instanceTitle = MakeTitle("Corvex", "CVX");
        context.coreTitle = MakeTitle("Input and Output|I/O", "io");
        tree->SetContext(context);
        tree->SetGroupTitle(MakeTitle("Input"), "input");
        auto gain = CNfParameter::Create(this);
        gain->key = "input_gain_db";
        gain->title = MakeTitle("Input Gain: %.01f dB|Gain: %.01f");
        gain->dataType = nffloat;
        gain->scale = 10;
        gain->minValue = -240;
        gain->maxValue = 240;
        tree->AddParameter(std::move(gain));
        auto input = CNfParameter::Create(this);
        input->InitAsLabel("status_input");
        input->dataType = nfstring;
        input->title = MakeTitle("Input: %s");
        input->SetQuiet(std::string("AES 1"));
        tree->AddParameter(std::move(input));

        context.instance = 1;
        context.core = 0;
        context.instanceTitle = MakeTitle("System|Sys", "Sys");
        context.coreTitle = MakeTitle("System Configuration|Sys Config", "system_config");
        tree->SetContext(context);
        systemInfo.DeclareSystemInfo(*tree);
        tree->AddParameter(systemInfo.CreatePanelMonitorPower(*tree, false));
        access.DeclarePasswords(*tree);
        access.DeclareHttpAccess(*tree, &http);
        context.core = 1;
        context.coreTitle = MakeTitle("Status", "status");
        tree->SetContext(context);
        tree->SetGroupTitle(MakeTitle("Status"), "status");
        status.AddToTree(*tree);
    }

    std::optional<int> HandleCommandLine(const std::string&) override { return std::nullopt; }
    std::string GetProgramBaseName() override { return "Corvex"; }
    void CreateGlobalTcpConsole() override {}
    bool OpenCfgOptionFile() override { return config->OpenCfgOptionFile(); }
    bool OpenAltCfgOptionFile() override { return config->OpenAltCfgOptionFile(); }
    void DeclareConfigMenu(CNfBuilder& builder) override { config->DeclareConfigMenu(builder); }
    int GetSampleRate() override { return 48000; }
    void StopForUpdate() override {}

    void OnPasswordChanged(int level, const std::string& password, const CNfParameterCallback*) override {
        passwords.resize(std::max(passwords.size(), static_cast<size_t>(level) + 1));
        passwords[static_cast<size_t>(level)] = password;
    }

    int GetLoadWarningPercent() override { return setup.statusLimitA; }
    int GetLoadAlarmPercent() override { return setup.statusLimitB; }
    int GetLeastFreeMemoryMB() override { return setup.statusLimitC; }
    int GetRemotePort() override { return 0; }
    int GetConfigPort() override { return 0; }
    int GetRemoteCount() override { return remoteCount; }
    bool IsAudioExpected() override { return isAudioExpected; }
    bool IsAudioRunning() override { return isAudioRunning; }
    bool IsSavingRefused() override { return config->IsSavingRefused(); }
    std::string DescribeAudio() override { return ""; }

    void NfParameterCallback(CNfParameterCallback*, CNfParameter*, int, void*) override {}
};
