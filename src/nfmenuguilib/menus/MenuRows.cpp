#include "nfmenuguilib/menus/MenuRows.h"

#include "newframeworklib/texts/NfTitle.h"
#include "nfmenuguilib/items/NfMenuItem.h"

namespace nfgui {

void CNfMenuRow::OnRight() {
    if (const std::function<void()> action = action_) action();
}

void CNfMenuFolder::AddLabel(const CStringAbbr& text) {
    Add<CNfMenuItem>(text, false);
}

void CNfMenuFolder::AddLabels(std::initializer_list<const char*> titles) {
    for (const char* const title : titles) AddLabel(MakeTitle(title));
}

void CNfMenuFolder::AddQuestion(MenuLineKind answerKind, std::function<void()> onNo, std::function<void()> onYes) {
    const auto describe = [answerKind](const char* text) {
        return [answerKind, text](bool isFocused) -> CNfMenuLineContent {
            const bool isPlain = answerKind == MenuLineKind::Bar && !isFocused;
            return {.text = MakeTitle(text), .kind = isPlain ? MenuLineKind::Plain : answerKind};
        };
    };
    AddLabels({"Are you sure?|Sure?", ""});
    SetFocusIndex(0);
    Add<CNfMenuRow>(describe("No"), std::move(onNo));
    Add<CNfMenuRow>(describe("Yes"), std::move(onYes));
}

CNfMenuFullscreen::CNfMenuFullscreen() : CNfSubMenu(MakeTitle("Fullscreen Mode|Fullscreen|Fullscrn")) {}

CStringAbbr SingleText(const std::string& text) {
    CStringAbbr single;
    single.Add(text);
    return single;
}

}  // namespace nfgui
