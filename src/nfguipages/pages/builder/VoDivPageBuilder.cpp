#include "nfguipages/pages/builder/VoDivPageBuilder.h"

#include <algorithm>
#include <chrono>
#include <thread>
#include <utility>

#include "newframeworklib/params/NfParameter.h"
#include "nfguipages/pages/StandardPages.h"
#include "nfguipages/pages/VoDivPage.h"
#include "nfguipages/pages/builder/PageBuilderWorkers.h"
#include "nfguipages/pages/builder/PageGrid.h"

namespace nfgui {
namespace {

constexpr double kTextHeavyShare = 0.3;
constexpr int kItemsPerProgress = 4;

}  // namespace

// --- Describing ------------------------------------------------------------------------------------------------------

void CVoDivPageBuilder::AddParameter(CNfParameter* parameter) {
    if (!parameter) return;
    const CStringAbbr& category = parameter->groupTitle.first;
    // The first parameter of every category bears a group break, which says no more than that.
    bool startsGroup = GetCount() > 0 && parameter->Has(NfFlag::GroupBreak);
    if (!category.IsEmpty() && std::exchange(category_, category.GetLongestText()) != category.GetLongestText()) {
        startsGroup = !params_.headed && !params_.noCategoryBreak && GetCount() > 0;
        if (params_.headed) {
            Add({.heading = category, .sectionBreak = true});
            isSectionBreakDue_ = false;
        }
    }
    startsGroup |= isSectionBreakDue_ || parameter->Has(NfFlag::BreakBefore);
    Add({.parameter = parameter, .columnBreak = isColumnBreakDue_, .sectionBreak = startsGroup && !isColumnBreakDue_});
    isColumnBreakDue_ = false;
    isSectionBreakDue_ = parameter->Has(NfFlag::BreakAfter);
    if (parameter->displaySet >= 0) displaySetHint_ = parameter->displaySet;
}

void CVoDivPageBuilder::AddHeading(const CStringAbbr& text) {
    Add({.heading = text});
}

void CVoDivPageBuilder::ChooseKindByContent() {
    if (params_.kind != PageKind::Plain || params_.headed) return;
    const auto isMessage = [](const PageBuilderItem& entry) {
        return entry.parameter && entry.parameter->key.starts_with("message_page_text");
    };
    if (std::ranges::any_of(*this, isMessage)) {
        params_.kind = PageKind::Message;
    } else if (FindParameter("preset_author")) {
        params_.kind = PageKind::PresetMetadata;
    } else if (SplitIntoSubCategories().size() > 1) {
        params_.kind = PageKind::SubCategories;
    }
}

bool CVoDivPageBuilder::IsTextHeavy() const {
    int shown = 0;
    int texts = 0;
    for (const PageBuilderItem& entry : *this) {
        if (!entry.parameter) continue;
        ++shown;
        if (entry.parameter->controlType == nftext || entry.parameter->controlType == nfedit) ++texts;
    }
    return shown > 0 && texts >= shown * kTextHeavyShare;
}

void CVoDivPageBuilder::SetKind(PageKind kind, CVoDivAutoDelete* pageState) {
    params_.kind = kind;
    params_.pageState = pageState;
}

// --- Making the page -------------------------------------------------------------------------------------------------

std::unique_ptr<CVoDivPage> CVoDivPageBuilder::CreatePage(const Rect& area) {
    std::unique_ptr<CVoDivPage> page = MakePageFor(params_);
    page->Create({this, area});
    if (page->UsesBuilderItems()) {
        page->PrepareItems();
        CreateItems(*page);
    }
    page->Layout(area, true);
    return page;
}

void CVoDivPageBuilder::CreateItems(CVoDivPage& page) {
    for (const PageBuilderItem& entry : page.GetEntries()) {
        if (page.GetItemCount() % kItemsPerProgress == 0) ReportProgress();
        CVoDivItemParams params = page.MakeItemParams(entry.parameter);
        params.heading = entry.heading;
        page.RegisterItem(params);
    }
}

void CVoDivPageBuilder::LayoutPage(CVoDivPage& page, const Rect& area) {
    std::vector<GridEntry> entries;
    for (const PageBuilderItem& entry : page.GetEntries()) {
        const bool isSlider = entry.parameter && entry.parameter->controlType == nfslider;
        entries.push_back({!entry.parameter, isSlider, entry.columnBreak, entry.sectionBreak});
    }
    const std::vector<Rect> cells =
        LayOutPageGrid(entries, area, *params_.settings,
                       {page.GetMargin(area), params_.headed, page.LimitsCellSize(), page.ChecksEdgeSliders()});

    for (int i = 0; i < std::min<int>(page.GetItemCount(), std::ssize(cells)); ++i) {
        CVoDivItem& item = *page.GetItem(i);
        item.SetRect(cells[i]);
        params_.settings->useWorkers&& item.CanBuildOnWorker() ? QueueToPageBuilderWorker(item) : item.Build();
        ReportProgress();
    }
    while (!ArePageBuilderWorkersIdle()) {
        ReportProgress();
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

void CVoDivPageBuilder::ReportProgress() {
    params_.host->OnBuilderProgress(*this);
}

}  // namespace nfgui
