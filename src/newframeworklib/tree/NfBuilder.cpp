#include "newframeworklib/tree/NfBuilder.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <set>
#include <utility>

#include "newframeworklib/NfLog.h"
#include "newframeworklib/groups/NfCopyPaste.h"
#include "newframeworklib/params/NfLocks.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/presets/NfPresetManager.h"
#include "newframeworklib/settings/NfTreeSettings.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/vis/NfVis.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "platform/threads/Clock.h"

namespace {

constexpr uint32_t kPresetCheckIntervalMs = 2000;
constexpr int32_t kDescriptionBytes = 4096;

uint32_t NonZeroTick() {
    return std::max(platform::TickCount(), 1U);
}

void SetKey(CNfTitle& title, const char* key) {
    if (key && *key) title.first.Identifier = key;
}

}  // namespace

// --- Columns ---------------------------------------------------------------------------------------------------------

void CNfColumnSplitter::Init(int itemsPerColumn) {
    itemsPerColumn_ = itemsPerColumn;
    count_ = 0;
}

void CNfColumnSplitter::Add(CNfParameter* parameter) {
    if (!parameter->Has(NfFlag::Visible) || itemsPerColumn_ <= 0) return;
    const bool mayStartColumn = !parameter->key.starts_with("placeholder_");
    if (count_ >= itemsPerColumn_ && mayStartColumn) {
        parameter->Set(NfFlag::BreakBefore);
        count_ = 0;
    }
    ++count_;
}

// --- Declaring -------------------------------------------------------------------------------------------------------

struct CNfBuilder::Declared {
    std::vector<std::unique_ptr<CNfParameterCopyPasteMgr>> copyPasteMgrs;
    std::map<std::string, std::shared_ptr<CNfParameterCopyPaste>> clipboards;  // by key
    std::vector<CNfBuilderSaveState*> saveStateClients;
    std::vector<CNfBuilderCallback*> callbacks;
    CSimpleCritSec saveLock{"CNfBuilder::saveState"};
    uint32_t lastPresetCheck = 0;
};

CNfBuilder::CNfBuilder() : declared_(std::make_unique<Declared>()) {}
CNfBuilder::~CNfBuilder() {
    CNfBuilder::Destroy();
}

void CNfBuilder::SetContext(const CNfBuilderContext& context) {
    const bool isNewInstance = context.instance >= 0 && !FindInstance(context.instance);
    context_ = context;
    if (isNewInstance) context_.core = 0;
    if (context_.instance >= 0 && context_.core >= 0) {
        Core& core = NeedCore(context_.instance, context_.core);
        CNfTitle& instanceTitle = instances_[static_cast<size_t>(context_.instance)]->descriptor.title;
        if (!context_.instanceTitle.first.IsEmpty()) instanceTitle = context_.instanceTitle;
        if (!context_.coreTitle.first.IsEmpty()) core.title = context_.coreTitle;
    }
    if (context_.audioList >= 0) NeedLists(context_.audioList, context_.listTitle);
}

void CNfBuilder::SetGroupTitle(const CNfTitle& title, const char* key) {
    groupTitle = title;
    SetKey(groupTitle, key);
    sectionTitle.Clear();
    if (!title.first.IsEmpty()) MarkNextParameter();
}

void CNfBuilder::SetSectionTitle(const CNfTitle& title, const char* key) {
    sectionTitle = title;
    SetKey(sectionTitle, key);
}

void CNfBuilder::ClearSectionTitle() {
    sectionTitle.Clear();
}
void CNfBuilder::MarkNextParameter() {
    groupBreakWanted_ = true;
}
void CNfBuilder::MarkNextColumn() {
    columnBreakWanted_ = true;
}
void CNfBuilder::CancelBreaks() {
    groupBreakWanted_ = columnBreakWanted_ = false;
}

void CNfBuilder::SetParameterFlagBit(int bit, int clear) {
    const uint32_t mask = 1U << (bit & 31);
    exclusionWord = clear ? exclusionWord & ~mask : exclusionWord | mask;
}

CNfParameter* CNfBuilder::AddParameter(std::unique_ptr<CNfParameter> parameter) {
    return Place(parameter.get()) ? &Append(std::move(parameter)) : nullptr;
}

