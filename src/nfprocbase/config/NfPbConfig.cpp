#include "nfprocbase/config/NfPbConfig.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/NfLog.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPresetManager.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/system/machine/NetworkAdapters.h"
#include "nfcommonlib/system/settings/SettingsFile.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfprocbase/NfProcBaseHooks.h"
#include "nfprocbase/NfProcBaseInitStruct.h"
#include "nfprocbase/audio/NfPbAudio.h"
#include "nfprocbase/audio/NfPbAudioList.h"
#include "nfprocbase/config/NfPbConfigAudio.h"
#include "platform/files/File.h"
#include "platform/threads/Clock.h"

namespace {

constexpr int kDefaultFlushDelayMs = 30000;
constexpr uint32_t kRetryMs = 30000;
constexpr int32_t kHeaderListPriority = 1000;

constexpr uint32_t kVolatileDelays = 200;  // volatile values may wait this many times as long

constexpr NfChoiceRow kGuiModes[] = {
    {"Mouse|M", 0, "mouse"},
    {"VM/Remote Desktop|VM/RDP|VM", 3, "vm-rdp"},
    {"Touch|T", 1, "touch"},
    {"Touch (with mouse)|T+M", 2, "touch+mouse"},
    {"Touch Screen (Presentation)|Touch Screen (Preso)|Touch (Preso)", 5, "preso"},
};
constexpr size_t kGuiModesWithoutTouch = 2;

constexpr NfChoiceRow kCloseChoices[] = {
    {"Run in background|Run in B/G|B/G", 0, "run_bg"},
    {"Exit", 1, "exit"},
};
constexpr NfChoiceRow kFlushDelays[] = {
    {"3 seconds|3 secs", 3000},      {"10 seconds|10 secs", 10000},   {"30 seconds|30 secs", 30000},
    {"1 minutes|1 mins", 60000},     {"5 minutes|5 mins", 300000},    {"10 minutes|10 mins", 600000},
    {"30 minutes|30 mins", 1800000}, {"60 minutes|60 mins", 3600000}, {"At Exit", 0},
};

// Names are shown in titles, which are formats.
std::string TitleText(std::string text) {
    SearchReplace(text, "%", "%%");
    return text;
}

std::string MacText(const MacBytes& mac) {
    return FormatString("%02X-%02X-%02X-%02X-%02X-%02X", mac[0], mac[1], mac[2], mac[3], mac[4], mac[5]);
}

// 0 is no time. One up to a minute after `now` is that of a change that came meanwhile; all others lie in the past.
bool HasPassed(uint32_t since, uint32_t now, uint32_t delayMs) {
    constexpr uint32_t kMeanwhileMs = 60000;
    return since != 0 && now - since > delayMs && since - now > kMeanwhileMs;
}

NfRow PortRow(const char* key, const char* title, int port) {
    return {.key = key, .title = title, .control = nfedit, .max = 65535, .value = port, .editStyle = kNfEditNumber};
}

void DeclareMiscSettings(CNfBuilder& config, CNfParameterCallback* owner, const CNfProcBaseInitStruct& setup) {
    config.SetGroupTitle(MakeTitle("Misc Settings|Misc"), "misc_settings");
    const int debugConsole = ReadIniInt(0, kMasterIniSection, "debug_console");
    const std::span<const NfChoiceRow> guiModes =
        std::span(kGuiModes).first(setup.allowTouchGui ? std::size(kGuiModes) : kGuiModesWithoutTouch);
    const struct {
        bool isShown;
        NfRow row;
    } rows[] = {
        {true,
         {.key = "use_gui",
          .title = "App GUI|GUI",
          .control = nfmultistring,
          .choices = guiModes,
          .set = NfFlag::StoreByIdentifier}},
        {true,
         {.key = "close_gui",
          .title = "On close app window|On close app",
          .control = nfmultistring,
          .value = 1,
          .choices = kCloseChoices}},
        {true,
         {.key = "post_boot_delay",
          .title = "Post-boot Delay: %.0f seconds|Post-boot Delay: %.0f secs|Boot Delay: %.0f secs|Boot Delay:\n%.0f "
                   "secs|Boot Dly: %.0f",
          .max = 30}},
        {setup.showFlushDelay,
         {.key = "flush_delay",
          .title = "Auto-save after|Auto-save",
          .control = nfmultistring,
          .max = INT32_MAX,
          .value = kDefaultFlushDelayMs,
          .choices = kFlushDelays}},
        {setup.showServicePriority,
         {.key = "svc_realtime_prio",
          .title = "Service Realtime Priority|Service Realtime Prio|Svc Realtime Prio|Svc r/t prio|Svc r/t\nPrio",
          .control = nftoggle}},
        {setup.showDebugConsole,
         {.key = "debug_console",
          .title = "Debug Console|Console",
          .control = nftoggle,
          .value = debugConsole,
          .set = NfFlag::NoLoad | NfFlag::NoSave | NfFlag::BreakBefore}},
        {setup.remotePort != 0 && setup.showRemotePortSetting,
         PortRow("remote_port", "Remote TCP Port|Remote Port", setup.remotePort)},
        {setup.configRemotePort != 0,
         PortRow("config_remote_port", "Configuration TCP Port|Config TCP Port|Config Port|Cfg Port",
                 setup.configRemotePort)},
        {setup.remotePort != 0,
         {.key = "remote_ask_local",
          .title = "Password Also on This Computer|Local Password|Local PW",
          .control = nftoggle}},
        {setup.remotePort != 0,
         {.key = "remote_max_clients",
          .title = "Remote Clients: %.0f|Remotes: %.0f",
          .min = 2,
          .max = 100,
          .value = 8}},
        {setup.httpPort != 0 && setup.showHttpPortSetting, PortRow("http_port", "HTTP Port", setup.httpPort)},
    };
    CNfParameter* last = nullptr;
    for (const auto& [isShown, row] : rows) {
        if (isShown) last = config.AddParameter(NfMakeParameter(row, owner));
    }
    last->Set(NfFlag::BreakAfter);
}

}  // namespace

