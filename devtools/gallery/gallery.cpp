// Every control of the toolkit in every state, page by page, in each skin. F1 and F2 step through the pages, F3 through
// the skins, unless an edit box has the keys. Options: page=N, skin=N (both from 0), and those of every GUI program.
#include <cstdio>
#include <memory>
#include <string>
#include <vector>

#include "Sheet.h"
#include "desktop/sdl/SdlDesktop.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfguilib/controls/selector/Selector.h"
#include "nfguilib/frames/MainWindowGL.h"
#include "nfguilib/graphics/Pictures.h"
#include "nfguilib/layout/SplitRect.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/skins/Skins.h"

namespace gallery {
namespace {

constexpr Rect kWindowRect = {40, 20, 1000, 720};
constexpr int kMargin = 12;
constexpr int kTabsHeight = 30;

class CGalleryWindow : public CMainWindowGL {
public:
    CGalleryWindow(int page, int skin) : skinIndex_(skin) {
        skins_.push_back(CreateBrennSkin());
        skins_.push_back(CreateGlisseoSkin(GlisseoVariant::Green));
        skins_.push_back(CreateMonoSkin());
        for (const auto& [order, entry] : CPageEntry::GetAll()) {
            pages_.push_back(entry);
            tabs_.items.emplace_back().text = entry->title;
        }
        tabs_.params = &tabParams_;
        tabParams_.elementId = Element::Button;
        tabParams_.minGridCell.width = 60;
        SelectPage(page);
    }
    ~CGalleryWindow() override { Destroy(); }

    bool Open(const Rect& rect) {
        CMainWindowParams params;
        params.title = "Gallery";
        params.rect = rect;
        params.skin = skins_[static_cast<size_t>(skinIndex_) % skins_.size()].get();
        params.logo = &logo_;
        params.sizeGrip = params.dockable = true;
        return Create(params) != 0;
    }

    void Destroy() override {
        sheet_.reset();
        selector_.Close();
        CMainWindowGL::Destroy();
    }

private:
    int GetPage() const { return tabs_.GetCurrentState()->index; }
    void SelectPage(int page) {
        const int count = static_cast<int>(pages_.size());
        tabs_.GetCurrentState()->index = (page % count + count) % count;
    }

    void Layout(const Rect& /*area*/, bool /*first*/) override {
        const int margin = CDPI::Scaled(kMargin);
        const auto [tabs, page] =
            SplitRectDown(GetClientRect().Shrunk(Insets::All(margin)), CDPI::Scaled(kTabsHeight), margin);
        tabParams_.manager = &GetManager();
        tabParams_.rect = tabs;
        selector_.Update(tabs_, false);

        sheet_.reset();
        sheet_ = std::make_unique<CSheet>(GetManager(), page, [this](const std::string& text) {
            std::printf("%s\n", text.c_str());
            SetStatusText(text);
        });
        pages_[GetPage()]->fill(*sheet_);
    }

    bool OnControlNotify(CControlNotify& notify) override {
        if (notify.sender == &selector_ && notify.kind == CN_SELECTIONMADE)
            GetPhysicalWindow().PostTask([this] { Redraw(); });
        return false;
    }

    bool OnWindowMessage(const WindowMessage& message) override {
        if (message.code == GM_CLOSE) PostQuit(0);
        if (message.code == GM_KEYDOWN && !GetPhysicalWindow().IsMouseBlocked()) OnKey(static_cast<int>(message.value));
        if (Rect* const rect = message.data.As<Rect>(); rect && message.code == GM_SIZING) {
            CGuiUtil::LimitSizingRect(*rect, static_cast<SizingBorder>(message.value), {320, 240}, {4096, 4096});
        }
        return CMainWindowGL::OnWindowMessage(message);
    }

    void OnKey(int key) {
        if (key == kKeyF1 || key == kKeyF2) {
            SelectPage(GetPage() + (key == kKeyF1 ? -1 : 1));
            Redraw();
        } else if (key == kKeyF2 + 1) {
            GetPhysicalWindow().PostTask([this] { ReopenInNextSkin(); });
        }
    }

    void ReopenInNextSkin() {
        const Rect rect = GetPhysicalWindow().GetWindowRect();
        Destroy();
        ++skinIndex_;
        if (!Open(rect)) PostQuit(1);
    }

    std::vector<std::unique_ptr<CSkinBase>> skins_;
    int skinIndex_;
    const CBitmapDC logo_ = LoadPicture("mark");
    std::vector<const CPageEntry*> pages_;
    CSelectorParams tabParams_;
    CSelectorItemList tabs_;
    CSelector selector_;
    std::unique_ptr<CSheet> sheet_;
};

}  // namespace
}  // namespace gallery

int main(int argc, char** argv) {
    using namespace gallery;
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    std::string commandLine;
    for (int i = 1; i < argc; ++i) commandLine += std::string(" ") + argv[i];

    std::string error;
    const auto desktop = platform::OpenDesktop(error);
    if (!desktop) {
        std::fprintf(stderr, "%s\n", error.c_str());
        return 1;
    }
    const CGuiSession session(*desktop);
    ApplyGuiOptions(commandLine);
    CGalleryWindow window(GetOptionInt(commandLine, "page", 0), GetOptionInt(commandLine, "skin", 0));
    const Size size = {CDPI::Scaled(kWindowRect.width), CDPI::Scaled(kWindowRect.height)};
    return window.Open(Rect::At(kWindowRect.Origin(), size)) ? RunMessageLoop() : 1;
}