bool CNfBuilder::AddParameter(CNfParameter& borrowed) {
    if (!Place(&borrowed)) return false;
    Append(borrowed);
    return true;
}

// Gives the parameter the present titles and breaks, and enters it in the present core.
bool CNfBuilder::Place(CNfParameter* parameter) {
    if (!parameter || parameter->GetTree() || !stillBuilding) {
        NfLog(kLogError, "Parameter \"%s\" cannot be added to the tree", parameter ? parameter->key.c_str() : "");
        return false;
    }
    if (context_.instance < 0 || context_.core < 0) {
        context_.instance = std::max(context_.instance, 0);
        context_.core = std::max(context_.core, 0);
        SetContext(context_);
    }
    parameter->instance = context_.instance;
    parameter->core = context_.core;
    parameter->groupTitle = groupTitle;
    parameter->sectionTitle = sectionTitle;
    parameter->exclusionBits = exclusionWord;
    if (context_.audioList >= 0) parameter->visListIndex = context_.audioList;
    if (parameter->Has(NfFlag::Visible)) {
        if (std::exchange(groupBreakWanted_, false)) parameter->Set(NfFlag::GroupBreak);
        if (std::exchange(columnBreakWanted_, false)) parameter->Set(NfFlag::BreakBefore);
    }
    Core& core = NeedCore(context_.instance, context_.core);
    if (core.parameters.FindByName(parameter->key.c_str())) {
        NfLog(kLogWarning, "Parameter \"%s\" is there twice in instance %i, core %i", parameter->key.c_str(),
              context_.instance, context_.core);
    }
    core.parameters.Add(parameter);
    return true;
}

std::unique_ptr<CNfParameter> CNfBuilder::RemoveParameter(CNfParameter& parameter) {
    if (!stillBuilding || GetParameter(parameter.index) != &parameter) return nullptr;
    parameters_.erase(parameters_.begin() + parameter.index);
    for (int i = parameter.index; i < GetParameterCount(); ++i) parameters_[static_cast<size_t>(i)]->index = i;
    FindCore(parameter.instance, parameter.core)->parameters.Remove(&parameter);
    parameter.index = -1;
    parameter.tree_ = nullptr;
    BuildIndexes();
    return Release(&parameter);
}

CNfParameter* CNfBuilder::FindParameterInCurrentCore(const char* key) {
    return FindParameter(std::max(context_.instance, 0), std::max(context_.core, 0), key);
}

void CNfBuilder::AddAboutPresetGroup(bool levels, int initialLevel,
                                     const std::vector<CNfParameterMultistringItem>& items, bool tags,
                                     const char* tagsText) {
    SetGroupTitle(MakeTitle("About Preset|About"), "about_preset");
    if (levels) {
        auto level = CNfParameter::Create(this);
        level->key = "preset_adjustment_level";
        level->title = MakeTitle("Adjustment Level|Adj Level|Level");
        level->controlType = nfmultistring;
        for (const CNfParameterMultistringItem& item : items) level->AddMultistringItem(item);
        level->SetQuiet(initialLevel);
        level->Set(NfFlag::NoSave | NfFlag::NoLoad, items.size() < 2);
        AddParameter(std::move(level));
    }
    const auto addText = [this](const char* key, const char* title, const char* text) {
        auto parameter = CNfParameter::Create(this);
        parameter->key = key;
        parameter->title = MakeTitle(title);
        parameter->controlType = nfedit;
        parameter->dataType = nfstring;
        parameter->SetQuiet(std::string(text));
        if (parameter->key == "preset_description") {
            parameter->editStyle = kNfEditLongText;
            parameter->maxTextLength = kDescriptionBytes;
        }
        AddParameter(std::move(parameter));
    };
    addText("preset_author", "Author", "");
    if (tags) addText("preset_tags", "Tags", tagsText ? tagsText : "");
    addText("preset_description", "Description", "");
}

CNfParameterCopyPasteMgr* CNfBuilder::CreateCopyPasteMgr(const CStringAbbr& title, const char* key) {
    auto& clipboard = declared_->clipboards[key];
    if (!clipboard) clipboard = std::make_shared<CNfParameterCopyPaste>();
    return declared_->copyPasteMgrs.emplace_back(std::make_unique<CNfParameterCopyPasteMgr>(title, key, clipboard))
        .get();
}

