#pragma once

#include <string>
#include <vector>

#include "desktop/DesktopWindow.h"
#include "nfguilib/graphics/Drawing.h"
#include "nfguilib/skins/SkinIds.h"

namespace nfgui {

class CPhysicalWindow;
class CSkinBase;
class CTypeFace;
class CWindowMessageCallback;

// One choice of buttons, a sign, and which button is the default, or-ed together.
enum MessageBoxFlag : unsigned {
    kBoxOk = 0x0,
    kBoxOkCancel = 0x1,
    kBoxYesNo = 0x4,
    kBoxError = 0x10,  // the three signs look alike
    kBoxQuestion = 0x20,
    kBoxWarning = 0x30,
    kBoxDefaultSecond = 0x100,
    kBoxDefaultThird = 0x200,
    kBoxDefaultFourth = 0x300,
};

// The ids of the buttons that the flags give.
enum MessageBoxResult : int {
    kResultClosed = -1,  // by no button: the close box, the end of the owner or of the program, or it never opened
    kResultOk = 1,
    kResultCancel = 2,
    kResultYes = 6,
    kResultNo = 7,
};

struct CGlMessageBoxParams {
    struct Button {
        std::string caption;
        int id;
    };

    // Takes `arrowButtons` into account, so set that first. A null caption is "Error".
    void SetFromFlags(const std::string& newText, const char* newCaption, unsigned flags);
    void AddButton(const std::string& buttonCaption, int id) { buttons.push_back({buttonCaption, id}); }
    void InsertButtonFirst(const std::string& buttonCaption, int id) {
        buttons.insert(buttons.begin(), {buttonCaption, id});
    }
    void ClearButtons() { buttons.clear(); }

    // With one, the box is not modal, and the result comes as the value of a CN_CLICKED.
    CWindowMessageCallback* notifyTarget = nullptr;
    CPhysicalWindow* owner = nullptr;     // takes no clicks meanwhile
    const CSkinBase* skin = nullptr;      // null: the owner's, else the default one
    const CTypeFace* typeFace = nullptr;  // null: the skin's choice

    std::string text = "Message";
    std::string caption = "Title";
    SkinPicture pictureId = SkinPicture::None;
    std::vector<Button> buttons = {{"OK", 0}};  // from the left
    int defaultButton = 0;                      // an index
    int escapeResult = kResultCancel;
    int timeout = 0;  // seconds, counted down on the default button, which then ends the box; 0: none

    bool fixedPosition = false;
    bool fixedSize = false;
    bool arrowButtons = false;  // for a knob: Left and Right are the first two buttons, and the cursor is hidden
    platform::Cursor cursor;
    int cursorHideDelayMs = 0;
    bool compact = false;  // for a front panel: the window is `rect`
    Rect rect;             // else its size is the least of the text

    bool edit = false;  // an edit box below the text
    bool editPassword = false;
    std::string editText;
    std::string editResult;  // what it held when a button ended a modal box
};

}  // namespace nfgui
