#pragma once

#include <string>
#include <variant>

using WmiValue = std::variant<bool, std::string>;

// Idle; platform/system/SystemInfo.h is what runs. Asks the machine's management data for one property: "SELECT * FROM
// UWF_Filter", "CurrentEnabled".
class CWMI {
public:
    virtual ~CWMI() = default;
    bool Connect(const std::string& nameSpace);  // false when there is no such namespace
    void Disconnect() { nameSpace_.clear(); }

    // False when there is no such object, or it lacks the property.
    bool Query(const std::string& query, const std::string& property, WmiValue& out) const;

private:
    std::string nameSpace_;  // empty: not connected
};
