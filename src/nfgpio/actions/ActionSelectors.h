#pragma once

#include <vector>

#include "newframeworklib/params/NfParameterCallback.h"
#include "nfgpio/actions/NfGpiActionList.h"

namespace nfgpio {

// The lists by which the operator tells an input or an event what to do: the function, and for each of its states one
// of that function's choices.
//
// Choices are known by their keys. A preset or script that has gone stays in the list, marked, and does nothing until
// it is back; its neighbour never takes its place.
class CActionSelectors : private CNfParameterCallback {
public:
    // --- While the tree is declared ---
    CNfGpiActionList actions;
    void SetFunctionSelector(CNfParameter& selector);  // when the actions are complete
    void AddStateSelector(CNfParameter& selector) { states_.push_back(&selector); }

    void Bind();    // the tree is final; the state lists are empty until now, so that stored keys are kept as they are
    void Detach();  // before the tree goes

    // --- On the worker ---
    CNfGpiAction* GetSelectedAction() const;  // null: none
    CNfParameter& GetStateSelector(int state) const { return *states_[state]; }
    void CheckActionChanged();
    bool Execute(int state, ExecuteFlags flags) const;  // false when its choice is none of the action's

private:
    enum class Missing { Keep, Forget };

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CActionSelectors"; }
    void RefreshStateLists(Missing missing);

    CNfParameter* function_ = nullptr;
    std::vector<CNfParameter*> states_;
};

}  // namespace nfgpio