CNfPbConfig::CNfPbConfig(const CNfPbProcess& process, CNfPbConfigCallback& callback, CNfParameterCallback& owner)
    : process_(process),
      callback_(callback),
      owner_(owner),
      presetFiles_(std::make_unique<CVirtualPresetManager>(process.homeFolder.c_str())),
      configFiles_(std::make_unique<CVirtualPresetManager>(process.homeFolder.c_str())) {}

CNfPbConfig::~CNfPbConfig() {
    DestroyNfCfg();
}

// --- Files -----------------------------------------------------------------------------------------------------------

CVirtualPreset_file* CNfPbConfig::OpenSettingsFile(const std::string& name, bool isConfig) {
    CVirtualPresetManager& files = *(isConfig ? configFiles_ : presetFiles_);
    return process_.setup->freshSettingsFiles ? files.NewFile(name.c_str()) : files.OpenFile(name.c_str());
}

void CNfPbConfig::OpenGuiSettingsFile(const CNfProductInfo& product) {
    if (product.flags & NfProduct::GuiSettingsNotInFile) {
        unsavedGuiFile_ = std::make_unique<CVirtualPreset_file>();
        guiFile_ = unsavedGuiFile_.get();
    } else {
        guiFile_ = OpenSettingsFile(process_.uniqueName + " - Gui.ini", false);
        guiFile_->Load();
    }
}

bool CNfPbConfig::OpenAndRead(const std::string& name, CVirtualPreset_file*& file) {
    file = OpenSettingsFile(process_.uniqueName + " - " + name, true);
    const bool isRead = file && file->Load();
    NoteIfDamaged(file);
    return isRead;
}

// A file that cannot be parsed reads as empty, as does one that a power failure has left empty.
void CNfPbConfig::NoteIfDamaged(CVirtualPreset_file* file) {
    const bool isDamaged = file && file->GetSectionCount() == 0 && platform::FileExists(file->GetPath());
    if (isDamaged && !process_.setup->freshSettingsFiles) damagedFiles_.push_back(file->GetFileName());
}

bool CNfPbConfig::OpenCfgOptionFile() {
    return OpenAndRead(process_.setup->optionsFileName, optionFile_);
}

bool CNfPbConfig::OpenAltCfgOptionFile() {
    return OpenAndRead(process_.setup->extraOptionsFileName, altOptionFile_);
}

// --- The configuration tree ------------------------------------------------------------------------------------------

bool CNfPbConfig::CreateNfCfg() {
    const CNfProcBaseInitStruct& setup = *process_.setup;
    auto config = std::make_unique<CNfBuilder>();
    config->AddBuilderCallback(this);

    CNfProductInfo info;
    info.hostName = process_.hostInfo.hostName;
    for (const std::string& variant : setup.productName.Variants) {
        constexpr size_t kShortName = 6;
        info.productName.Add(variant + (variant.size() > kShortName ? " config" : " cfg"));
    }
    info.version = setup.version;
    info.productCode = setup.productCode;
    if (setup.configInfoFlagA) info.flags |= NfProduct::FlagA;
    if (setup.configInfoFlagB) info.flags |= NfProduct::FlagB;
    config->SetProductInfo(info);

    bool isRead = process_.hooks->OpenCfgOptionFile();
    config->primaryFile = optionFile_;
    if (!setup.extraOptionsFileName.empty()) {
        isRead = process_.hooks->OpenAltCfgOptionFile() && isRead;
        config->secondaryFile = altOptionFile_;
    }
    process_.hooks->OnConfigTreeStart(*config);
    if (optionFile_) callback_.CreateAudioLists(*optionFile_);
    BuildConfigTree(*config);
    config->usesVisualisation = process_.hooks->UsesVisTimer();
    config->logClient = process_.log;
    config->Finalize();
    // The first start leaves a file with the defaults behind.
    const bool isFirst = optionFile_ && !platform::FileExists(optionFile_->GetPath());
    if (isFirst && setup.configPresetWritable) config->SaveState();

    const CGrabSimpleMutex guard(&saveLock_, "CreateNfCfg");
    builder_ = std::move(config);
    return isRead;
}

