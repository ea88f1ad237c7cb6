#include "nfgpio/actions/ActionSelectors.h"

#include <algorithm>

#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfgpio/base/NamedRows.h"

namespace nfgpio {
namespace {

using Items = std::vector<CNfParameterMultistringItem>;

Items ListChoices(const CNfGpiAction* action) {
    Items items;
    const int count = action ? action->GetChoiceCount() : 0;
    for (int i = 0; i < count; ++i) items.emplace_back(action->GetChoice(i), i);
    return items;
}

bool HasKey(const Items& items, const std::string& key) {
    return std::ranges::any_of(items, [&](const auto& item) { return EqualNoCase(item.GetIdentifier(), key); });
}

// Its value is one beyond the action's choices.
void AddMissing(Items& items, const std::string& key) {
    CStringAbbr title;
    title = key + " (missing)";
    items.emplace_back(title, static_cast<int>(items.size()), key.c_str());
}

}  // namespace

void CActionSelectors::SetFunctionSelector(CNfParameter& selector) {
    function_ = &selector;
    for (int i = 0; i < actions.GetCount(); ++i) {
        selector.AddMultistringItem(actions.GetItem(i)->GetTitle(), i, actions.GetItem(i)->GetKey().c_str());
    }
}

void CActionSelectors::Bind() {
    for (const auto& action : actions) action->Bind();
    function_->AddCallback(this);
    RefreshStateLists(Missing::Keep);
}

void CActionSelectors::Detach() {
    function_->RemoveCallback(this);
    for (const auto& action : actions) action->Detach();
}

CNfGpiAction* CActionSelectors::GetSelectedAction() const {
    return actions.GetItem(function_->GetValue());
}

// Not handed to the worker: a script that has chosen the function goes on to choose a state at once.
void CActionSelectors::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (parameter && IsValueChange(kind)) RefreshStateLists(Missing::Forget);
}

void CActionSelectors::CheckActionChanged() {
    CNfGpiAction* const action = GetSelectedAction();
    if (action && action->TestAndClearChanged()) RefreshStateLists(Missing::Keep);
}

void CActionSelectors::RefreshStateLists(Missing missing) {
    const CNfGpiAction* const action = GetSelectedAction();
    const Items choices = ListChoices(action);
    for (CNfParameter* const state : states_) {
        const std::string key = state->GetValueText();
        const bool isMissing = !key.empty() && !HasKey(choices, key);
        Items items = choices;
        if (isMissing && missing == Missing::Keep) AddMissing(items, key);
        state->UpdateMultiStringListTo(&items, nullptr);
        if (isMissing && missing == Missing::Forget) state->SetValue(nullptr, 0);
    }
    if (action != GetSelectedAction()) RefreshStateLists(Missing::Forget);  // another thread has changed it meanwhile
}

bool CActionSelectors::Execute(int state, ExecuteFlags flags) const {
    CNfGpiAction* const action = GetSelectedAction();
    if (!action) return false;
    // Looked up by its key, since the lists may be a moment behind the action.
    const std::string key = states_[state]->GetValueText();
    for (int choice = 0; choice < action->GetChoiceCount(); ++choice) {
        if (!EqualNoCase(action->GetChoice(choice).GetIdentifier(), key)) continue;
        action->Execute(choice, key, flags);
        return true;
    }
    return false;
}

}  // namespace nfgpio
