#include "nfguipages/displays/memories/VoDivDisplayMgr.h"

#include <algorithm>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/vis/NfVisList.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguipages/base/VoDivSelectorUserdata.h"
#include "nfguipages/displays/VoDivDisplayCallback.h"
#include "nfguipages/displays/memories/VoDivDisplay.h"
#include "nfguipages/displays/memories/VoDivDisplaySettings.h"

namespace nfgui {
namespace {

constexpr const char* kMeterDelayKey = "MeterDelay";

CVirtualPreset_section& DisplaySection(CVirtualPreset_SectionContainer& managerSection, int display) {
    return *managerSection.FindOrAddSection(FormatString("display%i", display).c_str());
}

}  // namespace

CVoDivDisplayMgr::CVoDivDisplayMgr() = default;
CVoDivDisplayMgr::~CVoDivDisplayMgr() = default;

void CVoDivDisplayMgr::Init(const CVoDivDisplayMgrSetup& setup) {
    setup_ = setup;
    if (setup.section->GetItemCount() == 0 && setup.section->GetSectionCount() == 0) WriteDefaultMemories();
    CreateMeterDelay();
    for (int index = 0; index < setup.displayCount; ++index) {
        const int n = index + 1;
        const std::string titles = FormatString("Display %i|Display\n%i|Disp\n%i|Disp %i|%i", n, n, n, n, n);
        displaySet_.items.push_back(
            {.text = MakeTitle(titles.c_str(), FormatString("display_%i", n).c_str()), .value = index});
        displays_.push_back(std::make_unique<CVoDivDisplay>(*this, index, DisplaySection(*setup.section, index)));
    }
    setup.callback->RegisterSelectionSet(displaySet_);
    setup.callback->GetSelectorUserdataMgr().Bind(displaySet_, "display_curpage", setup.section);
}

void CVoDivDisplayMgr::WriteDefaultMemories() const {
    for (const CNfVisList_DefaultConfig& entry : setup_.visList->GetDefaultConfigs()) {
        if (!entry.vis || entry.memory >= setup_.memoryCount) continue;
        const auto selectionKey = [&](const std::string& key) {
            return CVoDivSelectorUserdataMgr::GetKey(key, entry.memory, setup_.memoryCount);
        };
        const auto write = [](CVirtualPreset_section& section, const std::string& key, const std::string& text) {
            CVirtualPreset_item::SetValue(section.FindOrAddItem(key.c_str()), text);
        };
        CVirtualPreset_section& display = DisplaySection(*setup_.section, entry.display);
        const std::string category = entry.vis->categoryTitle.GetIdentifier();
        write(display, selectionKey("VisCat"), category);
        write(display, selectionKey("VisCat_" + category), entry.vis->GetIdentifier());

        // What is no parameter of the instrument chooses its audio source.
        CVirtualPreset_section& instrument = *display.FindOrAddSection(entry.vis->GetIdentifier().c_str());
        for (const auto& [key, text] : entry.settings) {
            const bool isParameter = entry.vis->GetParameters()->FindByName(key.c_str()) != nullptr;
            write(instrument, isParameter ? CVoDivDisplaySettings::ParameterKey(key, entry.memory) : selectionKey(key),
                  text);
        }
    }
}

void CVoDivDisplayMgr::CreateMeterDelay() {
    constexpr int kLongestSeconds = 600;  // whatever the engine says: a display keeps that much audio
    meterDelay_ = CNfParameter::Create(this);
    meterDelay_->key = "meter_delay";
    meterDelay_->title = MakeTitle("Delay: %.0f ms|Delay: %.0f|Dly: %.0f");
    meterDelay_->scale = 1.0f / kMeterDelayStepMs;
    meterDelay_->maxValue =
        std::clamp(setup_.client->GetProductInfo().meterDelayLimit, 0, kLongestSeconds) * 1000 / kMeterDelayStepMs;
    meterDelay_->Finalize();
    meterDelay_->SetValue(this, CVirtualPreset_item::GetInt(setup_.section->FindOrAddItemWith(kMeterDelayKey, 0)));
}

void CVoDivDisplayMgr::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (!parameter || (kind != NfKind::Changed && kind != NfKind::ClientChanged)) return;
    CVirtualPreset_item::SetInt(setup_.section->FindOrAddItem(kMeterDelayKey), parameter->GetValue());
}

void CVoDivDisplayMgr::RecallMemories() {
    for (const auto& display : displays_) display->RecallMemory();
}

void CVoDivDisplayMgr::DestroyDisplays() {
    displays_.clear();
}

CVoDivDisplay* CVoDivDisplayMgr::GetDisplay(int index) const {
    return index >= 0 && index < GetDisplayCount() ? displays_[static_cast<size_t>(index)].get() : nullptr;
}

CVoDivDisplay* CVoDivDisplayMgr::GetCurrentDisplay() const {
    const CSelectorItem* const chosen = displaySet_.GetSelectedItem();
    return chosen ? GetDisplay(chosen->value) : nullptr;
}

}  // namespace nfgui
