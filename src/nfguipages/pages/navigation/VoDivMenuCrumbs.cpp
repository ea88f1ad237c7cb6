#include "nfguipages/pages/navigation/VoDivMenuCrumbs.h"

#include <algorithm>

#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/controls/OnlineHelpContent.h"
#include "nfguilib/controls/buttons/PushButton.h"
#include "nfguilib/controls/menus/PopupMenu.h"
#include "nfguilib/layout/SpaceEvenly.h"
#include "nfguilib/layout/SplitRect.h"
#include "nfguilib/skins/ControlBitmapLib.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/text/TypeFace.h"
#include "nfguilib/windows/VirtualWindowManager.h"
#include "nfguipages/pages/VoDivPage.h"
#include "nfguipages/pages/navigation/Selections.h"

namespace nfgui {
namespace {

constexpr int kGapPixels = 6;
constexpr int kHoldMs = 600;
constexpr int kHistoryRowPixels = 40;
constexpr int kHistoryOverhangPixels = 151;  // to the left of the back button

bool IsArrow(Crumb crumb) {
    return crumb == Crumb::Back || crumb == Crumb::Forward;
}

bool HasPage(const CSelectorItemList& pages, const std::string& key) {
    return std::ranges::any_of(pages.items,
                               [&](const CSelectorItem& page) { return page.text.GetIdentifier() == key; });
}

// For a core with a selected page.
CVoDivMenuCrumbs::Visit MakeVisit(CVoDivNavigation& navigation, int instance, int core) {
    const CStringAbbr& instanceTitle = navigation.GetInstanceList().GetItem(instance)->text;
    const CStringAbbr& coreTitle = navigation.GetCoreList(instance)->GetItem(core)->text;
    const CStringAbbr& pageTitle = navigation.GetPageList(instance, core)->GetSelectedItem()->text;
    CStringAbbr title = pageTitle.SingleLineOnly();
    for (std::string& variant : title.Variants) {
        const int length = static_cast<int>(variant.size());
        variant = instanceTitle.GetByLength(length) + ": " + coreTitle.GetByLength(length) + ": " + variant;
    }
    return {instance, core, pageTitle.GetIdentifier(), title};
}

}  // namespace

// The titles of the crumbs up to the current one, which is the last.
struct CVoDivMenuCrumbs::Path {
    bool Reaches(Crumb crumb) const { return static_cast<size_t>(crumb) < titles.size(); }
    bool EndsAt(Crumb crumb) const { return static_cast<size_t>(crumb) + 1 == titles.size(); }

