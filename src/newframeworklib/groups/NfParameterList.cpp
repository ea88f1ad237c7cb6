#include "newframeworklib/groups/NfParameterList.h"

#include <algorithm>

#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/text/StringHelpers.h"

void CNfParameterList::Add(CNfParameter* parameter) {
    if (!parameter) return;
    items_.push_back(parameter);
    byName_.emplace(ToLowerString(parameter->key), parameter);  // the first one stays
}

bool CNfParameterList::Remove(CNfParameter* parameter) {
    const auto found = std::find(items_.begin(), items_.end(), parameter);
    if (found == items_.end()) return false;
    items_.erase(found);
    byName_.clear();
    for (CNfParameter* const item : items_) byName_.emplace(ToLowerString(item->key), item);
    return true;
}

void CNfParameterList::Clear() {
    items_.clear();
    byName_.clear();
}

CNfParameter* CNfParameterList::GetItem(int i) const {
    return i >= 0 && i < GetCount() ? items_[static_cast<size_t>(i)] : nullptr;
}

CNfParameter* CNfParameterList::FindByName(const char* key) const {
    const auto found = byName_.find(ToLowerString(key));
    return found != byName_.end() ? found->second : nullptr;
}

CNfParameter* CNfParameterList::FindByShortId(const char* id) const {
    const auto found =
        std::find_if(items_.begin(), items_.end(), [id](const CNfParameter* p) { return EqualNoCase(p->shortId, id); });
    return found != items_.end() ? *found : nullptr;
}

CNfParameter* CNfParameterList::FindByPath(const char* path) const {
    const auto found = std::find_if(items_.begin(), items_.end(), [path](const CNfParameter* p) {
        return EqualNoCase(p->GetPath(), path) || EqualNoCase(p->GetLookupName(), path);
    });
    return found != items_.end() ? *found : nullptr;
}

CNfParameter* CNfParameterList::FindByPath(int instance, int core, const char* key) const {
    if (instance < 0 && core < 0) return FindByName(key);
    const auto found = std::find_if(items_.begin(), items_.end(), [&](const CNfParameter* p) {
        return p->instance == instance && p->core == core && EqualNoCase(p->key, key);
    });
    return found != items_.end() ? *found : nullptr;
}

int32_t CNfParameterList::GetInt(const char* key) const {
    const CNfParameter* const parameter = FindByName(key);
    return parameter ? parameter->GetValue() : 0;
}

std::string CNfParameterList::GetText(const char* key) const {
    const CNfParameter* const parameter = FindByName(key);
    return parameter ? parameter->GetValueText() : std::string();
}
