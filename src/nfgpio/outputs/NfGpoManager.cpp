#include "nfgpio/outputs/NfGpoManager.h"

#include <algorithm>

#include "newframeworklib/params/NfParameterKinds.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfgpio/base/GpioWorker.h"
#include "nfgpio/base/NamedRows.h"
#include "nfgpio/inputs/NfGpiManager.h"

namespace nfgpio {

void CNfGpoManager::Init(CNfGpoManagerSetup setup) {
    setup_ = std::move(setup);
    CNfBuilder& builder = *setup_.builder;
    const CNfGpoDest* previous = nullptr;
    int index = 0;
    for (const auto& output : setup_.outputs) {
        if (!previous || previous->groupTitle.GetIdentifier() != output->groupTitle.GetIdentifier() ||
            !SameText(previous->kindTitle, output->kindTitle)) {
            builder.SetGroupTitle(output->kindTitle);
            builder.SetSectionTitle(output->groupTitle);
        }
        output->CreateParameters(builder, setup_.gpiManager ? setup_.gpiManager->GetItem(index++) : nullptr, this);
        previous = output.get();
    }
    builder.ClearSectionTitle();
    setup_.worker->AddCheck([this] { OnTimer(); });
}

void CNfGpoManager::Finalize() {
    CollectSources();
    for (const auto& output : setup_.outputs) output->OfferSources(sources_);
    OnTimer();
}

void CNfGpoManager::CollectSources() {
    for (int i = 0; i < setup_.builder->GetParameterCount(); ++i) {
        CNfParameter* const parameter = setup_.builder->GetParameter(i);
        if (!parameter || !IsTwoStateAlarm(*parameter)) continue;
        sources_.push_back({parameter, DescribeSource(*parameter)});
        parameter->AddCallback(this);
    }
}

CNfParameterMultistringItem CNfGpoManager::DescribeSource(const CNfParameter& alarm) const {
    const CStringAbbr& instance = setup_.builder->GetInstanceTitle(alarm.instance)->first;
    const CStringAbbr& core = setup_.builder->FindCoreDescriptor(alarm.instance, alarm.core)->title.first;
    const CStringAbbr own = alarm.GetTitle().first;

    CStringAbbr title = own;
    if (setup_.prefixInstance) {
        title = CStringAbbr::StringAbbrCat(instance, &own, ": ");
        title.Add(instance.GetShortest() + ":\n" + own.GetShortest());
        title.Add(own.GetShortest());
    }
    std::string key = ToLowerString(instance.GetShortest() + "_" + core.GetShortest() + "_" + own.GetShortest());
    const auto hasKey = [&key](const CNfGpoSrc& source) { return source.item.Identifier == key; };
    if (std::ranges::any_of(sources_, hasKey)) key += "_" + ToLowerString(alarm.key);  // or settings would mix them up
    return {title, static_cast<int>(sources_.size()), key.c_str()};
}

void CNfGpoManager::NfParameterCallback(CNfParameterCallback*, CNfParameter*, int kind, void*) {
    if (IsValueChange(kind)) setup_.worker->Wake();
}

void CNfGpoManager::OnTimer() {
    const platform::TickMs now = platform::TickCount();
    bool hasChanged = false;
    for (const auto& output : setup_.outputs) hasChanged |= output->UpdateOutput(sources_, now);
    if (hasChanged && setup_.callback) setup_.callback->OnGpoOutputsChanged(*this);
}

}  // namespace nfgpio
