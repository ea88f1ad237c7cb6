#pragma once

#include <atomic>
#include <cstdint>
#include <optional>

#include "nfguilib/dialogs/DialogWindow.h"
#include "nfguipages/services/picker/SxChList.h"

namespace nfgui {

class CSxChPickerCallback {
public:
    // Immediate: the source is to be heard at once, and not only entered.
    virtual void OnChannelPicked(const CNfSxSrcItem& source, bool immediate) = 0;

protected:
    ~CSxChPickerCallback() = default;
};

// All that it points at outlives the window.
struct CSxChPickerParams {
    CStringAbbr title;
    CSxChPickerCallback* callback = nullptr;
    CNfSxSrcList* sources = nullptr;
    uint32_t initialChannel = 0;
    bool offersImmediateTake = false;  // a switch, with which every source that the operator selects is taken

    CPhysicalWindow* parentWindow = nullptr;  // takes no clicks meanwhile
    Cursor cursor;
    bool touchMode = false;                                 // no title bar, larger rows, and a keyboard for the search
    CVirtualPreset_SectionContainer* stateStore = nullptr;  // where it remembers its place
};

// The window in which a source of the audio-over-IP network is looked up and picked. It follows the engine's list and
// keeps the operator's place in it. It can be opened many times.
class CSxChPicker : public CDialogWindow, private CNfSxSrcListClient {
public:
    ~CSxChPicker() override { CSxChPicker::Destroy(); }

    void Open(const CSxChPickerParams& params);  // one that is open stays in its place and shows the new list
    void Destroy() override;
    bool OnWindowMessage(const WindowMessage& message) override;

    CListControl& GetList() const { return *FindItem("plmain_list")->GetListControl(); }
    const CSxChList& GetRows() const { return rows_; }

protected:
    void Layout(const Rect& area, bool first) override;
    bool OnItemNotify(const CPageLayoutItemNotify& from) override;

private:
    bool CreateOwnWindow();
    void AddItems();
    void AddTouchItems();
    void PlaceControlsBand(const Rect& band);
    Rect PlaceTouchItems(const Rect& body);  // gives what is left for the list
    void FollowSearchFocus();

    void OnSxSrcListChanged(const CNfSxSrcNotification& notification) override;
    void ShowSourceList(const CSxChPickerParams& params);
    void Refresh();
    void SetSearchText(const std::string& text);
    void ShowRows(int selected, int first, bool ensureVisible);

    bool OnKeyDown(int key, bool isInSearch);
    void OnOperatorSelected();
    void TakeSelection();
    void Choose();

    CEditBox& GetSearchBox() const { return *FindItem("plmain_edit_search")->GetEditBox(); }
    uint32_t GetSelectedChannel() const;
    bool IsImmediateTakeOn() const;

    CSxChPickerParams picker_;
    CSxChList rows_;
    CNfSxSrcList* sources_ = nullptr;  // whose client this is
    std::atomic<bool> isChangePending_{false};
    std::optional<CNfSxSrcItem> pendingTake_;
    uint32_t takenChannel_ = 0;
    bool isKeyboardShown_ = false;
};

}  // namespace nfgui
