#include "farview/base/Variant.h"

#include <algorithm>
#include <string>

#include "nfcommonlib/text/StringHelpers.h"

namespace farview {
namespace {

using nfgui::BuildVariant;

constexpr Variant kVariants[] = {
    {"GL", "GlRemote", 8200, BuildVariant::GL},
    {"KV", "KvRemote", 9700, BuildVariant::KV},
    {"TX", "TxRemote", 9700, BuildVariant::TX},
    {"", "Farview", 7300, BuildVariant::Standard},
};

// Volatile, or the compiler would make the choice.
[[gnu::section(".farview.variant"), gnu::used]] volatile char marker[30] = "01234567890123456789012345678";

}  // namespace

const Variant& GetVariant() {
    const std::string start = {marker[0], marker[1]};
    return *std::ranges::find_if(kVariants, [&](const Variant& variant) { return start.starts_with(variant.marker); });
}

bool IsVariantName(std::string_view name) {
    return std::ranges::any_of(kVariants, [&](const Variant& variant) { return EqualNoCase(variant.name, name); });
}

}  // namespace farview
