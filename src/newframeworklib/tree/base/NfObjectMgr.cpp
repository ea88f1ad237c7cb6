#include "newframeworklib/tree/base/NfObjectMgr.h"

#include <algorithm>
#include <charconv>
#include <unordered_map>

#include "newframeworklib/params/NfLocks.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/presets/NfPresetManager.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/threads/Clock.h"

namespace {

std::string PathPart(const CStringAbbr& title) {
    std::string part = title.GetIdentifier();
    std::replace(part.begin(), part.end(), '/', '-');
    return part;
}

struct ObjectPath {
    int instance = -1, core = -1;
    std::string key;
};

// "/i0/c1/key"
bool ParsePath(const char* text, ObjectPath& path) {
    const std::string lower = ToLowerString(text);
    const char* const end = lower.data() + lower.size();
    if (!lower.starts_with("/i")) return false;
    const auto instance = std::from_chars(lower.data() + 2, end, path.instance);
    if (instance.ec != std::errc() || !std::string_view(instance.ptr, end).starts_with("/c")) return false;
    const auto core = std::from_chars(instance.ptr + 2, end, path.core);
    if (core.ec != std::errc() || core.ptr == end || *core.ptr != '/') return false;
    path.key.assign(core.ptr + 1, end);
    return true;
}

}  // namespace

// --- Preset managers -------------------------------------------------------------------------------------------------

CNfPresetManagerList::CNfPresetManagerList() = default;
CNfPresetManagerList::~CNfPresetManagerList() = default;

CNfPresetManager* CNfPresetManagerList::GetItem(int i) const {
    return i >= 0 && i < GetCount() ? items_[static_cast<size_t>(i)].get() : nullptr;
}

CNfPresetManager* CNfPresetManagerList::FindByName(const char* name) const {
    const auto found = std::find_if(items_.begin(), items_.end(),
                                    [name](const auto& item) { return EqualNoCase(item->GetName(), name); });
    return found != items_.end() ? found->get() : nullptr;
}

CNfPresetManager* CNfPresetManagerList::Add(std::unique_ptr<CNfPresetManager> manager) {
    manager->id = GetCount();
    return items_.emplace_back(std::move(manager)).get();
}

void CNfPresetManagerList::Clear() {
    items_.clear();
}

// --- The tree --------------------------------------------------------------------------------------------------------

struct CNfObjectMgr::Indexes {
    std::unordered_map<std::string, CNfParameter*> byKey, byLookupName;  // lower-case; the first has the name
};

CNfObjectMgr::CNfObjectMgr() : indexes_(std::make_unique<Indexes>()), timeOrigin_(platform::TickCount()) {}
CNfObjectMgr::~CNfObjectMgr() = default;

CNfObjectMgr::Instance* CNfObjectMgr::FindInstance(int instance) const {
    return instance >= 0 && instance < static_cast<int>(instances_.size())
               ? instances_[static_cast<size_t>(instance)].get()
               : nullptr;
}

CNfObjectMgr::Core* CNfObjectMgr::FindCore(int instance, int core) const {
    const Instance* const found = FindInstance(instance);
    return found && core >= 0 && core < static_cast<int>(found->cores.size())
               ? found->cores[static_cast<size_t>(core)].get()
               : nullptr;
}

CNfObjectMgr::Core& CNfObjectMgr::NeedCore(int instance, int core) {
    while (!FindInstance(instance)) {
        instances_.push_back(std::make_unique<Instance>());
        instances_.back()->descriptor.instance = static_cast<int>(instances_.size()) - 1;
    }
    auto& cores = instances_[static_cast<size_t>(instance)]->cores;
    while (static_cast<int>(cores.size()) <= core) cores.push_back(std::make_unique<Core>());
    return *cores[static_cast<size_t>(core)];
}

void CNfObjectMgr::EnterByKey(CNfParameter* parameter) {
    indexes_->byKey.emplace(ToLowerString(parameter->key), parameter);
}

void CNfObjectMgr::BuildIndexes() {
    indexes_->byKey.clear();
    indexes_->byLookupName.clear();
    for (CNfParameter* const parameter : parameters_) {
        if (!parameter) continue;
        EnterByKey(parameter);
        const Instance* const instance = FindInstance(parameter->instance);
        const Core* const core = FindCore(parameter->instance, parameter->core);
        if (!instance || !core) continue;
        parameter->lookupName =
            "/" + PathPart(instance->descriptor.title.first) + "/" + PathPart(core->title.first) + "/" + parameter->key;
        indexes_->byLookupName.emplace(ToLowerString(parameter->lookupName), parameter);
    }
}