void CNfPbConfig::BuildConfigTree(CNfBuilder& config) {
    CNfBuilderContext context = config.GetContext();
    context.instanceTitle = process_.setup->instanceTitle;
    ++context.instance;
    ++context.core;
    context.coreTitle = MakeTitle("Settings", "settings");
    if (process_.setup->configAudioEnabled) {
        ++context.audioList;
        context.listTitle = MakeTitle("Config", "config");
    }
    config.SetContext(context);

    process_.hooks->OnBeforeConfigMenu(config);
    process_.hooks->DeclareConfigMenu(config);
    config.SetGroupTitle({});
    process_.hooks->DeclareProductConfigParameters(config, *this);
    process_.hooks->CreateProcessorCard(config);
    config.SetGroupTitle({});
    callback_.DeclareMasterDeviceSelectors(config, *this);
    DeclareAudioDevices(config);
    process_.hooks->OnAfterDeviceConfig(config, *this);
    DeclareAboutPage(config);
    config.SetGroupTitle({});
    if (process_.setup->configAudioEnabled) DeclareConfigAudio(config, callback_.GetAudioLists());
}

void CNfPbConfig::DeclareConfigMenu(CNfBuilder& config) {
    process_.hooks->OnConfigMenuStart(config);
    config.SetGroupTitle({});
    if (process_.setup->showIniBase) {
        const std::string name = TitleText(process_.uniqueName), title = "Ini base: " + name + "|Ini: " + name;
        auto label = NfMakeParameter(NfLabel("cfg_ini_base", title.c_str()), this);
        label->priority = kHeaderListPriority;
        config.AddParameter(std::move(label));
    }
    if (process_.setup->showMiscSettings) DeclareMiscSettings(config, this, *process_.setup);
}

void CNfPbConfig::DeclareAudioDevices(CNfBuilder& config) {
    for (CNfPbAudioList* const list : callback_.GetAudioLists()) {
        if (list->GetDeviceCount() == 0) continue;
        CNfBuilderContext context = config.GetContext();
        ++context.core;
        context.coreTitle = process_.setup->audioDevicesTitle;
        config.SetContext(context);
        for (CNfPbAudio* const device : list->GetDevices()) device->AddParametersTo(config);
        config.SetGroupTitle({});
    }
}

void CNfPbConfig::DeclareAboutPage(CNfBuilder& config) {
    CNfBuilderContext context = config.GetContext();
    ++context.core;
    context.coreTitle = MakeTitle("About");
    config.SetContext(context);
    const auto add = [&](const char* key, const char* title, const std::string& value) {
        NfRow row = NfLabel(key, title);
        row.type = nfstring;
        row.text = value.c_str();
        config.AddParameter(NfMakeParameter(row, this));
    };

    const CNfProductInfo& info = config.GetProductInfo();
    config.SetGroupTitle(MakeTitle("About"), "about");
    const std::string product = TitleText(info.productName.GetLongestText());
    config.AddParameter(NfMakeParameter(NfLabel("about1", product.c_str()), this));
    add("about2", "Version", info.version);
    add("about3", "Host", info.hostName);
    if (MacBytes mac; GetPrimaryMacBytes(mac)) add("about4", "MAC address", MacText(mac));
    if (const auto adapter = SelectAoipAdapter()) add("about5", "MAC address", MacText(adapter->macBytes));

    config.SetGroupTitle(MakeTitle("Info"), "info");
    add("cfg_cmdl", "Cmdl", process_.commandLine);
    add("cfg_path", "Ini Path", process_.homeFolder);
    add("cfg_path2", "CfgOpt", optionFile_ ? optionFile_->GetFileName() : "");
    if (altOptionFile_) add("cfg_path2b", "AltCfgOpt", altOptionFile_->GetFileName());
    add("cfg_path3", "Proc", process_.uniqueName + " - " + process_.setup->settingsCategory + ".ini");
}

void CNfPbConfig::DestroyNfCfg() {
    if (!builder_) return;
    process_.hooks->OnCloseNfCfg(*builder_);
    builder_->Stop();
    callback_.DestroyAudioLists();
    process_.hooks->OnBeforeDestroyNfCfg();
    {
        const CGrabSimpleMutex guard(&saveLock_, "DestroyNfCfg");
        builder_.reset();
    }
    process_.hooks->OnAfterDestroyNfCfg();
}

