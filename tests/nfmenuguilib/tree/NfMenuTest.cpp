#include <gmock/gmock.h>

#include "nfmenuguilib/fixture/MenuBench.h"
#include "nfmenuguilib/items/NfMenuItem.h"
#include "nfmenuguilib/tree/NfMenuPage.h"

namespace nfgui {
namespace {

using testing::ElementsAre;

// A page that makes a page like itself on entry, and writes down what happens to it.
class CNestingPage : public CNfMenuPage {
public:
    CNestingPage(std::string name, std::string& log) : name_(std::move(name)), log_(log) {}

    bool IsSubMenu() override { return true; }
    CStringAbbr GetTitle() const override { return MakeTitle(name_.c_str()); }
    void Paint() override { PaintLine({.text = GetTitle()}); }
    void OnTurn(int steps) override { log_ += std::to_string(steps); }
    void OnEnter() override {
        log_ += "+" + name_;
        Add<CNestingPage>(name_ + "'", log_);
    }
    void OnLeave() override {
        log_ += "-" + name_;
        CNfMenuPage::OnLeave();
    }

private:
    const std::string name_;
    std::string& log_;
};

class MenuTree : public CMenuBench {
protected:
    ~MenuTree() override { root.ClearPages(); }

    // A line for each letter, a spacer for a blank.
    static void Fill(CNfSubMenu& to, std::string_view letters) {
        for (const char letter : letters) to.Add<CNfMenuItem>(MakeTitle(std::string(1, letter).c_str()), letter != ' ');
    }

    bool AcceptsInput() override { return isAwake; }
    bool AcceptsGestures() override { return !isLocked; }
    void OnGesture(CNfMenu&, int index) override { gestures.push_back(index); }

    bool isAwake = true;
    bool isLocked = false;
    std::vector<int> gestures;
    std::string log;
    CNfSubMenu shared{MakeTitle("Shared")};
};

TEST_F(MenuTree, ScrollsToKeepTheFocusInView) {
    const struct {
        int lines;
        const char* keys;
        const char* shown;
        int first, visible, total;
    } cases[] = {
        {7, "", "Root|>a|b| |c|d|e", 0, 6, 9},
        {7, "DDDD", "Root|b| |c|d|>e|f", 1, 6, 9},  // the header stays, and a line shows below the focus
        {7, "DDDDDDD", "Root|c|d|e|f|>g| ", 3, 6, 9},
        {6, "DDDD", "b| |c|d|>e|f", 2, 6, 10},  // the title scrolls away
        {6, "DDDDUUUU", "Root|>a|b| |c|d", 0, 6, 10},
        {4, "DDD", "b| |c|>d", 2, 4, 10},
        {4, "DDDUUU", ">a|b| |c", 1, 4, 10},
        {4, "DDDUUUU", "Root|>a|b| ", 0, 4, 10},
        {4, "DDDDDDD", "e|f|>g| ", 6, 4, 10},  // what lies beyond the last selectable line
        {1, "UD", ">b", 2, 1, 10},
    };
    Fill(root, "ab cdefg ");
    for (const auto& each : cases) {
        screen.lineCount = each.lines;
        Start();
        menu.MoveFocus(0, 0);
        Keys("U");
        Keys(each.keys);
        EXPECT_EQ(screen.Read(), each.shown) << each.lines << " lines, " << each.keys;
        EXPECT_THAT(screen.scrollRange, ElementsAre(each.first, each.visible, each.total)) << each.shown;
    }
}

TEST_F(MenuTree, ASharedMenuLeadsBackToWhereItWasEnteredFrom) {
    for (const char* name : {"A", "B"}) {
        CNfSubMenu& page = root.Add<CNfSubMenu>(MakeTitle(name));
        Fill(page, "x");
        page.AddChild(shared);
    }
    Fill(shared, "s");
    Start();
    Keys("RDR");
    EXPECT_EQ(screen.Read(), "Shared|>s");
    Keys("L");
    EXPECT_EQ(screen.Read(), "A|x|>Shared");
    Keys("LDPDRL");
    EXPECT_EQ(screen.Read(), "B|x|>Shared");
    Keys("LL");
    EXPECT_EQ(screen.Read(), "Root|A|>B");

    Keys("RR");
    menu.Enter(root);
    EXPECT_EQ(shared.GetReturnTarget(), nullptr);
}

TEST_F(MenuTree, PagesAreLeftFromTheInsideAndMayBeDeletedUnderTheOperator) {
    root.Add<CNestingPage>("a", log);
    shared.SetShared();
    Start();
    Keys("RRRL");
    EXPECT_EQ(std::exchange(log, ""), "+a+a'+a''-a''");

    menu.Enter(shared);
    EXPECT_EQ(std::exchange(log, ""), "-a'-a");
    Keys("+RPUD");
    EXPECT_EQ(log, "") << "an empty menu has no focus";
    Keys("L");
    EXPECT_EQ(screen.Read(), "Root|>a") << "the page that it was entered from is gone";

    Keys("RR");
    root.ClearPages();
    Fill(root, "n");
    Keys("+RLD");
    EXPECT_EQ(screen.Read(), "Root|>n");
}

TEST_F(MenuTree, AnotherPageTakesTheLinesOfTheLast) {
    root.SetPageCount(2);
    Fill(root, "abc");
    root.SelectPage(5);
    Fill(root, "x ");
    root.SelectPage(-1);
    Start();
    Keys("DD");
    CNfMenuBase& former = *menu.GetFocusedItem();
    root.SelectPage(1);
    menu.StepFocus(0);
    former.Refresh();
    EXPECT_EQ(screen.Read(), "Root|>x| ");
    EXPECT_FALSE(former.IsShown());
}

TEST_F(MenuTree, GesturesAndASleepingScreenUseUpKeys) {
    Fill(root, "abcd");
    Start();
    Keys("UDRUDRDUU+RDDRUUD");
    EXPECT_THAT(gestures, ElementsAre(0));
    EXPECT_EQ(screen.Read(), "Root|>a|b|c|d") << "the last key moves nothing";

    isLocked = true;
    Keys("UDRUDRDUURDDRUUD");
    EXPECT_THAT(gestures, ElementsAre(0));
    EXPECT_EQ(screen.Read(), "Root|a|>b|c|d");

    isAwake = false;
    Keys("D");
    EXPECT_EQ(screen.Read(), "Root|a|>b|c|d");
}

TEST_F(MenuTree, DetentsPassTheGearOfTheFocusedItem) {
    root.Add<CNestingPage>("a", log);
    Start();
    Keys(">>>>>>><+");
    EXPECT_EQ(log, "000100101");
}

}  // namespace
}  // namespace nfgui