CNfVis* CNfBuilder::AddVis(std::unique_ptr<CNfVis> vis) {
    return AddVis(std::move(vis), context_.audioList, context_.instance, context_.core);
}

CNfPresetManager& CNfBuilder::AddPresetManager(std::unique_ptr<CNfPresetManager> manager) {
    CNfPresetManager& added = *manager;
    presetManagers_.Add(std::move(manager));
    added.tree = this;
    added.SetUpFolder();
    AssignPresetManager(&added);
    return added;
}

void CNfBuilder::AssignPresetManager(CNfPresetManager* manager) {
    NeedCore(std::max(context_.instance, 0), std::max(context_.core, 0)).presetManager = manager;
}

void CNfBuilder::AssignPresetProtection(CNfPresetProtection* protection) {
    NeedCore(std::max(context_.instance, 0), std::max(context_.core, 0)).presetProtection = protection;
}

void CNfBuilder::SetProductInfo(const CNfProductInfo& info) {
    productInfo_ = info;
}

CNfAudioList* CNfBuilder::GetCurrentAudioList() {
    const int list = std::max(context_.audioList, 0);
    if (!GetAudioList(list)) NeedLists(list, context_.listTitle);
    return GetAudioList(list);
}

// --- Finalisation ----------------------------------------------------------------------------------------------------

void CNfBuilder::Finalize() {
    if (!stillBuilding.exchange(false)) return;
    ForEachParameter([](CNfParameter& parameter) { parameter.Finalize(); });
    FinalizeLists();
    FinalizeHoldings();
    CNfProductInfo& info = GetProductInfo();
    info.parameterCount = GetParameterCount();
    info.instanceCount = GetInstanceCount();
    info.coreCount = 0;
    for (int i = 0; i < GetInstanceCount(); ++i) info.coreCount = std::max(info.coreCount, GetCoreCount(i));
    info.visCount = GetVisCount();

    DescribeCores();
    LoadSettings();
    for (int i = 0; i < presetManagers_.GetCount(); ++i) presetManagers_.GetItem(i)->Refresh();
    SendLoadedNotices();
    MarkSaved();
    StartMaintenanceThread();
    if (usesVisualisation) StartVisProcessing();
}

void CNfBuilder::DescribeCores() {
    for (int i = 0; i < GetInstanceCount(); ++i) {
        for (int c = 0; c < GetCoreCount(i); ++c) {
            Core& core = *FindCore(i, c);
            if (core.parameters.GetCount() == 0) continue;
            CNfCoreDescriptor& descriptor = NeedCoreDescriptor(i, c);
            descriptor.title = core.title;
            descriptor.manager = core.presetManager;
            descriptor.protection = core.presetProtection;
            descriptor.FindParameters();
            if (descriptor.tags) descriptor.flags |= CNfCoreDescriptor::TagFilter;
            if (descriptor.description) descriptor.flags |= CNfCoreDescriptor::HasDescriptions;

            std::set<CNfParameterCallback*> told;
            for (const CNfParameter* const parameter : core.parameters) {
                CNfParameterCallback* const owner = parameter->GetOwner();
                if (owner && told.insert(owner).second) {
                    owner->NfParameterCallback(nullptr, nullptr, NfKind::CoreDescribed, &descriptor.callbacks);
                }
            }
        }
    }
}

CNfTreeSettings CNfBuilder::GetSettings() const {
    CVirtualPreset_SectionContainer* root = settingsSection;
    if (!root) root = primaryFile;
    return {root, secondaryFile};
}

std::string CNfBuilder::SettingsSectionOf(const CNfParameter& parameter) const {
    const CNfTextGuard guard("SettingsSectionOf");
    return FindInstance(parameter.instance)->descriptor.title.first.GetIdentifier() + ": " +
           FindCore(parameter.instance, parameter.core)->title.first.GetIdentifier();
}