void CNfPbConfig::NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void*) {
    // The console is opened before any tree exists, so its switch is kept where the program looks first.
    const bool isChange = kind == NfKind::Changed || kind == NfKind::ClientChanged;
    if (isChange && parameter && parameter->key == "debug_console") {
        WriteIniInt(parameter->GetValue(), kMasterIniSection, "debug_console");
    }
    owner_.NfParameterCallback(source, parameter, kind, nullptr);
}

// The configuration tree has no level but the administrator's, whose clients are not held back.
void CNfPbConfig::OnBuilderNotice(CNfBuilder*, CNfBuilderRecord* record) {
    if (record && record->level == 0) record->flag = false;
}

int CNfPbConfig::GetCfgInt(const char* key, int defaultValue) const {
    const CNfParameter* const parameter = builder_ ? builder_->FindParameterByName(key) : nullptr;
    return parameter ? parameter->GetValue() : defaultValue;
}

std::string CNfPbConfig::GetCfgString(const char* key, const std::string& defaultText) const {
    const CNfParameter* const parameter = builder_ ? builder_->FindParameterByName(key) : nullptr;
    return parameter ? parameter->GetValueText() : defaultText;
}

// --- Saving ----------------------------------------------------------------------------------------------------------

void CNfPbConfig::SetMainBuilder(CNfBuilder* builder) {
    const CGrabSimpleMutex guard(&saveLock_, "SetMainBuilder");
    mainBuilder_ = builder;
    if (builder) NoteIfDamaged(builder->primaryFile);
}

void CNfPbConfig::DisableStateSaving(bool isDisabled) {
    const CGrabSimpleMutex guard(&saveLock_, "DisableStateSaving");
    savingDisabled_ = isDisabled;
    if (mainBuilder_) mainBuilder_->noAutoSave = isDisabled;
}

// A change that comes while the values are being written marks the tree again, and is written next time.
void CNfPbConfig::WriteTree(CNfBuilder& tree) {
    tree.MarkSaved();
    tree.SaveState();
}

bool CNfPbConfig::FlushConfig(bool force) {
    const CGrabSimpleMutex guard(&saveLock_, "FlushConfig");
    if (savingDisabled_) return false;
    const auto delayMs = static_cast<uint32_t>(GetCfgInt("flush_delay", kDefaultFlushDelayMs));
    const bool mayWriteConfig = process_.setup->configPresetWritable;
    const uint32_t now = platform::TickCount();
    // Without a delay only an orderly end and whoever asks for it.
    const auto isDue = [&](uint32_t changeTime, uint32_t delays = 1) {
        return force || (delayMs != 0 && HasPassed(changeTime, now, delays * delayMs));
    };

    const auto logStep = [this](const char* step) {
        if (isQuitting_) NfLog(kLogDebug, "%s", step);  // the last line tells where a shutdown has hung
    };

    bool wasWritten = force;
    if (mainBuilder_ &&
        (isDue(mainBuilder_->GetChangeTime()) || isDue(mainBuilder_->GetVolatileTime(), kVolatileDelays))) {
        logStep("pNf->SaveState");
        WriteTree(*mainBuilder_);
        wasWritten = true;
    }
    if (builder_ && mayWriteConfig && isDue(builder_->GetChangeTime())) {
        DebugPrintf("NfCfg Flush...\n");
        logStep("pNfCfg->SaveState");
        WriteTree(*builder_);
        wasWritten = true;
    }

    // A disk that refuses is asked again soon, whatever the delay: the alarm must not outlive the trouble.
    const bool mayRetry = now - lastAttempt_ > kRetryMs;
    const auto save = [&](CVirtualPresetManager& files, const char* step) {
        if (!wasWritten && !(files.HasFailed() ? mayRetry : isDue(files.GetChangeTime()))) return;
        logStep(step);
        lastAttempt_ = now;
        files.SaveAll();
    };
    save(*presetFiles_, "pVPM->WriteToDisk");
    const bool isLeftAlone = configSavingBlocked_ && (isQuitting_ || !wasWritten);
    if (mayWriteConfig && !isLeftAlone) save(*configFiles_, "pVPM_Config->WriteToDisk");
    return !IsSavingRefused();
}

std::optional<std::string> CNfPbConfig::GetUnsavedText(const std::string& fileName) const {
    for (CVirtualPresetManager* const files : {presetFiles_.get(), configFiles_.get()}) {
        CVirtualPreset_file* const file = files->HasFailed() ? files->FindFile(fileName.c_str()) : nullptr;
        if (file && file->IsDirty()) return file->GetText();
    }
    return std::nullopt;
}

bool CNfPbConfig::IsSavingRefused() const {
    return presetFiles_->HasFailed() || configFiles_->HasFailed();
}
