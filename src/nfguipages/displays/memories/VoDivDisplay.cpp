#include "nfguipages/displays/memories/VoDivDisplay.h"

#include <algorithm>

#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/vis/NfVisList.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguipages/base/VoDivSelectorUserdata.h"
#include "nfguipages/displays/VoDivDisplayCallback.h"
#include "nfguipages/displays/memories/VoDivDisplayMgr.h"
#include "nfguipages/displays/memories/VoDivDisplaySettings.h"

namespace nfgui {
namespace {

constexpr const char* kOff = "Off";
constexpr int kNoVis = -1;
constexpr int kDisplaysOnAtStart = 2;

}  // namespace

CVoDivDisplay::CVoDivDisplay(CVoDivDisplayMgr& manager, int index, CVirtualPreset_SectionContainer& section)
    : manager_(manager), index_(index), section_(section) {
    OfferInstruments();
    CVoDivDisplay_Callback& window = *manager.GetSetup().callback;
    window.RegisterSelectionSet(categories_);
    for (CSelectorItemList& visSet : visSets_) window.RegisterSelectionSet(visSet);

    SelectAtStart();
    ConvertOldLayout();
    RepairCategories();

    window.GetSelectorUserdataMgr().Bind(categories_, "VisCat", &section);
    for (size_t i = 0; i < visSets_.size(); ++i) {
        window.GetSelectorUserdataMgr().Bind(visSets_[i], "VisCat_" + categories_.items[i].text.GetIdentifier(),
                                             &section);
    }
}

CVoDivDisplay::~CVoDivDisplay() = default;

void CVoDivDisplay::OfferInstruments() {
    const CVoDivDisplayMgrSetup& setup = manager_.GetSetup();
    const auto needCategory = [this](const CStringAbbr& title) -> CSelectorItemList& {
        for (size_t i = 0; i < visSets_.size(); ++i) {
            if (categories_.items[i].text.GetIdentifier() == title.GetIdentifier()) return visSets_[i];
        }
        categories_.items.push_back({.text = title, .value = GetCategoryCount()});
        return visSets_.emplace_back();
    };
    for (int i = 0; i < setup.visList->GetCount(); ++i) {
        CNfVis& vis = *setup.visList->GetVis(i);
        settings_.push_back(
            CVoDivDisplaySettings::Create({vis, *section_.FindOrAddSection(vis.GetIdentifier().c_str()), *this}));
        const bool needsAudio = settings_.back()->GetSourceMode() != CVoDivDisplaySettings::kNoAudio;
        if (needsAudio && setup.client->GetAudioListCount() == 0) continue;
        CSelectorItemList& visSet = needCategory(vis.categoryTitle);
        if (vis.frontPanel || !setup.frontPanelOnly) visSet.items.push_back({.text = vis.title, .value = i});
    }
    categories_.items.push_back({.text = MakeTitle(kOff), .value = GetCategoryCount()});
    visSets_.emplace_back().items.push_back({.text = MakeTitle(kOff), .value = kNoVis});
}

void CVoDivDisplay::SelectAtStart() {
    std::vector<Place> offered;
    for (const auto& settings : settings_) {
        if (const std::optional<Place> place = FindPlace(settings->GetVis().GetIdentifier())) offered.push_back(*place);
    }
    std::optional<Place> first;
    if (index_ < kDisplaysOnAtStart && !offered.empty()) first = offered[static_cast<size_t>(index_) % offered.size()];
    for (int memory = 0; memory < manager_.GetSetup().memoryCount; ++memory) Select(memory, first);
}

// Files from before there were categories name only the instrument.
void CVoDivDisplay::ConvertOldLayout() {
    for (int memory = 0; memory < manager_.GetSetup().memoryCount; ++memory) {
        const std::string key = KeyOf("Vis", memory);
        const CVirtualPreset_item* const item = section_.FindItem(key.c_str());
        if (!item) continue;
        const std::string identifier = CVirtualPreset_item::GetValueText(item);
        section_.RemoveItem(key.c_str());
        const std::optional<Place> place = FindPlace(identifier);
        if (place || EqualNoCase(identifier, kOff)) Select(memory, place);
    }
}

// An instrument that the engine has moved to another category stays chosen.
void CVoDivDisplay::RepairCategories() {
    for (int memory = 0; memory < manager_.GetSetup().memoryCount; ++memory) {
        const auto find = [&](const std::string& key) { return section_.FindItem(KeyOf(key, memory).c_str()); };
        const std::string stored = CVirtualPreset_item::GetValueText(find("VisCat"));
        const std::string instrument = CVirtualPreset_item::GetValueText(find("VisCat_" + stored));
        const std::optional<Place> place = stored.empty() ? std::nullopt : FindPlace(instrument);
        if (!place) continue;
        const std::string category = categories_.GetItem(place->category)->text.GetIdentifier();
        CVirtualPreset_item::SetValue(find("VisCat"), category);
        CVirtualPreset_item::SetValue(section_.FindOrAddItem(KeyOf("VisCat_" + category, memory).c_str()), instrument);
    }
}

void CVoDivDisplay::Select(int memory, std::optional<Place> place) {
    const Place chosen = place.value_or(Place{GetCategoryCount() - 1, 0});
    categories_.states.at(static_cast<size_t>(memory)).index = chosen.category;
    visSets_.at(static_cast<size_t>(chosen.category)).states.at(static_cast<size_t>(memory)).index = chosen.position;
}

std::optional<CVoDivDisplay::Place> CVoDivDisplay::FindPlace(const std::string& identifier) const {
    for (int category = 0; const CSelectorItemList& visSet : visSets_) {
        for (int position = 0; const CSelectorItem& item : visSet.items) {
            if (item.value != kNoVis && EqualNoCase(item.text.GetIdentifier(), identifier))
                return Place{category, position};
            ++position;
        }
        ++category;
    }
    return std::nullopt;
}

std::string CVoDivDisplay::KeyOf(const std::string& key, int memory) const {
    return CVoDivSelectorUserdataMgr::GetKey(key, memory, manager_.GetSetup().memoryCount);
}

CSelectorItemList& CVoDivDisplay::GetVisSet() {
    const CSelectorItem* const category = categories_.GetSelectedItem();
    return category ? visSets_[static_cast<size_t>(category->value)] : visSets_.back();
}

CVoDivDisplaySettings* CVoDivDisplay::GetCurrentSettings() {
    const CSelectorItem* const chosen = GetVisSet().GetSelectedItem();
    return chosen && chosen->value != kNoVis ? settings_[static_cast<size_t>(chosen->value)].get() : nullptr;
}

CNfVis* CVoDivDisplay::GetCurrentVis() {
    const CVoDivDisplaySettings* const settings = GetCurrentSettings();
    return settings ? &settings->GetVis() : nullptr;
}

void CVoDivDisplay::RecallMemory() {
    for (const auto& settings : settings_) settings->LoadMemory();
}

int CVoDivDisplay::GetLargestCategorySize() const {
    size_t largest = 0;
    for (const CSelectorItemList& visSet : visSets_) largest = std::max(largest, visSet.items.size());
    return static_cast<int>(largest);
}

}  // namespace nfgui
