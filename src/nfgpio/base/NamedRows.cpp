#include "nfgpio/base/NamedRows.h"

#include "nfcommonlib/text/StringHelpers.h"

namespace nfgpio {

std::unique_ptr<CNfParameter> MakeNamed(const NfRow& row, const std::string& name, CNfParameterCallback* owner) {
    auto parameter = NfMakeParameter(row, owner);
    SearchReplace(parameter->key, "{name}", name);
    parameter->title.first.SearchReplace("{name}", name.c_str());
    parameter->Set(NfFlag::xPreset | NfFlag::NoModified);
    return parameter;
}

}  // namespace nfgpio
