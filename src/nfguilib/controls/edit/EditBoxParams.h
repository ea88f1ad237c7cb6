#pragma once

#include <vector>

#include "nfguilib/controls/UiControlParams.h"
#include "nfguilib/controls/menus/DropListItem.h"
#include "nfguilib/text/TextDrawParams.h"

namespace nfgui {

// `text` is the text that the box starts with.
struct CEditBoxParams : CUiControlParams {
    CEditBoxParams() { text = "CEditBox"; }

    bool multiLine = false;  // wraps its words and scrolls down; one line scrolls sideways
    bool readOnly = false;
    bool password = false;     // shows asterisks and gives nothing to the clipboard
    int maxLength = 256;       // of what the user enters; a line break counts as two; 0: no limit
    bool pasteFilter = false;  // pasting drops empty lines, and line breaks at the end
    int changeDelayMs = 500;   // of quiet before edits and caret moves are reported

    CStringAbbr label;  // left of the text, or above it in a tall box
    Insets textMargins;
    HorizontalAlign textAlign = HorizontalAlign::Left;
    bool topAlignMultiLine = true;  // else the text is inset until one line would be centred
    int caretWidth = 1;

    bool mouseEditing = true;
    bool swipeScroll = false;  // dragging scrolls the lines instead of selecting
    bool contextMenu = true;
    std::vector<CDropListItem> extraMenuEntries;  // at its end

    CWindowMessageCallback* keyCallback = nullptr;    // gets GM_KEYDOWN, GM_KEYUP and GM_CHAR first; true keeps them
    CWindowMessageCallback* mouseCallback = nullptr;  // gets CN_MOUSE for the buttons first; the same
};

}  // namespace nfgui