    std::vector<CStringAbbr> titles;
    int instance = -1;
    int core = -1;
    bool hasInstanceChoice = false;
};

bool CVoDivMenuCrumbs::Visit::IsSamePage(const Visit& other) const {
    return instance == other.instance && core == other.core && pageKey == other.pageKey;
}

CVoDivMenuCrumbs::CVoDivMenuCrumbs() = default;
CVoDivMenuCrumbs::~CVoDivMenuCrumbs() = default;

void CVoDivMenuCrumbs::Init(CVoDivPageHost& host, const CVoDivPageSettings& settings) {
    host_ = &host;
    settings_ = &settings;
    history_.clear();
    position_ = -1;
}

CVoDivMenuCrumbs::Path CVoDivMenuCrumbs::GetPath() const {
    CVoDivNavigation& navigation = host_->GetNavigation();
    const CStringAbbr home = MakeTitle("Home");
    const CSelectorItemList& instances = navigation.GetInstanceList();
    Path path{
        .titles = {home}, .instance = SelectedIndexOf(&instances), .hasInstanceChoice = instances.items.size() > 1};
    if (path.instance < 0) return path;
    path.titles.push_back(path.hasInstanceChoice ? instances.GetSelectedItem()->text : home);

    const CSelectorItemList* const cores = navigation.GetCoreList(path.instance);
    path.core = SelectedIndexOf(cores);
    if (path.core < 0) return path;
    path.titles.push_back(cores->GetSelectedItem()->text);

    const CSelectorItemList* const pages = navigation.GetPageList(path.instance, path.core);
    const CVoDivPage* const open = navigation.GetOpenPage();
    if (SelectedIndexOf(pages) < 0 || !open) return path;
    path.titles.push_back(pages->GetSelectedItem()->text);
    if (open->GetKind() == PageKind::Adjust) path.titles.push_back(open->GetTitle());
    return path;
}

// --- The history -----------------------------------------------------------------------------------------------------

// A page that the core's present adjustment level lacks gives way to the one that the core shows.
void CVoDivMenuCrumbs::RefreshHistory() {
    CVoDivNavigation& navigation = host_->GetNavigation();
    std::vector<Visit> kept;
    int position = -1;
    for (int i = 0; i < std::ssize(history_); ++i) {
        Visit visit = history_[i];
        const CSelectorItemList* const pages = navigation.GetPageList(visit.instance, visit.core);
        if (SelectedIndexOf(pages) >= 0 && !HasPage(*pages, visit.pageKey)) {
            visit = MakeVisit(navigation, visit.instance, visit.core);
        }
        const auto same = std::ranges::find_if(kept, [&](const Visit& each) { return each.IsSamePage(visit); });
        if (i == position_) position = static_cast<int>(same - kept.begin());
        if (same == kept.end()) kept.push_back(visit);
    }
    history_ = std::move(kept);
    position_ = position;
}

// A page stands in the history once, after the one from which it was last reached.
void CVoDivMenuCrumbs::NoteVisit(const Path& path) {
    const Visit visit = MakeVisit(host_->GetNavigation(), path.instance, path.core);
    const auto same = std::ranges::find_if(history_, [&](const Visit& each) { return each.IsSamePage(visit); });
    if (same != history_.end()) {
        const int index = static_cast<int>(same - history_.begin());
        if (index == position_) return;
        if (index < position_) --position_;
        history_.erase(same);
    }
    history_.insert(history_.begin() + ++position_, visit);
}

void CVoDivMenuCrumbs::GoToHistory(int position) {
    if (position < 0 || position >= std::ssize(history_)) return;
    position_ = position;
    const Visit& visit = history_[position];
    CVoDivNavigation& navigation = host_->GetNavigation();
    SelectIndexIn(&navigation.GetInstanceList(), visit.instance);
    SelectIndexIn(navigation.GetCoreList(visit.instance), visit.core);
    if (CSelectorItemList* pages = navigation.GetPageList(visit.instance, visit.core))
        pages->SelectByKey(visit.pageKey);
    navigation.OnNavigated();
}

void CVoDivMenuCrumbs::ShowHistoryList() {
    if (!historyMenu_) historyMenu_ = std::make_unique<CPopupMenu>();
    historyMenu_->Close();
    CDropListItemList& entries = historyMenu_->GetEntries();
    entries.DeleteAllItems();
    for (const Visit& visit : history_) entries.AddItem("", entries.GetCount()).text = visit.title;
    if (!entries.SelectIndex(position_)) return;

    CVirtualWindowManager& manager = host_->GetPageManager();
    const CPushButton& back = *GetButton(Crumb::Back);
    const int left = std::max(back.GetRect().x - CDPI::Scaled(kHistoryOverhangPixels), 0);
    const int rowHeight = CDPI::Scaled(kHistoryRowPixels);
    historyMenu_->Open({.manager = &manager,
                        .target = this,
                        .position = manager.GetPhysicalWindow()->WindowToScreen({left, back.GetRect().Bottom()}),
                        .width = manager.GetSize().width - left,
                        .rowHeight = rowHeight,
                        .rows = std::max((manager.GetSize().height - back.GetRect().Bottom()) / rowHeight, 1),
                        .scrollBarWidth = settings_->touch ? 50 : 0,
                        .cursor = settings_->cursor});
}

// --- The buttons -----------------------------------------------------------------------------------------------------

// From a menu or an adjust page, which the history leaves out, it is the page from which that was opened.
int CVoDivMenuCrumbs::GetBackPosition(const Path& path) const {
    return path.EndsAt(Crumb::Page) ? position_ - 1 : position_;
}

bool CVoDivMenuCrumbs::CanUse(Crumb crumb, const Path& path) const {
    if (crumb == Crumb::Back) return GetBackPosition(path) >= 0;
    if (crumb == Crumb::Forward) return position_ + 1 < std::ssize(history_);
    return path.Reaches(crumb) && !path.EndsAt(crumb);
}

void CVoDivMenuCrumbs::Place(const Rect& rect, bool present) {
    RefreshHistory();
    const Path path = GetPath();
    if (path.EndsAt(Crumb::Page)) NoteVisit(path);

    const double height = rect.height;
    const double unit = rect.width / (path.hasInstanceChoice ? 7.0 : 6.0);
    const int homeWidth = static_cast<int>(std::min(3 * height, std::max(1.5 * height, 0.7 * unit)));
    const double squareArrowsWidth = std::min(5 * height, std::max(2 * height + 12, 1.3 * unit));
    const int arrowsWidth = static_cast<int>(squareArrowsWidth * GetFontWidthScale());  // pixels may be wider than high
    const auto [home, rest] = SplitRectAcross(rect, homeWidth, kGapPixels);
    const auto [middle, arrows] = SplitRectAcrossRight(rest, arrowsWidth, kGapPixels);
    CLayout_SpaceEvenly_Across crumbCells(middle, path.hasInstanceChoice ? 4 : 3, kGapPixels);
    CLayout_SpaceEvenly_Across arrowCells(arrows, 2, kGapPixels);

    PlaceButton(Crumb::Home, path.hasInstanceChoice ? home : Rect{}, path);
    PlaceButton(Crumb::Instance, path.hasInstanceChoice ? crumbCells.NextCell() : home, path);
    for (const Crumb crumb : {Crumb::Core, Crumb::Page, Crumb::Adjust}) PlaceButton(crumb, crumbCells.NextCell(), path);
    for (const Crumb crumb : {Crumb::Back, Crumb::Forward}) PlaceButton(crumb, arrowCells.NextCell(), path);
    if (!present) return;
    for (const auto& button : buttons_) button->Present();
}

// One that cannot be used has no face. It is drawn all the same, which wipes out what it showed.
void CVoDivMenuCrumbs::PlaceButton(Crumb crumb, const Rect& cell, const Path& path) {
    CVirtualWindowManager& manager = host_->GetPageManager();
    std::unique_ptr<CPushButton>& button = buttons_[static_cast<size_t>(crumb)];
    if (!button) button = std::make_unique<CPushButton>();
    if (!button->IsCreated()) {
        CPushButtonParams params;
        params.manager = &manager;
        params.notifyTarget = this;
        params.userData = static_cast<intptr_t>(crumb);
        params.visible = false;
        params.dimWhenLocked = params.hasImage = IsArrow(crumb);
        params.bitmapId = crumb == Crumb::Back ? SkinPicture::TriangleLeft : SkinPicture::TriangleRight;
        params.holdTimeMs = IsArrow(crumb) ? kHoldMs : 0;
        button->Create(params);
    }
    const bool canUse = CanUse(crumb, path);
    const Insets margins = manager.GetSkin()->GetFrame(Element::Key, cell.GetSize()).secondInsets;
    const Rect rect = cell.IsEmpty() ? Rect{} : cell.Grown(margins);
    button->Send({GM_SHOW, false});
    button->GetControlParams().text = path.Reaches(crumb) ? path.titles[static_cast<size_t>(crumb)] : CStringAbbr();
    button->Send({GM_SETELEMENT, static_cast<intptr_t>(canUse ? Element::Key : Element::Plain)});
    button->Send({GM_SETRECT, 0, &rect});
    button->Send({GM_DISABLE, !canUse});
    button->Send({GM_SHOW, !rect.IsEmpty()});
}

void CVoDivMenuCrumbs::DisableAll() {
    for (const auto& button : buttons_) {
        if (button) button->Send({GM_SHOW, false});
    }
}

void CVoDivMenuCrumbs::DestroyButtons() {
    historyMenu_.reset();
    buttons_ = {};
}

// A crumb leads to the menu of the level below it, which opens when that has no selection.
void CVoDivMenuCrumbs::Navigate(Crumb crumb) {
    const Path path = GetPath();
    if (!CanUse(crumb, path)) return;
    if (crumb == Crumb::Back) return GoToHistory(GetBackPosition(path));
    if (crumb == Crumb::Forward) return GoToHistory(position_ + 1);

    CVoDivNavigation& navigation = host_->GetNavigation();
    if (crumb == Crumb::Home && path.hasInstanceChoice) {
        SelectIndexIn(&navigation.GetInstanceList(), -1);
    } else if (crumb == Crumb::Home || crumb == Crumb::Instance) {
        SelectIndexIn(navigation.GetCoreList(path.instance), -1);
    } else if (crumb == Crumb::Core) {
        SelectIndexIn(navigation.GetPageList(path.instance, path.core), -1);
    }
    navigation.OnNavigated();
}

bool CVoDivMenuCrumbs::OnControlNotify(CControlNotify& notify) {
    if (notify.kindCode == ControlKind::PopupMenu) {
        if (notify.kind == CN_SELECTED) GoToHistory(notify.data.As<CDropListItem>()->value);
        return true;
    }
    const auto crumb = static_cast<Crumb>(notify.userData);
    if (notify.kind == CN_HELP) {
        CVoDivHelpSource* const help = host_->GetHelpSource();
        return help && help->GetCrumbHelp(crumb, *notify.data.As<COnlineHelpContent>());
    }
    if (notify.kind == CN_CLICKED) Navigate(crumb);
    if (notify.kind == CN_HOLD) ShowHistoryList();
    return notify.kind == CN_CLICKED || notify.kind == CN_HOLD;
}

}  // namespace nfgui
