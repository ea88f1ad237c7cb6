#include "nfcommonlib/idle/system/Wmi.h"

#include <array>
#include <string_view>

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/system/SystemInfo.h"

namespace {

struct Property {
    std::string_view nameSpace, className, name;
    bool (*read)(WmiValue& out);  // false when the machine has no such object
};

constexpr auto kProperties = std::to_array<Property>({
    {"root\\standardcimv2\\embedded", "UWF_Filter", "CurrentEnabled",
     [](WmiValue& out) {
         const platform::WriteFilterState state = platform::ReadWriteFilterState();
         out = state == platform::WriteFilterState::Enabled;
         return state != platform::WriteFilterState::Absent;
     }},
});

}  // namespace

bool CWMI::Connect(const std::string& nameSpace) {
    Disconnect();
    for (const Property& property : kProperties) {
        if (EqualNoCase(property.nameSpace, nameSpace)) nameSpace_ = nameSpace;
    }
    return !nameSpace_.empty();
}

bool CWMI::Query(const std::string& query, const std::string& property, WmiValue& out) const {
    for (const Property& known : kProperties) {
        if (EqualNoCase(known.nameSpace, nameSpace_) && EqualNoCase(known.name, property) &&
            FindWordNoCase(query, std::string("from ").append(known.className)) >= 0) {
            return known.read(out);
        }
    }
    return false;
}