CNfParameter* CNfObjectMgr::GetParameter(int index) const {
    return index >= 0 && index < GetParameterCount() ? parameters_[static_cast<size_t>(index)] : nullptr;
}

CNfParameter* CNfObjectMgr::FindParameterByName(const char* key) {
    const auto found = indexes_->byKey.find(ToLowerString(key));
    return found != indexes_->byKey.end() ? found->second : nullptr;
}

CNfParameter* CNfObjectMgr::FindParameter(int instance, int core, const char* key) {
    const CNfParameterList* const list = GetCoreParameterList(instance, core);
    return list ? list->FindByName(key) : nullptr;
}

CNfParameter* CNfObjectMgr::FindParameterByPath(const char* text) {
    ObjectPath path;
    return ParsePath(text, path) ? FindParameter(path.instance, path.core, path.key.c_str())
                                 : FindParameterByName(text);
}

CNfParameter* CNfObjectMgr::FindParameterByLookupName(const char* text) {
    const auto found = indexes_->byLookupName.find(ToLowerString(text));
    return found != indexes_->byLookupName.end() ? found->second : nullptr;
}

CNfParameter* CNfObjectMgr::FindParameterBySecondKey(const char* text) {
    CNfParameter* const parameter = FindParameterByLookupName(text);
    return parameter ? parameter : FindParameterByPath(text);  // which takes keys too
}

CNfParameterList* CNfObjectMgr::GetCoreParameterList(int instance, int core) {
    Core* const found = FindCore(instance, core);
    return found ? &found->parameters : nullptr;
}

void CNfObjectMgr::AddParameterToCoreList(CNfParameter* parameter, int instance, int core) {
    if (Core* const found = FindCore(instance, core)) found->parameters.Add(parameter);
}

int CNfObjectMgr::GetPairIndex(int instance, int core) const {
    if (!FindCore(instance, core)) return -1;
    size_t widest = 0;
    for (const auto& i : instances_) widest = std::max(widest, i->cores.size());
    return instance * static_cast<int>(widest) + core;
}

// --- Texts -----------------------------------------------------------------------------------------------------------

CStringAbbr CNfObjectMgr::GetParameterFullTitle(const CNfParameter* parameter, bool withOwnTitle) {
    CStringAbbr out;
    if (!parameter) {
        out = "NULL Parameter";
        return out;
    }
    const CNfTextGuard guard("GetParameterFullTitle");
    const Instance* const instance = FindInstance(parameter->instance);
    const Core* const core = FindCore(parameter->instance, parameter->core);
    if (!instance || !core) {
        out = "Invalid";
        return out;
    }
    std::string identifier;
    const auto join = [&out, &identifier](const CStringAbbr& title) {
        out.StringAbbrCat_IfNotEmpty(title, " - ");
        identifier += (identifier.empty() ? "" : "-") + title.GetIdentifier();
    };
    if (instances_.size() > 1) join(instance->descriptor.title.first);
    join(core->title.first);
    CStringAbbr own;
    parameter->GetTitleWithoutValue(own);
    if (withOwnTitle && !own.IsEmpty()) join(own);
    out.Identifier = identifier;
    return out;
}

std::string CNfObjectMgr::GetMenuLocation(const CNfParameter* parameter) {
    if (!parameter) return {};
    const std::string group = parameter->groupTitle.first.Get(0), section = parameter->sectionTitle.first.Get(0);
    return section.empty() ? group : group + " - " + section;
}

// Which surround sets there are is only known to the audio lists. That is settled when the tree is finalised; from then
// on this only reads.
CNfProductInfo& CNfObjectMgr::GetProductInfo() {
    constexpr struct {
        int kind;  // eNfAudioSet_..., of a folder above this one
        uint32_t flag;
    } kAudioSets[] = {{4, NfProduct::Has51Set}, {5, NfProduct::Has71Set}, {6, NfProduct::HasMpxSet}};
    for (const auto& set : kAudioSets) {
        if (!(productInfo_.flags & set.flag) && HasAudioSetOfKind(set.kind)) productInfo_.flags |= set.flag;
    }
    return productInfo_;
}
