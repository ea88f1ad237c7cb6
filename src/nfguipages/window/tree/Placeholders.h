#pragma once

#include <functional>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

class CNfParameter;

namespace nfgui {

class CLevelPages;

// The keys by which an engine asks for what only a GUI can make. Whoever makes such a thing adds its key here before
// the pages are described. A key that ends in "*" stands for all that begin so.
class CPlaceholders {
public:
    // Gives what is shown in place of a parameter, or null for nothing. Asked once for each parameter.
    using ItemRule = std::function<CNfParameter*(CNfParameter& placeholder)>;
    // May add pages. True when that has dealt with the parameter; else it is shown like any other. Asked at each
    // adjustment level.
    using PageRule = std::function<bool(CNfParameter& parameter, CLevelPages& pages)>;

    static bool IsPlaceholder(const CNfParameter& parameter);

    void AddItemRule(std::string key, ItemRule rule) { itemRules_.emplace_back(std::move(key), std::move(rule)); }
    void AddPageRule(std::string key, PageRule rule) { pageRules_.emplace_back(std::move(key), std::move(rule)); }

    // An ordinary parameter stands for itself, a placeholder without a rule for nothing.
    CNfParameter* ResolvePlaceholder(CNfParameter& parameter);
    bool ApplyPageRule(CNfParameter& parameter, CLevelPages& pages) const;

    // What rules have made is kept here, until the pages have gone.
    template <class State>
    State& Keep(std::unique_ptr<State> state) {
        State& kept = *state;
        states_.push_back(std::move(state));
        return kept;
    }
    CNfParameter* KeepParameter(std::unique_ptr<CNfParameter> parameter);

private:
    std::vector<std::pair<std::string, ItemRule>> itemRules_;
    std::vector<std::pair<std::string, PageRule>> pageRules_;
    std::unordered_map<const CNfParameter*, CNfParameter*> resolved_;
    std::vector<std::shared_ptr<void>> states_;
};

}  // namespace nfgui