void CNfBuilder::LoadSettings() {
    const CNfTreeSettings settings = GetSettings();
    ForEachParameter([&](CNfParameter& parameter) {
        if (!CNfTreeSettings::IsLoaded(parameter)) return;
        if (const auto text = settings.Load(SettingsSectionOf(parameter), parameter)) parameter.SetQuietFromFile(*text);
    });
    ForEachParameter([](CNfParameter& parameter) { parameter.SettleLoadedValue(); });
    for (int i = 0; i < GetInstanceCount(); ++i) {
        for (int c = 0; c < GetCoreCount(i); ++c) {
            CNfCoreDescriptor* const descriptor = FindCoreDescriptor(i, c);
            if (descriptor && descriptor->presetName) descriptor->OnPresetNameChanged();
        }
    }
}

void CNfBuilder::SendLoadedNotices() {
    noticesOpen_ = true;
    std::vector<CNfParameterCallback*> order;
    std::set<CNfParameterCallback*> seen;
    const auto note = [&](CNfParameterCallback* callback) {
        if (callback && seen.insert(callback).second) order.push_back(callback);
    };
    ForEachParameter([&](CNfParameter& parameter) { parameter.TellLoaded(note); });
    for (CNfParameterCallback* const callback : order) {
        callback->NfParameterCallback(nullptr, nullptr, NfKind::Loaded, nullptr);
    }
}

void CNfBuilder::StartVisProcessing() {
    StartVis();
}

// --- Settings --------------------------------------------------------------------------------------------------------

void CNfBuilder::AfterChange(CNfParameter* parameter, CNfParameterCallback* sender, int kind) {
    CNfObjectServer::AfterChange(parameter, sender, kind);
    if (!CNfTreeSettings::IsSaved(*parameter)) return;
    CNfShared<uint32_t>& firstChange = parameter->Has(NfFlag::Volatile) ? volatileTime_ : changeTime_;
    if (firstChange == 0) firstChange = NonZeroTick();
}

void CNfBuilder::SaveState() {
    if (noAutoSave || stillBuilding) return;
    std::vector<CNfBuilderSaveState*> clients;
    {
        const CGrabSimpleCritSec guard(&declared_->saveLock, "SaveState");
        const CNfTreeSettings settings = GetSettings();
        ForEachParameter([&](const CNfParameter& parameter) {
            if (!CNfTreeSettings::IsSaved(parameter)) return;
            CNfCoreDescriptor* const core = FindCoreDescriptor(parameter.instance, parameter.core);
            const bool isName = core && core->presetName == &parameter;
            settings.Save(SettingsSectionOf(parameter), parameter, isName ? core->GetHiddenName() : "");
        });
        clients = declared_->saveStateClients;
    }
    for (CNfBuilderSaveState* const client : clients) client->OnSaveState(this);
}

void CNfBuilder::MarkSaved() {
    changeTime_ = 0;
    volatileTime_ = 0;
}

void CNfBuilder::AddSaveStateClient(CNfBuilderSaveState* client) {
    const CGrabSimpleCritSec guard(&declared_->saveLock, "AddSaveStateClient");
    declared_->saveStateClients.push_back(client);
}

void CNfBuilder::AddBuilderCallback(CNfBuilderCallback* callback) {
    declared_->callbacks.push_back(callback);
}

void CNfBuilder::NotifyBuilderCallbacks(CNfBuilderRecord* record) {
    for (CNfBuilderCallback* const callback : declared_->callbacks) callback->OnBuilderNotice(this, record);
}

void CNfBuilder::OnMaintenance() {
    const uint32_t now = platform::TickCount();
    if (now - declared_->lastPresetCheck < kPresetCheckIntervalMs) return;
    declared_->lastPresetCheck = now;
    for (int i = 0; i < presetManagers_.GetCount(); ++i) presetManagers_.GetItem(i)->BackgroundStep();
}

// --- The end ---------------------------------------------------------------------------------------------------------

void CNfBuilder::PrimeKill() {
    SignalMaintenanceThread();
    SignalVis();
    for (const auto& manager : declared_->copyPasteMgrs) manager->Stop();
}

void CNfBuilder::Stop() {
    StopMaintenanceThread();
    StopVis();
}

void CNfBuilder::Destroy() {
    Stop();
    DestroyParameters();
    DestroyHoldings();
}

void CNfBuilder::PrepareSleep() {
    Stop();
}

void CNfBuilder::Resume() {
    StartMaintenanceThread();
    if (usesVisualisation) StartVis();
}
