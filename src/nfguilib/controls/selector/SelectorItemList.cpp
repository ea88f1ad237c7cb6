#include "nfguilib/controls/selector/SelectorItemList.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/text/StringHelpers.h"

namespace nfgui {
namespace {

constexpr int kWholeText = -2;

template <class Matches>
std::optional<int> Find(const std::vector<CSelectorItem>& items, Matches matches) {
    const auto found = std::ranges::find_if(items, matches);
    return found == items.end() ? std::optional<int>() : static_cast<int>(found - items.begin());
}

bool Select(CSelectorState* state, std::optional<int> index) {
    if (state && index) state->index = *index;
    return state && index;
}

}  // namespace

const CSelectorState* CSelectorItemList::GetCurrentState() const {
    if (states.empty()) return nullptr;
    const bool isNamed = currentState && *currentState >= 0 && *currentState < std::ssize(states);
    return &states[isNamed ? *currentState : 0];
}

CSelectorState* CSelectorItemList::GetCurrentState() {
    return const_cast<CSelectorState*>(std::as_const(*this).GetCurrentState());
}

const CSelectorItem* CSelectorItemList::GetItem(int index) const {
    return index >= 0 && index < std::ssize(items) ? &items[index] : nullptr;
}

const CSelectorItem* CSelectorItemList::GetSelectedItem() const {
    return states.empty() ? nullptr : GetItem(GetCurrentState()->index);
}

const CSelectorItem* CSelectorItemList::GetSelectedItemOfState(int state) const {
    return state >= 0 && state < std::ssize(states) ? GetItem(states[state].index) : nullptr;
}

bool CSelectorItemList::SelectByKey(const std::string& identifier) {
    const auto hasKey = [&](const CSelectorItem& item) { return EqualNoCase(item.text.GetIdentifier(), identifier); };
    return Select(GetCurrentState(), Find(items, hasKey));
}

bool CSelectorItemList::SelectByText(const std::string& text) {
    const auto hasText = [&](const CSelectorItem& item) {
        return item.text.FindIndexByText(text.c_str(), kWholeText) >= 0;
    };
    return Select(GetCurrentState(), Find(items, hasText));
}

bool CSelectorItemList::SelectByValue(int value) {
    return Select(GetCurrentState(), Find(items, [&](const CSelectorItem& item) { return item.value == value; }));
}

std::optional<int> CSelectorItemList::FindByShortText(const std::string& text) const {
    return Find(items, [&](const CSelectorItem& item) { return EqualNoCase(item.text.GetShortest(), text); });
}

void CSelectorItemList::ResetStates(int value) {
    for (CSelectorState& state : states) state.index = state.referenceValue = value;
}

}  // namespace nfgui
