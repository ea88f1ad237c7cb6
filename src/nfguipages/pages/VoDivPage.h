#pragma once

#include <memory>
#include <vector>

#include "nfguipages/base/VoDivPageSettings.h"
#include "nfguipages/items/VoDivItem.h"
#include "nfguipages/pages/builder/VoDivPageBuilder.h"

namespace nfgui {

class CSkinBase;

struct CVoDivPageCreateParams {
    CVoDivPageBuilder* builder = nullptr;  // and through it the window, the settings and the core
    Rect rect;
};

// What the window shows in its page area. As it is, it lays the entries of its description out in a grid; the standard
// pages derive from it. The builder calls Create, for its items PrepareItems, and then Layout with `first`.
//
// A page draws into the window's back buffer and leaves presenting to the window. It may be deleted while one of its
// handlers waits in a modal box, so a handler that goes on afterwards holds a Watched pointer to it.
class CVoDivPage : public CWindowMessageCallback, public CVoDivItemPageCallback {
public:
    ~CVoDivPage() override;

    // --- For the window ----------------------------------------------------------------------------------------------
    void Move(const Rect& area);
    void SetVisible(bool visible);
    Rect GetRect() const { return rect_; }
    CVoDivPageBuilder& GetBuilder() const { return *builder_; }
    PageKind GetKind() const { return builder_->GetKind(); }
    virtual CStringAbbr GetTitle() const { return builder_->GetTitle(); }
    virtual void OnDisplaysChanged() {}    // another view memory was chosen
    virtual void OnLocalAudioChanged() {}  // or may have: ten times a second

    // --- For the builder ---------------------------------------------------------------------------------------------
    virtual void Create(const CVoDivPageCreateParams& params);
    virtual bool UsesBuilderItems() const { return GetKind() == PageKind::Plain; }  // an item is made for every entry
    virtual void PrepareItems() {}
    virtual const CVoDivPageBuilderItemList& GetEntries() const { return *builder_; }
    virtual void Layout(const Rect& area, bool first);
    virtual int GetMargin(const Rect& area) const;
    virtual bool ChecksEdgeSliders() const { return true; }  // a slider at the left keeps clear of the screen's edge

    // --- Items, in the order of their making -------------------------------------------------------------------------
    CVoDivItemParams MakeItemParams(CNfParameter* parameter);
    CVoDivItem& RegisterItem(const CVoDivItemParams& params);  // not built yet
    CVoDivItem* GetItem(int index) const;                      // null out of range
    int GetItemCount() const { return static_cast<int>(items_.size()); }
    void FocusStep(const CVoDivItem& from, int step) override;

    bool OnControlNotify(CControlNotify& notify) override;  // passes questions on to the help

    bool isInset = true;  // false for a page that fills a cell of another

    // --- Idle: no page answers otherwise ---
    virtual bool TakeRelayoutRequest() { return false; }  // true: the window is to lay itself out again
    virtual bool LimitsCellSize() const { return true; }

protected:
    virtual void OnSetVisible(bool /*visible*/) {}

    CVoDivItem& CreateItem(CNfParameter* parameter, const Rect& rect, int tag = 0);
    // For Layout. Without a parameter the slot stays empty.
    void CreateOrPlaceItem(bool create, CVoDivItem*& slot, CNfParameter* parameter, const Rect& rect, int tag = 0);
    static void PlaceItem(CVoDivItem* item, const Rect& rect);
    void DeleteItems();
    static int GetSmallMargin(const Rect& area);  // between the parts of a page

    // From Create on.
    CVoDivPageHost& GetHost() const { return *builder_->GetParams().host; }
    const CVoDivPageSettings& GetSettings() const { return *builder_->GetParams().settings; }
    CNfCoreDescriptor* GetCore() const { return builder_->GetParams().core; }
    CVirtualWindowManager& GetManager() const { return GetHost().GetPageManager(); }
    const CSkinBase& GetSkin() const;
    void SetupControlParams(CUiControlParams& params);  // for a control of the page's own

private:
    CVoDivPageBuilder* builder_ = nullptr;
    Rect rect_;
    bool isVisible_ = false;
    std::vector<std::unique_ptr<CVoDivItem>> items_;
};

}  // namespace nfgui
