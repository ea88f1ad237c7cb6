#pragma once

#include <memory>
#include <string>

#include "nfguilib/graphics/Drawing.h"
#include "nfguipages/base/VoDivPageHost.h"
#include "nfguipages/pages/builder/VoDivPageBuilderItemList.h"

namespace nfgui {

class CVoDivAutoDelete;
struct CVoDivPageSettings;

// One of the three lists of the navigation, as a page of the kind Menu shows it.
struct CVoDivMenu {
    enum class Level { None = -1, Instances = 1, Cores = 2, Pages = 3 };

    Level level = Level::None;
    CSelectorItemList* selection = nullptr;
};

// All that it points at outlives the builder.
struct CVoDivPageBuilderParams {
    CStringAbbr title;  // its identifier is the page's key
    PageKind kind = PageKind::Plain;
    CNfCoreDescriptor* core = nullptr;
    const CVoDivPageSettings* settings = nullptr;
    CVoDivPageHost* host = nullptr;

    // For single kinds.
    int outputNumber = 0;                   // AudioMonitor: 0 programme, 1 MPX
    CVoDivAutoDelete* pageState = nullptr;  // FrameworkAudio, FileRecorder, Password
    CVoDivMenu menu;

    // --- Idle: no page that is shown has these ---
    bool headed = false;           // every category gets a heading
    bool noCategoryBreak = false;  // a new category starts no group
};

// The description of one page, which lives as long as the window. The page itself is made from it each time that it is
// opened, and must be deleted before it.
//
//     CVoDivPageBuilder builder({.title = title, .core = core, .settings = &settings, .host = &window});
//     for (CNfParameter* parameter : shown) builder.AddParameter(parameter);
//     builder.ChooseKindByContent();
//     page = builder.CreatePage(area);
//     page->SetVisible(true);  // draws it; the window presents the area
class CVoDivPageBuilder : public CVoDivPageBuilderItemList {
public:
    explicit CVoDivPageBuilder(const CVoDivPageBuilderParams& params) : params_(params) {}

    // --- Describing --------------------------------------------------------------------------------------------------
    void AddParameter(CNfParameter* parameter);
    void AddSectionBreak() { isSectionBreakDue_ = true; }

    // When all is added: a plain page becomes one of preset metadata, a message or sub-categories if it holds that.
    void ChooseKindByContent();
    bool IsTextHeavy() const;  // it wants the settings for text pages
    void SetKind(PageKind kind, CVoDivAutoDelete* pageState = nullptr);
    void SetSettings(const CVoDivPageSettings* settings) { params_.settings = settings; }

    const CVoDivPageBuilderParams& GetParams() const { return params_; }
    const CStringAbbr& GetTitle() const { return params_.title; }
    PageKind GetKind() const { return params_.kind; }
    int GetDisplaySetHint() const { return displaySetHint_; }  // of the last parameter that names one; -1: none

    // --- Making the page ---------------------------------------------------------------------------------------------
    std::unique_ptr<CVoDivPage> CreatePage(const Rect& area);  // its items are still hidden
    void CreateItems(CVoDivPage& page);
    void LayoutPage(CVoDivPage& page, const Rect& area);
    void ReportProgress();

    int subCategory = 0;  // the one that was chosen last

    // --- Idle: no program switches these on ---
    void AddHeading(const CStringAbbr& text);
    void AddColumnBreak() { isColumnBreakDue_ = true; }

private:
    CVoDivPageBuilderParams params_;
    std::string category_;
    bool isColumnBreakDue_ = false;
    bool isSectionBreakDue_ = false;
    int displaySetHint_ = -1;
};

}  // namespace nfgui
