#include "newframeworklib/choices/NfGrayList.h"

#include <algorithm>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/texts/NfExpression.h"

void CNfParameterAutoGrayList::AddCondition(int op, CNfParameter* source, int value, const char* expression) {
    if (!source) return;
    conditions_.push_back({op, source, value, expression ? expression : "", -1});
}

void CNfParameterAutoGrayList::AppendConditionsFrom(const CNfParameterAutoGrayList& other) {
    const std::vector<Condition> added = other.conditions_;  // may be this list
    conditions_.insert(conditions_.end(), added.begin(), added.end());
}

bool CNfParameterAutoGrayList::HasSource(const CNfParameter* source) const {
    return std::any_of(conditions_.begin(), conditions_.end(),
                       [source](const Condition& condition) { return condition.source == source; });
}

void CNfParameterAutoGrayList::ForgetSource(const CNfParameter* source) {
    for (Condition& condition : conditions_) {
        if (condition.source == source) condition.source = nullptr;
    }
}

bool CNfParameterAutoGrayList::Holds(const Condition& condition) const {
    if (!condition.source) return false;
    const CNfParameter& source = *condition.source->GetTopMaster();
    const int32_t raw = source.GetValue();
    int32_t value = condition.value;
    // "Off" of a toggle is written as -1 in some sets.
    if (value == -1 && source.controlType == nftoggle) value = 0;
    switch (condition.op) {
        case NfGray::Equal:
            return raw == value;
        case NfGray::NotEqual:
            return raw != value;
        case NfGray::Greater:
            return raw > value;
        case NfGray::Less:
            return raw < value;
        case NfGray::AtLeast:
            return raw >= value;
        case NfGray::AtMost:
            return raw <= value;
        default:
            return false;
    }
}

std::vector<int32_t> CNfParameterAutoGrayList::GetArguments() const {
    std::vector<int32_t> arguments;
    for (const Condition& condition : conditions_) {
        if (condition.op != NfGray::LuaArgument) continue;
        arguments.push_back(condition.source ? condition.source->GetValue() : 0);
    }
    return arguments;
}

bool CNfParameterAutoGrayList::IsHolding() const {
    const std::string* expression = nullptr;
    for (const Condition& condition : conditions_) {
        if (Holds(condition)) return true;
        if (condition.op == NfGray::LuaArgument && !expression) expression = &condition.expression;
    }
    return expression && NfExpression::EvaluateCondition(*expression, GetArguments()).value_or(false);
}

std::string CNfParameterAutoGrayList::DescribeConditions() const {
    std::string out;
    for (const Condition& condition : conditions_) {
        if (!Holds(condition)) continue;
        CStringAbbr title;
        condition.source->GetTitleWithValue(title);
        out += "\n" + title.Get(0);
    }
    return out;
}
