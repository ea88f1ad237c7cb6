#include "nfguilib/controls/selector/SelectorForms.h"

#include <algorithm>

#include "nfguilib/controls/buttons/PushButton.h"
#include "nfguilib/controls/list/ListControl.h"
#include "nfguilib/controls/menus/DropList.h"
#include "nfguilib/skins/SkinBase.h"

namespace nfgui {
namespace {

using Content = CSelectorForm::Content;

constexpr uint32_t kMenuShownMs = 1500;  // after a step of the wheel

template <class Params>
Params MakeParams(const Content& content, CUiControlBase& selector) {
    Params params;
    static_cast<CUiControlParams&>(params) = content.params;
    params.notifyTarget = &selector;
    params.locked = content.state.locked;
    params.grayed = content.state.grayed;
    params.drawOnCreate = false;
    return params;
}

// Codes that change nothing are left out, since some of them present.
void Apply(CUiControlBase& control, const CUiControlParams& wanted) {
    control.Send({GM_SETRECT, 0, &wanted.rect});
    if (control.IsVisible() != wanted.visible) control.Send({GM_SHOW, wanted.visible});
    if (control.IsDisabled() != wanted.locked) control.Send({GM_DISABLE, wanted.locked});
    if (control.IsGrayed() != wanted.grayed) control.Send({GM_SETGRAYED, wanted.grayed});
}

class CButtonsForm final : public CSelectorForm {
public:
    explicit CButtonsForm(CUiControlBase& selector) : selector_(selector) {}

    void Update(const Content& content) override {
        const int count = static_cast<int>(content.list.items.size());
        const Insets margins =
            selector_.GetSkin().GetFrame(content.params.elementId, content.params.rect.GetSize()).contentMargins;
        const std::vector<Rect> cells =
            PlaceGridButtons(content.params, {content.list.gridColumns, content.list.gridRows}, count, margins);
        auto params = MakeParams<CPushButtonParams>(content, selector_);
        params.buttonMode = ButtonMode::Toggle;
        params.toggleBehaviour = ToggleBehaviour::ByOwner;

        buttons_.resize(cells.size());
        for (size_t i = 0; i < cells.size(); ++i) {
            params.rect = cells[i];
            params.userData = static_cast<intptr_t>(i);
            params.text = content.list.items[i].text;
            params.grayed = content.state.grayed || content.list.items[i].disabled;
            std::unique_ptr<CPushButton>& button = buttons_[i];
            if (!button) button = std::make_unique<CPushButton>();
            if (!button->IsCreated()) {
                button->Create(params);
                continue;
            }
            button->GetControlParams().text = params.text;
            Apply(*button, params);
            button->Send({GM_REDRAW});
        }
    }

    void Select(int index, bool present) override {
        for (int i = 0; i < std::ssize(buttons_); ++i) {
            if (buttons_[i]->GetToggleState() == (i == index)) continue;
            buttons_[i]->SetToggleState(i == index);
            buttons_[i]->Redraw(present);
        }
    }

    void Present() override {
        for (const auto& button : buttons_) button->Present();
    }

    int IndexOfHelp(const CControlNotify& query) override { return static_cast<int>(query.userData); }

private:
    CUiControlBase& selector_;
    std::vector<std::unique_ptr<CPushButton>> buttons_;
};

// With a frame, the selector's own window shows that and is the drop list's parent.
class CDropListForm final : public CSelectorForm {
public:
    explicit CDropListForm(CUiControlBase& selector) : selector_(selector) {}
    ~CDropListForm() override { selector_.Send({GM_SHOW, false}); }

    void Update(const Content& content) override {
        CDropListParams params = MakeDropListParams(content);
        if (content.params.frameStyle != Element::Plain) {
            selector_.Send({GM_SHOW, params.visible});
            selector_.Redraw();
            params.parent = &selector_;
            params.rect = Rect::Of(selector_.GetSize()).Shrunk(Insets::All(1));
            selector_.GetSkin().ShrinkByFrame(params.rect, content.params.frameStyle, selector_.GetSize());
        }
        if (content.haveItemsChanged || !dropList_->IsCreated()) FillEntries(content.list.items);
        dropList_->GetEntries().SelectIndex(content.state.index);
        if (!dropList_->IsCreated()) return dropList_->Create(params);

        dropList_->GetControlParams().placeholder = params.placeholder;
        dropList_->SetReferenceValue(params.reference);
        dropList_->SetHighlightDifferent(params.highlightDifferent);
        dropList_->Send({GM_SETRECT, 0, &params.rect});
        dropList_->Send({GM_RESIZEBUFFER});  // before anything draws it
        Apply(*dropList_, params);
        dropList_->Send({GM_REDRAW});
    }

