#include "nfprocbase/service/ServiceUnit.h"

#include <span>
#include <utility>

#include "nfcommonlib/text/StringHelpers.h"
#include "nfprocbase/service/ServiceMgr.h"
#include "platform/files/EmbeddedFile.h"

std::span<const platform::EmbeddedFile> GetUnitTemplate();  // the one that the package brings, too

namespace {

// Inside double quotes of a unit's command line, where "%" begins a specifier.
std::string EscapePath(std::string path) {
    for (const auto& [plain, escaped] : {std::pair{"\\", "\\\\"}, {"\"", "\\\""}, {"\n", "\\n"}, {"%", "%%"}}) {
        SearchReplace(path, plain, escaped);
    }
    return path;
}

}  // namespace

std::string GetUnitName(const ServiceDescription& description) {
    return MakeSafeFileNameLower(description.name);
}

std::string MakeServiceUnit(const ServiceDescription& description, const std::string& programPath) {
    std::string text(GetUnitTemplate().front().bytes);
    SearchReplace(text, "@UNIT_DESCRIPTION@", description.displayName);
    SearchReplace(text, "@UNIT_NAME@", GetUnitName(description));
    SearchReplace(text, "@UNIT_PROGRAM@", EscapePath(programPath));
    return text;
}
