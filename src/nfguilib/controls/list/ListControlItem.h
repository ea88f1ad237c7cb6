#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "nfcommonlib/text/StringAbbr.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfguilib/skins/SkinIds.h"
#include "nfguilib/text/TextStyle.h"
#include "nfguilib/text/TypeFace.h"

// The entries of a list control, and where it gets them from.
namespace nfgui {

class CListControlItem_Interface {
public:
    virtual CStringAbbr GetColumnText(int column) const = 0;  // empty when there is no such column
    virtual SkinPicture GetIconId() const = 0;
    virtual float GetIconScale() const = 0;
    virtual bool IsIconBesideText() const = 0;  // else the icon takes the place of the text
    virtual bool IsHighlighted() const = 0;
    virtual bool IsDisabled() const = 0;              // greyed; the keys select it, the pointer does not
    virtual std::string GetDisabledText() const = 0;  // the reason, for the tooltip
    virtual bool UsesAltColours() const = 0;
    virtual bool HasOwnColours() const = 0;
    virtual TextColour GetOwnTextColour() const = 0;
    virtual TextColour GetOwnShadowColour() const = 0;
    virtual TextFit GetTextFit() const = 0;

protected:
    ~CListControlItem_Interface() = default;
};

// The standard entry. After changing one that is shown, call the list's InvalidateAndRefresh.
class CListControlItem : public CListControlItem_Interface {
public:
    CListControlItem() = default;
    explicit CListControlItem(const std::string& text) { SetColumnText(0, text.c_str()); }
    virtual ~CListControlItem() = default;

    // True when that changed anything.
    bool SetColumnText(int column, const char* text);
    bool SetColumnText(int column, const CStringAbbr& text);

    CStringAbbr GetColumnText(int column) const override;
    SkinPicture GetIconId() const override { return iconId; }
    float GetIconScale() const override { return iconScale; }
    bool IsIconBesideText() const override { return iconBesideText; }
    bool IsHighlighted() const override { return highlighted; }
    bool IsDisabled() const override { return disabled; }
    std::string GetDisabledText() const override { return disabledText; }
    bool UsesAltColours() const override { return altColours; }
    bool HasOwnColours() const override { return ownColours; }
    TextColour GetOwnTextColour() const override { return ownTextColour; }
    TextColour GetOwnShadowColour() const override { return ownShadowColour; }
    TextFit GetTextFit() const override { return textFit; }

    std::vector<CStringAbbr> columns;
    int id = 0;  // this and the next are the owner's
    intptr_t userData = 0;
    SkinPicture iconId = SkinPicture::None;
    float iconScale = 1;
    bool iconBesideText = false;
    bool highlighted = false;
    bool disabled = false;
    std::string disabledText;
    bool altColours = false;
    bool ownColours = false;
    TextColour ownTextColour = 0;
    TextColour ownShadowColour = 0;
    TextFit textFit = TextFit::Shorten;
};

// A source of entries. The list reads it between Lock and Unlock, so another thread may change it under that lock.
class CListControlItemList_Interface {
public:
    virtual int GetCount() = 0;
    virtual CListControlItem_Interface* GetItem(int index) = 0;  // null when out of range
    virtual void Lock() = 0;
    virtual void Unlock() = 0;

protected:
    ~CListControlItemList_Interface() = default;
};

// The source that every list has of its own. No operation takes the lock by itself.
class CListControlItemList final : public CListControlItemList_Interface {
public:
    int GetCount() override { return static_cast<int>(items_.size()); }
    CListControlItem* GetItem(int index) override;
    void Lock() override { mutex_.Lock(); }
    void Unlock() override { mutex_.Unlock(); }

    CListControlItem& Add(std::unique_ptr<CListControlItem> item) { return InsertAfter(std::move(item), GetCount()); }
    CListControlItem& InsertAfter(std::unique_ptr<CListControlItem> item, int index);  // negative: at the front
    void DeleteAll() { items_.clear(); }
    void DeleteLast() { DeleteAt(GetCount() - 1); }
    void DeleteAt(int index);

    // The first entry with that text in any column and length, whatever the case; -1 when there is none.
    int FindByText(const std::string& text) const;
    CListControlItem* GetByText(const std::string& text) { return GetItem(FindByText(text)); }
    int FindById(int id) const;

private:
    std::vector<std::unique_ptr<CListControlItem>> items_;
    CSimpleMutex mutex_{"CListControlItemList::mutexList"};
};

}  // namespace nfgui
