// The configuration tree: settings that belong to the computer and are read once at start.

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPresetManager.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfprocbase/NfProcBase.h"
#include "nfprocbase/audio/NfPbAudio.h"
#include "nfprocbase/audio/NfPbAudioList.h"
#include "platform/Clock.h"
#include "platform/File.h"

bool CNfProcBase::CreateNfCfg() {
    configBuilder_ = std::make_unique<CNfBuilder>();
    const bool wasRead = OpenCfgOptionFile();
    configBuilder_->primaryFile = optionFile_;
    OnConfigTreeStart(*configBuilder_);
    CreateAudioListsPerInstance(*optionFile_);

    CNfBuilderContext context = configBuilder_->GetContext();
    context.instanceTitle = setup_.instanceTitle;
    context.instance = context.core = 0;
    context.coreTitle = MakeTitle("Settings", "settings");
    configBuilder_->SetContext(context);
    DeclareConfigMenu(*configBuilder_);
    DeclareProductConfigParameters(*configBuilder_, *this);
    for (const auto& list : audioLists_) {
        context.core++;
        context.coreTitle = setup_.audioDevicesTitle;
        configBuilder_->SetContext(context);
        for (CNfPbAudio* const device : list->GetDevices()) device->AddParametersTo(*configBuilder_);
    }
    configBuilder_->usesVisualisation = false;
    configBuilder_->Finalize();
    return wasRead;
}

bool CNfProcBase::OpenCfgOptionFile() {
    optionFile_ = OpenSettingsFile(place_.uniqueName + " - " + setup_.optionsFileName, true);
    return platform::FileExists(optionFile_->GetPath());
}

bool CNfProcBase::OpenAltCfgOptionFile() {
    return true;
}

CVirtualPreset_file* CNfProcBase::OpenSettingsFile(const std::string& name, bool isConfig) {
    CVirtualPreset_file* const file = (isConfig ? configFiles_ : presetFiles_)->OpenFile(name.c_str());
    file->Load();
    return file;
}

void CNfProcBase::DeclareConfigMenu(CNfBuilder& config) {
    auto* const delay = new CNfParameter(this);
    delay->key = "flush_delay";
    delay->title = MakeTitle("Auto-save after|Auto-save");
    delay->maxValue = INT32_MAX;
    delay->SetQuiet(30000);
    config.AddParameter(delay);
}

void CNfProcBase::FlushConfig(bool force) {
    const int delayMs = GetFlushDelay();
    if (delayMs == 0 && !force) return;
    const uint32_t now = platform::TickCount();
    const auto isDue = [&](uint32_t changeTick) {
        return changeTick != 0 && static_cast<int32_t>(now - changeTick) > delayMs;
    };
    if (force || isDue(builder_->GetChangeTime()) || isDue(configBuilder_->GetChangeTime()) ||
        isDue(presetFiles_->GetChangeTime()) || (configFiles_ && isDue(configFiles_->GetChangeTime()))) {
        SaveState();
    }
}

void CNfProcBase::DestroyNfCfg() {
    OnBeforeDestroyNfCfg();
    if (configBuilder_) configBuilder_->Destroy();
    configBuilder_.reset();
    DestroyAudioLists();
    optionFile_ = nullptr;
    OnAfterDestroyNfCfg();
}
