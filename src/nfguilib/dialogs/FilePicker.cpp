#include "nfguilib/dialogs/FilePicker.h"

#include "nfguilib/controls/edit/EditBox.h"
#include "nfguilib/controls/list/ListControl.h"
#include "nfguilib/controls/menus/DropList.h"
#include "nfguilib/controls/pictures/StaticTextControl.h"
#include "nfguilib/dialogs/FolderView.h"
#include "nfguilib/dialogs/GlMessageBox.h"
#include "nfguilib/layout/SplitRect.h"
#include "nfguilib/skins/SkinBase.h"

namespace nfgui {
namespace {

using Mode = CFilePicker::Mode;

constexpr int kLongestPath = 4096;

// At 96 dpi.
constexpr Size kSize = {600, 460};
constexpr Size kLeastSize = {400, 280};
constexpr int kGap = 6;
constexpr int kRowHeight = 36;
constexpr int kButtonWidth = 110;
constexpr int kListScrollBarWidth = 20;

// For a deep folder: each form lacks one more level at its start.
CStringAbbr ShortenedForms(const std::string& folder) {
    CStringAbbr forms;
    forms = folder;
    for (size_t at = folder.find('/', 1); at < folder.size() - 1; at = folder.find('/', at + 1)) {
        forms.Add("..." + folder.substr(at));
    }
    return forms;
}

class CFileDialog : public CDialogWindow {
public:
    explicit CFileDialog(const CFilePicker& request) : request_(request), filters_(ParseFileFilters(request.filter)) {
        if (filters_.empty()) filters_.push_back({"All files", "*.*"});
        filterIndex_ = ChooseFileFilter(filters_, request.defaultExtension, request.initialPath);
        view_.SetPattern(request.mode == Mode::Folder ? "" : filters_[filterIndex_].pattern);
        view_.OpenNearest(request.initialPath);
    }
    ~CFileDialog() override { Destroy(); }

    std::string Run() {
        CMainWindowParams params = MakeParamsOver(request_.owner);
        params.title = request_.title.empty() ? GetVerb() : request_.title;
        params.rect = Rect::Of({CDPI::Scaled(kSize.width), CDPI::Scaled(kSize.height)});
        leastSize_ = {CDPI::Scaled(kLeastSize.width), CDPI::Scaled(kLeastSize.height)};
        if (CreateBlocking(request_.owner, params)) RunUntilClosed();
        return chosen_;
    }

private:
    const char* GetVerb() const {
        return request_.mode == Mode::Save ? "Save" : request_.mode == Mode::Open ? "Open" : "Select";
    }
    CListControl& GetList() const { return *FindItem("list")->GetListControl(); }
    CEditBox& GetName() const { return *FindItem("name")->GetEditBox(); }

    void AddItems() {
        const CTypeFace* const typeFace = GetSkin()->GetTypeFace(TypeFaceKind::kMessage);
        CStaticTextControlParams& folder = *AddItem(ItemKind::StaticText, 0, "folder")->GetStaticTextParams();
        folder.typeFace = typeFace;
        folder.textBuffer.horizontalAlign = HorizontalAlign::Left;
        folder.textBuffer.fit = TextFit::Keep;

        CListControlParams& list = *AddItem(ItemKind::List, 0, "list")->GetListControlParams();
        list.typeFace = typeFace;
        list.vScrollBarWidth = CDPI::Scaled(kListScrollBarWidth);
        list.columnDefs.front().indent = CDPI::Scaled(kGap);

        CEditBoxParams& name = *AddItem(ItemKind::EditBox, 0, "name")->GetEditBoxParams();
        name.typeFace = typeFace;
        name.maxLength = kLongestPath;
        name.label = "Name:  ";
        const bool namesFile =
            request_.mode != Mode::Folder && !platform::FolderExists(view_.Resolve(request_.initialPath));
        name.text = namesFile ? CFolderView::GetFileName(request_.initialPath) : "";

        CPageLayoutItem& filter = *AddItem(ItemKind::DropList, 0, "filter");
        filter.GetParams()->visible = request_.mode != Mode::Folder;
        CDropListItemList& entries = filter.GetDropList()->GetEntries();
        for (const FileFilter& each : filters_) entries.AddItem(each.description);
        entries.SelectIndex(filterIndex_);

        AddButton("ok", GetVerb());
        AddButton("cancel", "Cancel");
        CUiControlParams& up = *AddButton("up", "").GetParams();
        up.hasImage = true;
        up.bitmapId = SkinPicture::ArrowUp;
        up.toolTipText = "Up one folder";
    }

