#pragma once

#include <cstdint>
#include <string>
#include <vector>

class CNfParameter;

// How a condition compares the raw value of its source with its own value. Numbers are stored and sent.
namespace NfGray {
enum : int { Ignored = 0, Equal, NotEqual, Greater, Less, AtLeast, AtMost, LuaArgument };
}

// The reasons for which a parameter, or one choice of it, is shown grey: any one that holds is enough.
//
// Conditions with the operator LuaArgument hold nothing by themselves: their sources are the arguments a[1], a[2] ...
// of the expression that the first of them carries.
class CNfParameterAutoGrayList {
public:
    struct Condition {
        int op = NfGray::Ignored;
        CNfParameter* source = nullptr;
        int32_t value = 0;
        std::string expression;
        int32_t sourceIndex = -1;  // of a condition that was read and is not resolved yet
    };

    void AddCondition(int op, CNfParameter* source, int value, const char* expression = "");  // null source: not added
    void AppendConditionsFrom(const CNfParameterAutoGrayList& other);
    void Clear() { conditions_.clear(); }
    bool HasSource(const CNfParameter* source) const;
    void ForgetSource(const CNfParameter* source);  // it is going away: its conditions hold no more

    int GetCount() const { return static_cast<int>(conditions_.size()); }
    const std::vector<Condition>& GetConditions() const { return conditions_; }
    std::vector<Condition>& GetConditions() { return conditions_; }

    std::vector<int32_t> GetArguments() const;
    bool IsHolding() const;
    // For each condition that holds, a line feed and the title of its source with the value that it has.
    std::string DescribeConditions() const;

private:
    bool Holds(const Condition& condition) const;

    std::vector<Condition> conditions_;
};
