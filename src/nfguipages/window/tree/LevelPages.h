#pragma once

#include <string>

#include "nfguipages/window/tree/Handlers.h"

namespace nfgui {

class CPlaceholders;
class CWindowContext;

// Describes the pages of one core at one adjustment level. Parameters fall into pages by their group title, in their
// order; placeholders bring the standard pages.
class CLevelPages {
public:
    // Adds the next level to the core.
    CLevelPages(CWindowContext& context, CPlaceholders& placeholders, CVoDiv_corehandler& core);

    void Build(const std::vector<CNfParameter*>& parameters);

    // For page rules.
    CVoDivPageBuilderParams MakeParams(const CStringAbbr& title, PageKind kind) const;
    CVoDivPageBuilder& AddPage(const CVoDivPageBuilderParams& params);
    CVoDivPageBuilder& GetPageOf(const CNfParameter& parameter);  // that of its group, which is begun if need be
    const CVoDiv_corehandler& GetCore() const { return core_; }

private:
    bool IsOffered(const CNfParameter& parameter) const;
    void Add(CNfParameter& parameter);
    void AddItem(const CNfParameter& parameter, CNfParameter& item);
    void AddPresetPages();
    void AddDisplayPage();
    void Finish();

    CWindowContext& context_;
    CPlaceholders& placeholders_;
    CVoDiv_corehandler& core_;
    const int levelNumber_;
    CVoDiv_corehandler_adjustmentlevel& level_;
    CVoDivPageBuilder* groupPage_ = nullptr;  // the one that is being filled
};

// All levels of a core, with the link's status as its last page.
void BuildCorePages(CWindowContext& context, CPlaceholders& placeholders, CVoDiv_corehandler& core);

int GetHighestLevel(const CNfParameter* level);  // of a core's adjustment level; 0 without one

}  // namespace nfgui
