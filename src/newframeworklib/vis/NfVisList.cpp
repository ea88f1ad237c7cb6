#include "newframeworklib/vis/NfVisList.h"

#include <algorithm>

#include "newframeworklib/params/NfLocks.h"
#include "newframeworklib/wire/NfItems.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

enum : int {
    kDisplay = 1,
    kMemory = 2,
    kConfig = 100,  // in a list
    kVisName = 100,
    kSetting = 200,
    kSettingKey = 1000,
    kSettingValue = 1001
};

}  // namespace

bool CNfVisList_DefaultConfig::Read(const void* bytes, int size) {
    vis = nullptr;
    display = 0;
    settings.clear();
    return NfForEachItem(bytes, size, [this](CSerialize& in) {
        if (in.GetId() == kDisplay && IsInteger(in)) display = static_cast<int16_t>(in.GetInteger());
        if (in.GetId() == kMemory && IsInteger(in)) memory = static_cast<int16_t>(in.GetInteger());
        if (in.GetId() == kVisName && IsString(in) && list) vis = list->FindByName(in.GetString().c_str());
        if (in.GetId() != kSetting || !IsBlob(in)) return true;
        auto& setting = settings.emplace_back();
        return NfForEachItem(in.GetBlobData(), in.GetBlobLength(), [&](CSerialize& pair) {
            if (pair.GetId() == kSettingKey && IsString(pair)) setting.first = pair.GetString();
            if (pair.GetId() == kSettingValue && IsString(pair)) setting.second = pair.GetString();
            return true;
        });
    });
}

void CNfVisList_DefaultConfig::Write(CSerialize& out) const {
    out.Clear();
    out.AddInteger(kDisplay, kSerializeInt16, display);
    out.AddInteger(kMemory, kSerializeInt16, memory);
    out.AddString(kVisName, vis ? vis->GetIdentifier() : "");
    for (const auto& [key, value] : settings) {
        CSerialize pair;
        pair.Clear();
        pair.AddString(kSettingKey, key);
        pair.AddString(kSettingValue, value);
        out.AddSerialize(kSetting, pair);
    }
}

CNfVisList::CNfVisList(const CNfVisList& other) {
    *this = other;
}

CNfVisList& CNfVisList::operator=(const CNfVisList& other) {
    if (this == &other) return *this;
    SetTitle(other.GetTitle());
    number = other.number;
    instance = other.instance;
    core = other.core;
    items_ = other.items_;
    defaultConfigs_ = other.defaultConfigs_;
    for (CNfVisList_DefaultConfig& config : defaultConfigs_) config.list = this;
    return *this;
}

void CNfVisList::AddVis(CNfVis* vis) {
    items_.push_back(vis);
}

CNfVis* CNfVisList::GetVis(int i) const {
    return i >= 0 && i < GetCount() ? items_[static_cast<size_t>(i)] : nullptr;
}

CNfVis* CNfVisList::FindByName(const char* name) const {
    const auto found =
        std::ranges::find_if(items_, [name](const CNfVis* vis) { return EqualNoCase(vis->GetIdentifier(), name); });
    return found != items_.end() ? *found : nullptr;
}

void CNfVisList::AddDefaultConfig(const CNfVisList_DefaultConfig& config) {
    defaultConfigs_.push_back(config);
    defaultConfigs_.back().list = this;
}

bool CNfVisList::ReadDefaultConfigs(const void* bytes, int size) {
    defaultConfigs_.clear();
    return NfForEachItem(bytes, size, [this](CSerialize& in) {
        if (in.GetId() != kConfig || !IsBlob(in)) return true;
        CNfVisList_DefaultConfig config;
        config.list = this;
        if (!config.Read(in.GetBlobData(), in.GetBlobLength())) return false;
        defaultConfigs_.push_back(std::move(config));
        return true;
    });
}

void CNfVisList::WriteDefaultConfigs(CSerialize& out) const {
    out.Clear();
    for (const CNfVisList_DefaultConfig& config : defaultConfigs_) {
        CSerialize run;
        config.Write(run);
        out.AddSerialize(kConfig, run);
    }
}

CStringAbbr CNfVisList::GetTitle() const {
    const CNfTextGuard guard("CNfVisList::GetTitle");
    return title_;
}

void CNfVisList::SetTitle(const CStringAbbr& title) {
    const CNfTextGuard guard("CNfVisList::SetTitle");
    title_ = title;
}
