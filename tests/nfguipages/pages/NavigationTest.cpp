#include <gmock/gmock.h>

#include "nfguilib/controls/buttons/PushButton.h"
#include "nfguipages/fixture/PageBench.h"
#include "nfguipages/pages/navigation/VoDivMenuCrumbs.h"
#include "nfguipages/pages/navigation/VoDivPage_SubCategories.h"

namespace nfgui {
namespace {

using testing::ElementsAre;

class Navigation : public CPageBench {
protected:
    Navigation() {
        instances.items = {{MakeTitle("Radio")}};
        cores.items = {{MakeTitle("Input/Output")}, {MakeTitle("Processor")}};
        for (const char* key : {"input", "station", "clipper"}) pages.items.push_back({MakeTitle(key)});
        instances.states[0].index = 0;
        pageRect = pageRect.Shrunk({.top = 50});
        crumbs.Init(*this, settings);
    }

    void OnNavigated() override {
        if (const CSelectorItem* chosen = cores.GetSelectedItem() ? pages.GetSelectedItem() : nullptr) {
            SetPendingPage(&Describe(chosen->text.GetIdentifier()));
        } else if (cores.GetSelectedItem()) {
            SetPendingPage(&Describe({.kind = PageKind::Menu, .menu = {CVoDivMenu::Level::Pages, &pages}}));
        } else {
            SetPendingPage(&Describe({.kind = PageKind::Menu, .menu = {CVoDivMenu::Level::Cores, &cores}}));
        }
    }

    void Settle() {
        desktop.RunPending();
        crumbs.Place({10, 10, 880, 40}, true);
    }
    void Visit(int index) {
        cores.states[0].index = 0;
        pages.states[0].index = index;
        OnNavigated();
        Settle();
    }
    void Use(Crumb crumb) {
        Click(crumbs.GetButton(crumb)->GetRect().Centre());
        Settle();
    }
    std::string History() const {
        std::string text;
        for (int i = 0; i < std::ssize(crumbs.GetHistory()); ++i) {
            text += (i == crumbs.GetHistoryPosition() ? " >" : " ") + crumbs.GetHistory()[i].pageKey;
        }
        return text;
    }

    CVoDivMenuCrumbs crumbs;
};

TEST_F(Navigation, MenusLeadDownAndCrumbsUp) {
    pages.states[0].index = 2;
    OnNavigated();
    Settle();
    EXPECT_EQ(crumbs.GetButton(Crumb::Instance)->GetControlParams().text.Get(0), "Home");
    EXPECT_FALSE(crumbs.GetButton(Crumb::Home)->IsVisible());
    Click(pageRect.Centre() + Point{200, 50});
    Settle();
    EXPECT_EQ(cores.states[0].index, 1);
    ASSERT_EQ(page->GetKind(), PageKind::Menu) << "the core's last page is forgotten";
    SavePicture("menu");
    Click({pageRect.x + 60, pageRect.Centre().y});
    Settle();
    EXPECT_EQ(page->GetTitle().Get(0), "input");

    Use(Crumb::Core);
    EXPECT_EQ(page->GetBuilder().GetParams().menu.level, CVoDivMenu::Level::Pages);
    Use(Crumb::Instance);
    EXPECT_EQ(page->GetBuilder().GetParams().menu.level, CVoDivMenu::Level::Cores);
    Use(Crumb::Back);
    EXPECT_EQ(page->GetTitle().Get(0), "input");
    EXPECT_EQ(cores.states[0].index, 1);
}

TEST_F(Navigation, MenuButtonsStayLowOnAWideScreen) {
    Resize({1280, 800});
    cores.states[0].index = 0;
    OnNavigated();
    Settle();
    Click(pageRect.Centre() + Point{-400, 100});
    Settle();
    ASSERT_EQ(page->GetKind(), PageKind::Menu) << "nothing is there";
    Click(pageRect.Centre() + Point{-400, 50});
    Settle();
    EXPECT_EQ(page->GetTitle().Get(0), "input");
}

TEST_F(Navigation, TheHistoryHoldsEachPageOnce) {
    for (const int index : {0, 1, 0}) Visit(index);
    EXPECT_EQ(History(), " station >input");
    Use(Crumb::Back);
    Use(Crumb::Back);
    EXPECT_EQ(History(), " >station input");
    EXPECT_EQ(page->GetTitle().Get(0), "station");
    Visit(2);
    adjusted = &tree["gain"];
    SetPendingPage(&Describe(PageKind::Adjust));
    Settle();
    Use(Crumb::Back);
    EXPECT_EQ(page->GetTitle().Get(0), "clipper") << "the page from which the slider was opened";
    Use(Crumb::Forward);
    EXPECT_EQ(History(), " station clipper >input");

    Press(crumbs.GetButton(Crumb::Back)->GetRect().Centre());
    Advance(700);
    Release();
    ASSERT_TRUE(IsPopupShown());
    SavePicture("history");
    Advance(500);
    Click(window.ScreenToWindow(desktop.GetShownWindows().back()->GetRect().Centre()));
    Settle();
    EXPECT_EQ(History(), " station >clipper input");

    pages.items.erase(pages.items.begin() + 1);  // another adjustment level
    Visit(1);
    EXPECT_EQ(History(), " >clipper input");
}

TEST_F(Navigation, SubCategoriesShowOnePartAndRememberWhich) {
    EXPECT_EQ(Describe("input").GetKind(), PageKind::Plain);
    CVoDivPageBuilder& clipper = Describe("clipper");
    Open(clipper);
    SavePicture("sub-categories");
    const auto titles = [this] {
        std::vector<std::string> texts;
        for (const auto& each : dynamic_cast<CVoDivPage_SubCategories&>(*page).GetTitles().items)
            texts.push_back(each.text.Get(0));
        return texts;
    };
    EXPECT_THAT(titles(), ElementsAre("Highs", "Lows")) << "a break inside a section starts only a group";
    EXPECT_EQ(page->GetItemCount(), 2);
    Click({pageRect.x + 40, pageRect.Centre().y + 30});
    Open(clipper);
    EXPECT_EQ(page->GetItem(0)->GetParameter()->key, "low_drive");

    tree["mode"].Set(NfFlag::SubCategoryEnd);
    Open(Describe("input"));
    EXPECT_THAT(titles(), ElementsAre("Input 1", "Input 2"));
}

TEST_F(Navigation, AMessageFillsThePageAboveItsButton) {
    Open(Describe("notice"));
    SavePicture("message");
    EXPECT_EQ(ItemOf("message_page_bottom").GetRect().height, 40);
    EXPECT_LT(ItemOf("message_page_text").GetRect().Bottom(), ItemOf("message_page_bottom").GetRect().y);
    EXPECT_GT(ItemOf("message_page_text").GetRect().height, pageRect.height / 2);
}

}  // namespace
}  // namespace nfgui
