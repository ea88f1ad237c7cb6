#pragma once

#include <functional>

#include "nfmenuguilib/tree/NfMenuPage.h"
#include "nfmenuguilib/tree/NfSubMenu.h"

// Small pieces that the menus of this folder are put together from.
namespace nfgui {

// A line that is described anew whenever it is painted. Right and Press run its action, which may delete it.
class CNfMenuRow : public CNfMenuBase {
public:
    using Describe = std::function<CNfMenuLineContent(bool isFocused)>;

    explicit CNfMenuRow(Describe describe, std::function<void()> action = {})
        : describe_(std::move(describe)), action_(std::move(action)) {}

    void Paint() override { PaintLine(describe_(IsFocused())); }
    void OnRight() override;
    void OnPress() override { OnRight(); }

private:
    const Describe describe_;
    const std::function<void()> action_;
};

// A menu that fills itself when it is entered.
class CNfMenuFolder : public CNfMenuPage {
public:
    // The line that leads here may read differently from the title above the page.
    CNfMenuFolder(const CStringAbbr& line, const CStringAbbr& title) : line_(line), title_(title) {}
    explicit CNfMenuFolder(const CStringAbbr& title) : CNfMenuFolder(title, title) {}

    bool IsSubMenu() override { return true; }
    CStringAbbr GetTitle() const override { return title_; }
    void Paint() override { PaintLine({.text = line_, .kind = MenuLineKind::SubMenu, .hintWhenCut = true}); }

protected:
    const CStringAbbr& GetLineText() const { return line_; }
    void AddLabel(const CStringAbbr& text = {});
    void AddLabels(std::initializer_list<const char*> titles);
    // "Are you sure?" with "No" and "Yes". The focus begins on "No" or, on a screen too small for the labels above it,
    // on the first of them, so that the operator passes what he is asked. As bars, only the focused answer is drawn as
    // a button.
    void AddQuestion(MenuLineKind answerKind, std::function<void()> onNo, std::function<void()> onYes);

private:
    const CStringAbbr line_, title_;
};

// While it is entered, the displays have the whole window.
class CNfMenuFullscreen : public CNfSubMenu {
public:
    CNfMenuFullscreen();
    MenuDisplayMode GetDisplayMode() const override { return MenuDisplayMode::FullScreen; }
};

CStringAbbr SingleText(const std::string& text);  // for what comes from outside, and may hold a "|"

}  // namespace nfgui
