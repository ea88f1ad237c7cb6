#include "nfguipages/window/tree/LevelPages.h"

#include <algorithm>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguipages/window/WindowContext.h"
#include "nfguipages/window/tree/Placeholders.h"
#include "nftcp/client/status/NfClientStatusParameters.h"

namespace nfgui {
namespace {

constexpr std::string_view kPresetPlaceholder = "page_placeholder_preset";

// The page on which the level is chosen is the same at every level, so it stays open under the operator's hand.
void ShareLevelPage(CVoDiv_corehandler& core) {
    const CVoDiv_corehandler_adjustmentlevel& last = core.levels.back();
    if (last.firstPage < 0) return;
    for (CVoDiv_corehandler_adjustmentlevel& level : core.levels) {
        if (level.firstPage >= 0) level.pages[level.firstPage] = last.pages[last.firstPage];
    }
}

}  // namespace

// The range of a list of choices may be wider than they are.
int GetHighestLevel(const CNfParameter* level) {
    constexpr int kMostLevels = 32;  // a parameter has one exclusion bit for each
    if (!level) return 0;
    const int count = level->GetMultistringItemCount();
    int highest = count == 0 ? static_cast<int>(level->maxValue) : 0;
    for (int i = 0; i < count; ++i) highest = std::max(highest, level->GetMultistringItem(i)->Value1);
    return std::clamp(highest, 0, kMostLevels - 1);
}

CLevelPages::CLevelPages(CWindowContext& context, CPlaceholders& placeholders, CVoDiv_corehandler& core)
    : context_(context),
      placeholders_(placeholders),
      core_(core),
      levelNumber_(static_cast<int>(core.levels.size())),
      level_(core.levels.emplace_back()) {
    CVoDivPageBuilderParams master = MakeParams(MakeTitle("Master"), PageKind::Plain);
    master.headed = true;
    level_.master = std::make_unique<CVoDivPageBuilder>(master);
    CVoDivPageBuilderParams minimal = MakeParams(MakeTitle("Minimal"), PageKind::Plain);
    minimal.noCategoryBreak = true;
    level_.minimal = std::make_unique<CVoDivPageBuilder>(minimal);
}

void CLevelPages::Build(const std::vector<CNfParameter*>& parameters) {
    const auto placesPresets = [](const CNfParameter* parameter) { return parameter->key == kPresetPlaceholder; };
    if (std::ranges::none_of(parameters, placesPresets)) AddPresetPages();
    for (CNfParameter* const parameter : parameters) {
        if (placesPresets(parameter)) {
            AddPresetPages();
        } else if (IsOffered(*parameter)) {
            Add(*parameter);
        }
    }
    AddDisplayPage();
    Finish();
}

CVoDivPageBuilderParams CLevelPages::MakeParams(const CStringAbbr& title, PageKind kind) const {
    return {.title = title,
            .kind = kind,
            .core = core_.descriptor,
            .settings = &context_.pageSettings,
            .host = context_.pageHost};
}

CVoDivPageBuilder& CLevelPages::AddPage(const CVoDivPageBuilderParams& params) {
    groupPage_ = nullptr;
    return *level_.pages.emplace_back(std::make_shared<CVoDivPageBuilder>(params));
}

CVoDivPageBuilder& CLevelPages::GetPageOf(const CNfParameter& parameter) {
    const CStringAbbr& group = parameter.groupTitle.first;
    if (!groupPage_ || !EqualNoCase(groupPage_->GetTitle().Get(0), group.Get(0))) {
        groupPage_ = &AddPage(MakeParams(group, PageKind::Plain));
    }
    return *groupPage_;
}

bool CLevelPages::IsOffered(const CNfParameter& parameter) const {
    if (!parameter.Has(NfFlag::Visible) && !CPlaceholders::IsPlaceholder(parameter)) return false;
    const bool hasLevels = core_.descriptor->adjustmentLevel && !context_.options.allLevels;
    return context_.BelongsHere(parameter) && context_.MayAccess(parameter) &&
           (!hasLevels || parameter.ShownAtLevel(levelNumber_));
}

void CLevelPages::Add(CNfParameter& parameter) {
    CNfParameter* const item = placeholders_.ResolvePlaceholder(parameter);
    if (!item || placeholders_.ApplyPageRule(parameter, *this)) return;
    const bool isItem = item->Has(NfFlag::Visible) && !parameter.key.starts_with("page_placeholder_");
    if (isItem && !parameter.groupTitle.first.IsEmpty()) AddItem(parameter, *item);
}

void CLevelPages::AddItem(const CNfParameter& parameter, CNfParameter& item) {
    level_.master->AddParameter(&item);
    if (parameter.priority >= 0) level_.minimal->AddParameter(&item);

    CVoDivPageBuilder& page = GetPageOf(parameter);
    if (&item != &parameter && parameter.Has(NfFlag::BreakBefore)) page.AddSectionBreak();
    page.AddParameter(&item);
    if (&parameter == core_.descriptor->adjustmentLevel) level_.firstPage = static_cast<int>(level_.pages.size()) - 1;
}

void CLevelPages::AddPresetPages() {
    if (!core_.descriptor->HasPresets() || core_.isAccessDenied || level_.FindPage(PageKind::Load) >= 0) return;
    const CVoDiv_corehandler_adjustmentlevel& firstLevel = core_.levels.front();
    if (const int shared = firstLevel.FindPage(PageKind::Load); shared >= 0) {
        level_.pages.push_back(firstLevel.pages[shared]);
    } else {
        AddPage(MakeParams(MakeTitle("Load Preset|Load\nPreset|Load|Ld", "load_preset"), PageKind::Load));
    }
    AddPage(MakeParams(MakeTitle("Save Preset|Save\nPreset|Save|Sav|Sv", "save_preset"), PageKind::Save));
}

void CLevelPages::AddDisplayPage() {
    const CNfCoreDescriptor& descriptor = *core_.descriptor;
    const bool hasDisplays = context_.GetTree().GetVisList(std::max(descriptor.displayIndex, 0)) != nullptr;
    if (!hasDisplays || (!core_.isLocal && (descriptor.flags & CNfCoreDescriptor::DisplayPage) == 0)) return;
    AddPage(MakeParams(MakeTitle("Display Settings|Display\nSettings|Display|Disp", "display_settings"),
                       PageKind::Display));
}

void CLevelPages::Finish() {
    for (const auto& page : level_.pages) {
        page->ChooseKindByContent();
        if (page->IsTextHeavy()) page->SetSettings(&context_.textPageSettings);
        AddSelectorItem(level_.pageList, page->GetTitle());
    }
    SetSelection(level_.pageList, 0);
}

void BuildCorePages(CWindowContext& context, CPlaceholders& placeholders, CVoDiv_corehandler& core) {
    std::vector<CNfParameter*> parameters(core.descriptor->parameters->begin(), core.descriptor->parameters->end());
    CNfClientStatusParameters status;
    status.Setup(context.GetTree());
    parameters.insert(parameters.end(), status.GetParameters().begin(), status.GetParameters().end());

    const int highestLevel = GetHighestLevel(core.descriptor->adjustmentLevel);
    for (int i = 0; i <= highestLevel; ++i) CLevelPages(context, placeholders, core).Build(parameters);
    ShareLevelPage(core);
    core.lastLevel = core.GetCurrentAdjustmentLevel();
}

}  // namespace nfgui
