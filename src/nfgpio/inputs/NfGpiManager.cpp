#include "nfgpio/inputs/NfGpiManager.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfgpio/base/GpioWorker.h"
#include "nfgpio/base/NamedRows.h"

namespace nfgpio {
namespace {

constexpr NfRow kEnable = {.key = "gpi_enable", .title = "GPI Enable|GPI", .control = nftoggle};
constexpr NfRow kGraySource = {.key = "gpi_autogray_source_{name}",
                               .title = "GPI",
                               .control = nftoggle,
                               .set = NfFlag::NoSave | NfFlag::NoLoad,
                               .clear = NfFlag::Visible};

bool Drives(const CNfGpiAction* action, const CNfParameter* target) {
    for (int i = 0; action && i < action->GetGraySourceCount(); ++i) {
        if (action->GetGraySource(i) == target) return true;
    }
    return false;
}

}  // namespace

// --- Tree ---

void CNfGpiManager::Init(CNfGpiManagerSetup setup) {
    CNfBuilder& builder = *setup.builder;
    worker_ = setup.worker;
    items_ = std::move(setup.items);
    builder.SetGroupTitle(MakeTitle("GPI"), "GPI");
    if (setup.separateMain) builder.SetSectionTitle(MakeTitle("Main"), "gpi_main");
    enable_ = builder.AddParameter(MakeNamed(kEnable, "", this));
    DeclareItems(setup);
    DeclareGraySources(builder);
    builder.ClearSectionTitle();
    worker_->AddCheck([this] { OnTimer(); });
}

void CNfGpiManager::DeclareItems(const CNfGpiManagerSetup& setup) {
    CNfBuilder& builder = *setup.builder;
    for (size_t i = 0; i < items_.size(); ++i) items_[i]->SetDefaultTitles(static_cast<int>(i));
    size_t groupSize = std::max(setup.groupSize, 1), nextGroup = 0;
    for (size_t i = 0; i < items_.size(); ++i) {
        if (const size_t own = items_[i]->groupSize; own != 0 && own != groupSize) {
            groupSize = own;
            nextGroup = i;
        }
        if (i == nextGroup) {
            nextGroup += groupSize;
            const CStringAbbr title = GetGroupTitle(i, std::min(groupSize, items_.size() - i));
            setup.separateMain ? builder.SetSectionTitle(title) : builder.SetGroupTitle(title);
            builder.MarkNextParameter();
        }
        items_[i]->CreateParameters(builder, *worker_, *enable_);
    }
}

CStringAbbr CNfGpiManager::GetGroupTitle(size_t first, size_t count) const {
    if (!items_[first]->groupTitle.IsEmpty()) return items_[first]->groupTitle;
    const CNfGpiItem& last = *items_[first + count - 1];
    std::string span = items_[first]->name;
    if (count > 1) span += "-" + (last.shortName.empty() ? last.name : last.shortName);
    CStringAbbr title = MakeTitle("GPI Function |GPI Func |GPI ", span.c_str());
    title.AppendToAll(span);
    return title;
}

void CNfGpiManager::DeclareGraySources(CNfBuilder& builder) {
    for (const auto& item : items_) {
        for (const auto& action : item->selectors.actions) {
            for (int i = 0; i < action->GetGraySourceCount(); ++i) {
                CNfParameter* const target = action->GetGraySource(i);
                CNfParameter*& source = graySources_[target];
                if (source) continue;
                source = builder.AddParameter(MakeNamed(kGraySource, MakeSafeFileName(target->GetPath()), nullptr));
                target->AddAutoGrayCondition(NfGray::NotEqual, source, 0);
            }
        }
    }
}

void CNfGpiManager::Finalize() {
    isEnabled_ = enable_->GetValue() != 0;
    for (const auto& item : items_) {
        item->selectors.Bind();
        item->Start(isEnabled_);
    }
    UpdateGraySources();
}

void CNfGpiManager::Stop() {
    for (const auto& item : items_) item->selectors.Detach();
}

CNfGpiItem* CNfGpiManager::GetItem(int index) const {
    return index >= 0 && index < std::ssize(items_) ? items_[index].get() : nullptr;
}

void CNfGpiManager::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (parameter != enable_ || !IsValueChange(kind)) return;
    worker_->Post([this, isEnabled = enable_->GetValue() != 0] { OnEnableChanged(isEnabled); });
}

// --- On the worker ---

void CNfGpiManager::SetInput(int index, bool level) {
    if (GetItem(index)) items_[index]->SetLevel(level);
}

// Switched on by the operator, every input does at once what its contact says.
void CNfGpiManager::OnEnableChanged(bool isEnabled) {
    if (std::exchange(isEnabled_, isEnabled) == isEnabled) return;
    UpdateGraySources();
    for (const auto& item : items_) item->SetEnabled(isEnabled);
    for (const auto& item : items_) item->Apply(false);
}

void CNfGpiManager::OnTimer() {
    for (const auto& item : items_) item->OnTimer();
    UpdateGraySources();
}

void CNfGpiManager::UpdateGraySources() {
    for (const auto& [target, source] : graySources_) {
        const auto drivesIt = [target = target](const auto& item) { return Drives(item->GetSelectedAction(), target); };
        source->SetRaw(isEnabled_ && std::ranges::any_of(items_, drivesIt));
    }
}

}  // namespace nfgpio
