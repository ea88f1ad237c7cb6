#include "nfguipages/window/tree/Placeholders.h"

#include "newframeworklib/params/NfParameter.h"

namespace nfgui {
namespace {

constexpr std::string_view kItemPrefix = "placeholder_";

template <class Rule>
const Rule* FindRule(const std::vector<std::pair<std::string, Rule>>& rules, std::string_view key) {
    for (const auto& [pattern, rule] : rules) {
        const bool isPrefix = pattern.ends_with('*');
        if (isPrefix ? key.starts_with(std::string_view(pattern).substr(0, pattern.size() - 1)) : key == pattern) {
            return &rule;
        }
    }
    return nullptr;
}

}  // namespace

bool CPlaceholders::IsPlaceholder(const CNfParameter& parameter) {
    return parameter.key.starts_with(kItemPrefix) || parameter.key.starts_with("page_placeholder_");
}

CNfParameter* CPlaceholders::ResolvePlaceholder(CNfParameter& parameter) {
    const ItemRule* const rule = FindRule(itemRules_, parameter.key);
    if (!rule) return parameter.key.starts_with(kItemPrefix) ? nullptr : &parameter;
    if (!resolved_.contains(&parameter)) resolved_[&parameter] = (*rule)(parameter);
    return resolved_[&parameter];
}

bool CPlaceholders::ApplyPageRule(CNfParameter& parameter, CLevelPages& pages) const {
    const PageRule* const rule = FindRule(pageRules_, parameter.key);
    return rule && (*rule)(parameter, pages);
}

CNfParameter* CPlaceholders::KeepParameter(std::unique_ptr<CNfParameter> parameter) {
    return &Keep(std::move(parameter));
}

}  // namespace nfgui
