#include "nfguipages/window/navigation/WindowNavigation.h"

#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/base/NfProductInfo.h"
#include "nfguilib/layout/SplitRect.h"
#include "nfguipages/base/VoDivWindowHelp.h"
#include "nfguipages/window/WindowContext.h"
#include "nfguipages/window/navigation/PageOpener.h"

namespace nfgui {
namespace {

constexpr CWindowSelector::LeastCell kLeastTab = {80, 0.5f};
constexpr CWindowSelector::LeastCell kLeastPageTab = {80,
                                                      2.2f};  // tall buttons have large letters, and cut titles short
constexpr int kGapBetweenSelectors = 24;

// The rectangles of the instance and the core selector. One that offers no choice gets no room.
RectPair ShareUpperMenu(const Rect& menu, int instanceCount, int mostCores, int gap) {
    if (instanceCount < 2) return {{}, mostCores > 1 ? menu : Rect{}};
    if (mostCores < 2) return {menu, {}};
    const float share = static_cast<float>(instanceCount) / static_cast<float>(instanceCount + mostCores);
    if (menu.width <= 3 * menu.height) return SplitRectDownRatio(menu, share, gap);
    return SplitRectAcrossRatio(menu, std::min(share, 0.8f), std::min(CDPI::Scaled(kGapBetweenSelectors), 3 * gap));
}

}  // namespace

CWindowNavigation::CWindowNavigation(CWindowContext& context, CWindowTree& tree, CPageOpener& pages)
    : context_(context),
      tree_(tree),
      handlers_(tree.GetHandlers()),
      pages_(pages),
      isExpertMode_(ReadExpertMode()),
      instanceSelector_(context, kLeastTab, MakeHandlers(&CWindowNavigation::GetInstanceHelp)),
      coreSelector_(context, kLeastTab, MakeHandlers(&CWindowNavigation::GetCoreHelp)),
      pageSelector_(context, kLeastPageTab, MakeHandlers(&CWindowNavigation::GetPageHelp)) {
    crumbs_.Init(*context.pageHost, context.pageSettings);

    CVirtualPreset_item* const firstRun = context.GetUiSection()->FindOrAddItemWith("NormalMode_FirstRun", 1);
    if (!isExpertMode_ && CVirtualPreset_item::GetInt(firstRun) != 0) {
        CVirtualPreset_item::SetInt(firstRun, 0);
        tree.ClearFirstChoice();
    }
}

CWindowSelector::Handlers CWindowNavigation::MakeHandlers(bool (CWindowNavigation::*help)(int, COnlineHelpContent&)) {
    return {.onChosen = [this] { OnNavigated(); },
            .onHelp = [this, help](int index, COnlineHelpContent& answer) { return (this->*help)(index, answer); }};
}

bool CWindowNavigation::ReadExpertMode() const {
    const bool productDefault = (context_.GetProduct().flags & NfProduct::FlagA) != 0;
    if (!context_.IsNavigationOffered()) return productDefault;
    const bool initial = productDefault && !context_.params.touchLayout;
    return CVirtualPreset_item::GetInt(context_.GetUiSection()->FindOrAddItemWith("ExpertMode", initial)) != 0;
}

void CWindowNavigation::SetExpertMode(bool on) {
    isExpertMode_ = on;
    CVirtualPreset_item::SetInt(context_.GetUiSection()->FindOrAddItem("ExpertMode"), on);
    context_.Request(CWindowContext::Update::Everything);
}

// --- The current page ------------------------------------------------------------------------------------------------

CVoDivPageBuilder* CWindowNavigation::ChoosePage() {
    if (isExpertMode_) tree_.SelectFirstWhereNone();
    tree_.StoreSelections();
    if (!isExpertMode_) return ChooseTreePage();

    const CVoDiv_corehandler_adjustmentlevel* const level = handlers_.GetCurrentAdjustmentLevel();
    if (!level) return nullptr;
    const bool isSmall = context_.regions.density == LayoutDensity::Small;
    return isSmall ? level->GetPage(level->FindPage(PageKind::Display)) : level->GetCurrentPage();
}

CVoDivPageBuilder* CWindowNavigation::ChooseTreePage() {
    if (handlers_.instances.size() == 1) SetSelection(handlers_.instanceList, 0);
    CVoDiv_instancehandler* const instance = handlers_.GetCurrentInstance();
    if (!instance) return handlers_.selectorPage.get();
    const CVoDiv_corehandler_adjustmentlevel* const level = handlers_.GetCurrentAdjustmentLevel();
    if (!level) return instance->selectorPage.get();
    return level->GetCurrentPage() ? level->GetCurrentPage() : level->selectorPage.get();
}

void CWindowNavigation::SelectDisplayPage() {
    const auto hasDisplayPage = [this] {
        const CVoDiv_corehandler_adjustmentlevel* const level = handlers_.GetCurrentAdjustmentLevel();
        return level && level->FindPage(PageKind::Display) >= 0;
    };
    tree_.SelectFirstWhereNone();
    CVoDiv_instancehandler* const instance = handlers_.GetCurrentInstance();
    if (!instance) return;

    // A core without that page hands over to the first that has it.
    const int currentCore = GetSelection(instance->coreList);
    for (int core = 0; !hasDisplayPage(); ++core) {
        if (!instance->GetCore(core)) return SetSelection(instance->coreList, currentCore);
        SetSelection(instance->coreList, core);
    }
    CVoDiv_corehandler_adjustmentlevel& level = *handlers_.GetCurrentAdjustmentLevel();
    SetSelection(level.pageList, level.FindPage(PageKind::Display));
    OnNavigated();
}

void CWindowNavigation::OnNavigated() {
    pages_.LeaveAdjustPage();
    context_.Request(CWindowContext::Update::Navigation);
}

CSelectorItemList* CWindowNavigation::GetCoreList(int instance) {
    CVoDiv_instancehandler* const handler = handlers_.GetInstance(instance);
    return handler ? &handler->coreList : nullptr;
}

CSelectorItemList* CWindowNavigation::GetPageList(int instance, int core) {
    CVoDiv_instancehandler* const handler = handlers_.GetInstance(instance);
    CVoDiv_corehandler* const coreHandler = handler ? handler->GetCore(core) : nullptr;
    CVoDiv_corehandler_adjustmentlevel* const level = coreHandler ? coreHandler->GetCurrentAdjustmentLevel() : nullptr;
    return level ? &level->pageList : nullptr;
}

CVoDivPage* CWindowNavigation::GetOpenPage() {
    return pages_.GetOpenPage();
}

// --- Controls --------------------------------------------------------------------------------------------------------

void CWindowNavigation::Place() {
    const bool isShown = !context_.isLocked && context_.viewMode == ViewMode::Pages;
    if (isShown && isExpertMode_) {
        crumbs_.DisableAll();
        return PlaceTabs();
    }
    for (CWindowSelector* const selector : {&instanceSelector_, &coreSelector_, &pageSelector_}) selector->Hide();
    isShown ? crumbs_.Place(context_.regions.menu, false) : crumbs_.DisableAll();
}

void CWindowNavigation::PlaceTabs() {
    const WindowRegions& regions = context_.regions;
    const int instance = GetSelection(handlers_.instanceList);
    CSelectorItemList* const cores = GetCoreList(instance);
    const auto [instanceRect, coreRect] = ShareUpperMenu(
        regions.upperMenu, static_cast<int>(handlers_.instances.size()), tree_.GetMostCores(), regions.gap);
    instanceSelector_.Show(&handlers_.instanceList, instanceRect);
    coreSelector_.Show(cores, coreRect);
    pageSelector_.Show(cores ? GetPageList(instance, GetSelection(*cores)) : nullptr, regions.lowerMenu);
}

// --- Help ------------------------------------------------------------------------------------------------------------

bool CWindowNavigation::GetInstanceHelp(int instance, COnlineHelpContent& answer) {
    const CVoDiv_instancehandler* const handler = handlers_.GetInstance(instance);
    return handler && context_.help && context_.help->GetInstanceHelp(handler->title, answer);
}

bool CWindowNavigation::GetCoreHelp(int core, COnlineHelpContent& answer) {
    CVoDiv_instancehandler* const instance = handlers_.GetCurrentInstance();
    const CVoDiv_corehandler* const handler = instance ? instance->GetCore(core) : nullptr;
    return handler && context_.help && context_.help->GetCoreHelp(instance->title, *handler->descriptor, answer);
}

bool CWindowNavigation::GetPageHelp(int page, COnlineHelpContent& answer) {
    const CVoDiv_corehandler_adjustmentlevel* const level = handlers_.GetCurrentAdjustmentLevel();
    const CVoDivPageBuilder* const builder = !level     ? nullptr
                                             : page < 0 ? level->GetCurrentPage()
                                                        : level->GetPage(page);
    return builder && context_.help &&
           context_.help->GetCategoryHelp(handlers_.GetCurrentInstance()->title,
                                          *handlers_.GetCurrentCore()->descriptor, builder->GetTitle(), answer);
}

}  // namespace nfgui