    void Layout(const Rect& /*area*/, bool first) override {
        if (first) AddItems();
        const int gap = CDPI::Scaled(kGap), row = CDPI::Scaled(kRowHeight), button = CDPI::Scaled(kButtonWidth);
        const auto [top, below] = SplitRectDown(GetClientRect().Shrunk(Insets::All(2 * gap)), row, gap);
        const auto [list, bottom] = SplitRectDown(below, below.height - 2 * (row + gap), gap);
        const auto [nameRow, lastRow] = SplitRectDown(bottom, row, gap);
        const auto [up, folder] = SplitRectAcross(top, row, gap);
        const auto [rest, cancel] = SplitRectAcrossRight(lastRow, button, gap);
        const auto [filter, ok] = SplitRectAcrossRight(rest, button, gap);
        for (const auto& [name, rect] : {std::pair{"up", up},
                                         {"folder", folder},
                                         {"list", list},
                                         {"name", nameRow},
                                         {"filter", filter},
                                         {"ok", ok},
                                         {"cancel", cancel}}) {
            FindItem(name)->SetRect(rect);
        }
        PlaceAll(first);
        if (!first) return;
        ShowFolder();
        GetName().FocusAndSelectAll();
    }

    void ShowFolder() {
        FindItem("folder")->SetText(ShortenedForms(view_.GetFolder()));
        FindItem("folder")->Redraw(true);

        CListControl& list = GetList();
        list.DeleteAllItems();
        for (const platform::FileInfo& entry : view_.GetEntries()) {
            list.AddItem(std::make_unique<CListControlItem>(entry.isFolder ? entry.name + "/" : entry.name));
        }
        list.SetSelectionAndFirst(-1, 0, false);
        FindItem("list")->Redraw(true);
    }

    void Enter(const std::string& folder) {
        if (view_.Open(folder)) ShowFolder();
    }

    bool OnItemNotify(const CPageLayoutItemNotify& from) override {
        const std::string name = from.item.name;
        const NotifyKind kind = from.notify.kind;
        const int value = static_cast<int>(from.notify.value);
        if (name == "list" && (kind == CN_ITEMSELECT || kind == CN_ITEMDBLCLICK)) {
            OnEntry(GetList().GetSelectedIndex(), kind == CN_ITEMDBLCLICK);
        } else if (name == "filter" && kind == CN_SELECTED) {
            view_.SetPattern(filters_[value].pattern);
            ShowFolder();
        } else if ((name == "ok" && kind == CN_CLICKED) || (kind == CN_EDITKEY && value == kKeyReturn)) {
            Accept(GetName().GetText());
        } else if (name == "up" && kind == CN_CLICKED) {
            if (request_.mode == Mode::Folder) GetName().SetText("");
            Enter("..");
        } else if (name == "cancel" && kind == CN_CLICKED) {
            GetPhysicalWindow().PostDestroy();
        }
        return false;
    }

    bool OnWindowMessage(const WindowMessage& message) override {
        if (message.code == GM_MOUSEWHEEL && !GetList().HasFocus()) {
            GetList().Send(message);
        } else if (message.code == GM_KEYDOWN && GetList().HasFocus()) {
            GetList().HandleKey(static_cast<int>(message.value));
            if (message.value == kKeyReturn) OnEntry(GetList().GetSelectedIndex(), true);
        }
        return CDialogWindow::OnWindowMessage(message);
    }

    void OnEntry(int index, bool isActivated) {
        if (index < 0 || index >= std::ssize(view_.GetEntries())) return;
        const platform::FileInfo entry = view_.GetEntries()[index];
        // A name for saving survives a walk through the folders.
        if (!entry.isFolder || request_.mode != Mode::Save)
            GetName().SetText(entry.isFolder && isActivated ? "" : entry.name);
        if (isActivated) entry.isFolder ? Enter(entry.name) : Accept(entry.name);
    }

    void Accept(const std::string& name) {
        std::string path = view_.Resolve(name);
        if (platform::FolderExists(path)) {
            if (request_.mode == Mode::Folder) return Finish(path.ends_with('/') ? path : path + "/");
            GetName().SetText("");
            return Enter(path);
        }
        const bool lacksExtension = !request_.defaultExtension.empty() && CFolderView::GetExtension(path).empty();
        if (lacksExtension && !path.ends_with('/') && (request_.mode == Mode::Save || !platform::FileExists(path))) {
            path += "." + request_.defaultExtension;
        }
        if (IsUsable(path)) Finish(path);
    }

    // Asks the user, or tells him why not.
    bool IsUsable(const std::string& path) {
        const auto ask = [this](const std::string& text, unsigned flags) {
            return GlMessageBox(text, GetParams().title.Get(0).c_str(), flags, &GetPhysicalWindow()) == kResultYes;
        };
        const std::string name = CFolderView::GetFileName(path);
        const bool exists = platform::FileExists(path);
        if (request_.mode == Mode::Open) return exists || ask(name + "\nThe file was not found.", kBoxError);
        if (request_.mode == Mode::Folder || !platform::FolderExists(path.substr(0, path.size() - name.size()))) {
            return ask(path + "\nThe folder was not found.", kBoxError);
        }
        return !exists || ask(name + " already exists.\nDo you want to replace it?", kBoxYesNo | kBoxDefaultSecond);
    }

    void Finish(const std::string& path) {
        chosen_ = path;
        GetPhysicalWindow().PostDestroy();
    }

    const CFilePicker request_;
    std::vector<FileFilter> filters_;
    int filterIndex_ = 0;
    CFolderView view_;
    std::string chosen_;
};

}  // namespace

std::string CFilePicker::Pick() const {
    return CFileDialog(*this).Run();
}

}  // namespace nfgui
