#pragma once

#include <memory>
#include <string>

#include "nfcommonlib/text/StringAbbr.h"

class CNfCoreDescriptor;
class CNfParameter;

// All that items and pages know of the window that they stand in. Every call is made on the GUI thread, often from
// inside a control's notification: a window that is asked for another page opens it later, from the loop.
namespace nfgui {

class CVirtualWindowManager;
class CVoDivItem;
class CVoDivPage;
class CVoDivPageBuilder;
struct CControlNotify;
struct COnlineHelpContent;
struct CSelectorItemList;

enum class PageKind {
    Plain = 0,  // with headings: the presets page
    Load = 1,
    Save = 2,
    Adjust = 3,  // for a text: the text-entry page
    Display = 4,
    AudioMonitor = 5,
    FrameworkAudio = 6,
    Menu = 7,
    FileRecorder = 8,
    Password = 9,
    SubCategories = 10,
    PresetMetadata = 11,
    Message = 13,
};

// The buttons of the path bar, from the left.
enum class Crumb { Home, Instance, Core, Page, Adjust, Back, Forward };

// Answers questions in help mode. True when it has filled in the answer.
class CVoDivHelpSource {
public:
    virtual ~CVoDivHelpSource() = default;

    virtual bool GetItemHelp(const CVoDivItem& item, COnlineHelpContent& answer) = 0;
    // For a page's own control. A named one is `query.sender->layoutItem`; a selector gives the entry's index as the
    // second value.
    virtual bool GetPageHelp(CVoDivPage& page, const CControlNotify& query, COnlineHelpContent& answer) = 0;
    virtual bool GetCrumbHelp(Crumb crumb, COnlineHelpContent& answer) = 0;
};

class CVoDivItemCallback {
public:
    virtual ~CVoDivItemCallback() = default;

    // The adjust page, for one parameter. Closing it goes back to the page that asked for it.
    virtual void OnItemAdjust(CNfParameter* parameter) = 0;
    virtual CNfParameter* GetAdjustParameter() = 0;
    virtual void CloseAdjustPage() = 0;

    // A text on its way to the text-entry page and back, and that page's caption.
    virtual std::string TakeEditText() = 0;  // leaves none
    virtual void SetEditText(const std::string& text) = 0;
    virtual CStringAbbr GetEditTitle() = 0;
    virtual void SetEditTitle(const CStringAbbr& title) = 0;

    virtual void ShowTextPopup(const CStringAbbr& title, const std::string& text) = 0;
    virtual void OnItemWheel(CVoDivItem& item, int steps) = 0;
    virtual bool OnBeforeCommand(CNfParameter& /*command*/) { return true; }  // false: it is not run
    virtual CVoDivHelpSource* GetHelpSource() { return nullptr; }
    virtual bool MayAccess(const CNfParameter& /*parameter*/) const { return true; }  // the window's user
};

class CNfPageBuilderCallback {
public:
    virtual ~CNfPageBuilderCallback() = default;

    // Again and again while a page is built, so that the displays can go on. It must leave pages alone.
    virtual void OnBuilderProgress(CVoDivPageBuilder& /*builder*/) {}
};

// Where the operator stands among instances, cores and pages: the selections of these lists.
class CVoDivNavigation {
public:
    virtual ~CVoDivNavigation() = default;

    virtual CSelectorItemList& GetInstanceList() = 0;
    virtual CSelectorItemList* GetCoreList(int instance) = 0;            // null when there is no such instance
    virtual CSelectorItemList* GetPageList(int instance, int core) = 0;  // at the core's adjustment level; the same
    virtual CVoDivPage* GetOpenPage() = 0;

    // The caller has changed or cleared selections. The window stores them and opens the page that they name, or the
    // menu of the first list without a selection.
    virtual void OnNavigated() = 0;
};

class CVoDivPageHost : public CVoDivItemCallback, public CNfPageBuilderCallback {
public:
    virtual CVirtualWindowManager& GetPageManager() = 0;
    virtual CVoDivNavigation& GetNavigation() = 0;

    // The pages of the floors above: Display, AudioMonitor, FrameworkAudio, FileRecorder and Password, not yet created.
    // Null where the window has none; the description is then shown as a plain page.
    virtual std::unique_ptr<CVoDivPage> MakePage(PageKind kind) = 0;
    virtual void SetPendingPage(CVoDivPageBuilder* builder) = 0;  // opens it, also when it is the open one

    virtual bool IsFactoryMode() const = 0;
    virtual bool MayUseLocalFiles() const = 0;  // not on a front panel
    virtual void KeepLocalPresetCopy(CNfCoreDescriptor& core, const std::string& presetName) = 0;
};

}  // namespace nfgui
