#pragma once

#include <memory>
#include <optional>
#include <string>

#include "nfguilib/controls/UiControlBase.h"
#include "nfguilib/controls/list/ListControlItem.h"
#include "nfguilib/controls/list/ListControlParams.h"
#include "nfguilib/controls/list/ListGeometry.h"

namespace nfgui {

class CListPainter;
class CListPointer;
class CScrollBarControl;

// Entries in a vertical list, a horizontal strip or a grid. Only what is visible is drawn, so the count costs nothing.
//
//     list->Create(params);
//     for (const std::string& name : names) list->AddItem(std::make_unique<CListControlItem>(name));
//     list->SetSelection(0, true);
//     list->Refresh(true);
//
// Notifications carry the index as value and the CListControlItem_Interface as data, if there is one:
//   CN_ITEMHOT       the selection has moved while the pointer is held; -1 when it has left the entries
//   CN_ITEMSELECT    a click or tap, also on the entry that was selected; a key; the wheel with `wheelSelects`
//   CN_ITEMDBLCLICK  on the selected entry
//   CN_ITEMCLICK     a click on a disabled entry
class CListControl : public CUiControlBase {
public:
    CListControl();
    ~CListControl() override;

    void Create(const CListControlParams& params);  // entries may be added before
    void Destroy() override;                        // keeps the entries
    void Close();                                   // deletes them too
    CListControlParams& GetControlParams() { return params_; }
    const CListControlParams& GetControlParams() const { return params_; }

    // --- The list's own entries. Nothing here draws ------------------------------------------------------------------
    CListControlItem& AddItem(std::unique_ptr<CListControlItem> item);
    CListControlItem& InsertItem(std::unique_ptr<CListControlItem> item, int afterIndex);
    void DeleteAllItems();  // only this one changes the selected index
    CListControlItem* GetItem(int index);
    CListControlItem* GetSelectedItem() { return GetItem(selected_); }
    int FindItemByText(const std::string& text) const { return items_.FindByText(text); }

    // --- The entries that are shown: those of `itemSource`, if there is one ------------------------------------------
    int GetItemCount() { return GetSource().GetCount(); }
    CListControlItem_Interface* GetSourceItem(int index);
    CListControlItem_Interface* GetSelectedSourceItem() { return GetSourceItem(selected_); }
    void LockItems();  // these two nest, whatever the source's lock does
    void UnlockItems();

    // --- Selection and scrolling. The setters neither draw nor notify ------------------------------------------------
    int GetSelectedIndex() const { return selected_; }
    void SetSelection(int index, bool ensureVisible);
    void SetSelectionAndFirst(int index, int first, bool ensureVisible);
    bool IsSelectionVisible() const;  // or next after the last visible entry
    int GetFirstVisible() const { return first_; }
    int GetVisibleCount() const { return geometry_.GetSlotCount(); }
    bool IsScrolling() const;  // by the scroll bar or a swipe
    // The list takes no keys by itself: its owner passes on Up, Down, Page Up, Page Down, Home and End. With Ctrl they
    // scroll. False for any other key.
    bool HandleKey(int key);

    // While the spotlight is on another entry than the selected one, all the others take the alternate colours.
    void SetSpotlightMode(bool on);
    void SetSpotlightIndex(int index);

    // --- Drawing -----------------------------------------------------------------------------------------------------
    bool Redraw() override;  // does nothing while entries, selection and scroll position are as last drawn
    void Refresh(bool present);
    void InvalidateAndRefresh(bool present);
    void RedrawEntries(bool present);  // of a grid, only the cells whose frame or colour has changed
    void Relayout() { Layout(true); }

    // --- Geometry, in the control's coordinates ----------------------------------------------------------------------
    int HitTest(Point point);                                               // the entry's index, or -1
    Rect& GetCell(int index) { return geometry_.GetSlot(index - first_); }  // of a visible entry
    Rect GetCellRect(int index) const;                                      // empty when it is not visible
    Rect GetItemScreenRect(int index) const { return GetCellRect(index).Moved(GetScreenRect().Origin()); }
    double GetRowPitch() const { return geometry_.GetPitch(); }
    const CTypeFace* GetTypeFace() const;

    // --- Idle: no program switches these on --------------------------------------------------------------------------
    void DeleteLastItem();
    void DeleteItem(int index);
    CListControlItem* GetItemByText(const std::string& text) { return items_.GetByText(text); }
    int FindItemById(int id) const { return items_.FindById(id); }
    void LockSource() { GetSource().Lock(); }
    void UnlockSource() { GetSource().Unlock(); }
    void SelectIndexNotify(int index) { SetSelection(index, true); }
    void SyncScrollBars() { ScrollTo(first_); }
    int GetFrameOverhead() const { return GetSize().height - geometry_.GetArea().height; }
    // Whether the user has pressed, dragged, scrolled or typed in the list.
    bool WasTouched() const { return wasTouched_; }
    void ClearTouched() { wasTouched_ = false; }
    void SetTouched() { wasTouched_ = true; }

protected:
    bool OnMessage(const WindowMessage& message) override;
    bool OnControlNotify(CControlNotify& notify) override;

private:
    friend class CListPointer;
    class CItemsLock;

    struct PaintKey {
        int count;
        int selected;
        int first;
        Rect rect;
        bool operator==(const PaintKey&) const = default;
    };

    CListControlItemList_Interface& GetSource() {
        return IsCreated() && params_.itemSource ? *params_.itemSource : items_;
    }
    void Layout(bool ensureVisible);
    void ScrollSelectionIntoView();
    int ClampFirst(int first);
    void ScrollTo(int first);
    void UpdateScrollBar();
    bool DrawSlot(int slot);
    void NotifyPainted();

    bool OnWheel(const WindowMessage& message);
    std::optional<int> GetKeyStep(int key) const;
    void SelectIfEnabled(int index);
    void NotifySelection(NotifyKind kind);
    void NotifyEntry(NotifyKind kind, int index);

    CListControlParams params_;
    CListControlItemList items_;
    CListControlItemList_Interface* lockedSource_ = nullptr;
    int lockDepth_ = 0;

    int selected_ = -1;
    int first_ = 0;
    int lastHotReported_ = -1;
    int lastSelectReported_ = -1;
    bool isSpotlightOn_ = false;
    int spotlightIndex_ = -1;
    bool wasTouched_ = false;

    CListGeometry geometry_;
    Rect layoutRect_;  // for which it was made
    std::optional<PaintKey> painted_;
    std::unique_ptr<CListPainter> painter_;
    std::unique_ptr<CListPointer> pointer_;
    std::unique_ptr<CScrollBarControl> scrollBar_;
};

}  // namespace nfgui