    void Select(int index, bool present) override {
        dropList_->GetEntries().SelectIndex(index);
        dropList_->UpdateSelection(present);
    }

    void Present() override { selector_.IsVisible() ? selector_.Present() : dropList_->Present(); }

    bool Step(int delta) override {
        if (!dropList_->IsVisible()) return false;
        dropList_->ScrollAutoOpen(delta, kMenuShownMs);
        return true;
    }

    int IndexOfHelp(const CControlNotify& /*query*/) override { return dropList_->GetCurrentIndex(); }

private:
    CDropListParams MakeDropListParams(const Content& content) const {
        const CSelectorParams& from = content.params;
        auto params = MakeParams<CDropListParams>(content, selector_);
        params.placeholder = content.list.title;
        params.reference = content.state.referenceValue;
        params.highlightDifferent = content.state.highlightDifferent;
        if (from.menuRows > 0) params.menuRows = from.menuRows;
        if (from.minRowHeight > 0) params.minRowHeight = from.minRowHeight;
        if (from.maxRowHeight > 0) params.maxRowHeight = from.maxRowHeight;
        params.minMenuWidth = from.minMenuWidth;
        params.maxMenuWidth = from.maxMenuWidth;
        params.menuScrollBarWidth = from.menuScrollBarWidth;
        params.noArrowArea = from.noArrowArea;
        params.openUpward = from.openUpward;
        return params;
    }

    void FillEntries(const std::vector<CSelectorItem>& items) {
        CDropListItemList& entries = dropList_->GetEntries();
        entries.DeleteAllItems();
        for (const CSelectorItem& item : items) {
            CDropListItem& entry = entries.AddItem("", entries.GetCount());
            entry.text = item.text;
            entry.grayed = item.disabled;
        }
    }

    CUiControlBase& selector_;
    const std::unique_ptr<CDropList> dropList_ = std::make_unique<CDropList>();
};

class CListForm final : public CSelectorForm {
public:
    explicit CListForm(CUiControlBase& selector) : selector_(selector) {}

    void Update(const Content& content) override {
        auto params = MakeParams<CListControlParams>(content, selector_);
        params.elementId = Element::MenuItem;  // a button's frame leaves no face in a low row
        params.gridMode = true;
        params.balanceGrid = content.params.balanceRows;
        params.columns = content.list.listColumns;
        params.rows = content.list.listRows;
        params.columnDefs.front().align = HorizontalAlign::Centre;
        const int rowHeight = params.rect.height / std::max(params.rows, 1);
        params.typeFace = content.params.listTypeFace
                              ? content.params.listTypeFace
                              : selector_.GetSkin().GetTypeFace(TypeFaceKind::kCaption, rowHeight);
        if (list_->IsCreated()) {
            CListControlParams& present = list_->GetControlParams();
            present.columns = params.columns;
            present.rows = params.rows;
            present.balanceGrid = params.balanceGrid;
            list_->Send({GM_SETTYPEFACE, 0, params.typeFace});
            Apply(*list_, params);
        } else {
            list_->Create(params);
        }
        if (content.haveItemsChanged || list_->GetItemCount() == 0) FillEntries(content);
        list_->SetSpotlightMode(content.state.highlightDifferent);
        list_->SetSpotlightIndex(content.state.referenceValue);
        list_->Send({GM_REDRAW});
    }

    void Select(int index, bool present) override {
        list_->SetSelection(index, false);
        list_->Send({GM_REDRAW, present});
    }

    void Present() override { list_->Present(); }

    int IndexOfHelp(const CControlNotify& query) override {
        return list_->HitTest(UnpackPoint(query.value) - list_->GetRect().Origin());
    }

private:
    void FillEntries(const Content& content) {
        list_->DeleteAllItems();
        for (const CSelectorItem& item : content.list.items) {
            auto entry = std::make_unique<CListControlItem>();
            entry->SetColumnText(0, item.text);
            entry->id = list_->GetItemCount();
            entry->disabled = item.disabled;
            entry->disabledText = item.name;
            if (content.params.shrinkListTexts) entry->textFit = TextFit::ShortenThenShrink;
            list_->AddItem(std::move(entry));
        }
    }

    CUiControlBase& selector_;
    const std::unique_ptr<CListControl> list_ = std::make_unique<CListControl>();
};

}  // namespace

std::unique_ptr<CSelectorForm> CSelectorForm::Make(SelectorMode mode, CUiControlBase& selector) {
    if (mode == SelectorMode::Buttons) return std::make_unique<CButtonsForm>(selector);
    if (mode == SelectorMode::DropList) return std::make_unique<CDropListForm>(selector);
    if (mode == SelectorMode::List) return std::make_unique<CListForm>(selector);
    return nullptr;
}

}  // namespace nfgui
