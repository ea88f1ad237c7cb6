#pragma once

#include <memory>

#include "nfcommonlib/text/StringAbbr.h"
#include "nfguilib/controls/adjust/ProgressAdjustBarParams.h"
#include "nfguilib/messages/WindowMessage.h"
#include "nfguipages/base/GuiWatch.h"

namespace nfgui {

class CItemControl;
class CPopupMenu;
class CUiControlBase;
class CVoDivItem;
class CVoDivItemCallback;
class CVoDivPage;
struct CPushButtonParams;
struct CVoDivPageSettings;

// What an item asks of the page that it stands on.
class CVoDivItemPageCallback {
public:
    virtual ~CVoDivItemPageCallback() = default;

    // Before the button of an item with a tag is created; may come on a thread of the page builder.
    virtual void OnItemControlParams(CVoDivItem& /*item*/, int /*tag*/, CPushButtonParams& /*params*/) {}
    virtual void FocusStep(const CVoDivItem& /*from*/, int /*step*/) {}
};

// All that it points at outlives the item.
struct CVoDivItemParams {
    void ApplySettings(const CVoDivPageSettings& pageSettings);  // takes them, and the four touch flags from them

    CNfParameter* parameter = nullptr;
    CStringAbbr heading;  // shown when there is no parameter

    const CVoDivPageSettings* settings = nullptr;
    CVirtualWindowManager* manager = nullptr;
    CVirtualWindow* parent = nullptr;
    CVoDivItemCallback* callback = nullptr;
    CVoDivPage* page = nullptr;  // only handed on, to the help
    CVoDivItemPageCallback* pageCallback = nullptr;
    int tag = 0;

    bool visible = false;
    bool touchAdjust = false;       // a tap on a bar opens the adjust page, or tells why it is grey
    bool editAsText = false;        // a text is shown here and typed on the text-entry page
    bool pressShowsReason = false;  // a grey button can be pressed, and tells why it is grey
    bool listShowsReason = false;   // the same for a drop list, whose tap also opens the adjust page
    bool useSelector = false;       // choices are laid out side by side where they fit

    // On the adjust page: the bar follows the pointer at this scale.
    std::optional<DirectScale> directScale;
    int wheelStep = 1;  // raw units

    // --- Idle: no program switches these on ---
    bool keyFace = false;  // buttons look like keys
};

// One parameter as the control that suits its type, or a heading. It follows the parameter from any thread, turns
// input into changes, and tells why the parameter cannot be changed. The parameter outlives it.
//
//     CVoDivItem item(params);
//     item.SetRect(cell);
//     item.Build();  // and again after every SetRect
class CVoDivItem : public CWindowMessageCallback {
public:
    explicit CVoDivItem(const CVoDivItemParams& params);
    ~CVoDivItem() override;  // what was typed and not yet sent is sent

    void SetRect(const Rect& rect) { rect_ = rect; }  // of the face; outlines lie around it
    Rect GetRect() const { return rect_; }
    void Build();  // creates the control or moves it, and draws it if it is visible; presents nothing
    bool CanBuildOnWorker() const;
    void SetVisible(bool visible);
    void Present();
    bool HandleWheel(int steps);  // false for a bar: the window gears the steps and calls MoveBy
    void MoveBy(int change);      // raw units; may delete the item

    CNfParameter* GetParameter() const { return params_.parameter; }
    const CVoDivItemParams& GetParams() const { return params_; }
    CUiControlBase* GetMainControl() const;  // null before Build, and for an alarm
    int GetWheelStep() const { return params_.wheelStep; }
    int GetTextSize() const;
    bool IsEditable() const;
    bool IsDisabled() const;                               // grey or protected
    CNfParameterCallback* GetSender() { return &watch_; }  // whose changes the item does not hear

    bool OnControlNotify(CControlNotify& notify) override;

private:
    void CreateControls();
    void UpdateFromParameter(int kind);
    void OpenContextMenu();

    CVoDivItemParams params_;
    Rect rect_;
    bool isBuilt_ = false;
    CGuiParameterWatch watch_;
    std::unique_ptr<CItemControl> control_;
    std::unique_ptr<CPopupMenu> contextMenu_;
};

}  // namespace nfgui
