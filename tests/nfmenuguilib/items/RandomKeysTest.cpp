#include <random>

#include "nfguilib/skins/Skins.h"
#include "nfmenuguilib/fixture/DisplayBench.h"
#include "nfmenuguilib/items/parameters/NfMenuItemCommand.h"
#include "nfmenuguilib/items/parameters/NfMenuItemCoupler.h"
#include "nfmenuguilib/items/parameters/NfMenuItemEdit.h"
#include "nfmenuguilib/items/parameters/NfMenuItemMultistring.h"
#include "nfmenuguilib/items/parameters/NfMenuItemSlider.h"

namespace nfgui {
namespace {

class MenuRandomKeys : public CDisplayBench {
protected:
    MenuRandomKeys() {
        command.confirmMode = kNfConfirmAlways;
        coupler.members = {&gain};
        Fill(shared);
    }
    ~MenuRandomKeys() override { root.ClearPages(); }

    void Fill(CNfSubMenu& page) {
        page.Add<CNfMenuItemSlider>(gain);
        page.Add<CNfMenuItemMultistring>(mode);
        page.Add<CNfMenuItemCommand>(command);
        page.Add<CNfMenuItemCoupler>(coupler);
        page.Add<CNfMenuItemEdit>(name, display);
    }

    void Rebuild() {
        root.ClearPages();
        for (int i = 0; i < 2; ++i) {
            CNfSubMenu& page = root.Add<CNfSubMenu>(MakeTitle("Page"));
            page.AddChild(shared);
            Fill(page);
        }
    }

    static constexpr NfChoiceRow kModes[] = {{"Off", 0}, {"Soft", 1}, {"Hard", 2}};
    CNfParameter& gain = Declare({.key = "gain", .title = "Gain: %.0f", .max = 1000});
    CNfParameter& mode = Declare({.key = "mode", .title = "Mode", .control = nfmultistring, .choices = kModes});
    CNfParameter& command = Declare({.key = "reset", .title = "Reset", .control = nfcommand});
    CNfParameter& coupler = Declare({.key = "tilt", .title = "Tilt", .control = nfcoupler, .min = -9, .max = 9});
    CNfParameter& name = Declare({.key = "name", .title = "Name", .control = nfedit, .type = nfstring});
    CNfSubMenu shared{MakeTitle("Shared")};
};

// Meanwhile parameters turn grey, the layout changes, and the tree is rebuilt under the open menu.
TEST_F(MenuRandomKeys, LeftAlwaysLeadsHome) {
    skin = CreateMonoSkin();
    Rebuild();
    Open({244, 68}, 6);
    std::mt19937 random(1);
    for (int round = 0; round < 300; ++round) {
        for (int i = 0; i < 30; ++i) Keys(std::string(1, "LRRPUDDD+->"[random() % 11]));
        parameters[random() % parameters.size()]->SetForcedGray(random() % 4 == 0);
        if (random() % 5 == 0) LayOut(3 + static_cast<int>(random() % 6));
        if (random() % 10 == 0) Rebuild();
        if (random() % 2 == 0) continue;
        HitKey(kKeyEscape);  // in the keyboard, Left deletes
        Advance(1);
        Keys("LLL");
        ASSERT_EQ(menu.GetCurrentMenu(), &root) << round;
    }
}

}  // namespace
}  // namespace nfgui
