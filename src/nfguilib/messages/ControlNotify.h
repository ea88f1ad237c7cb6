#pragma once

#include <cstdint>

#include "nfguilib/messages/WindowMessage.h"

// What controls tell their owners.
namespace nfgui {

enum class ControlKind : int {
    Other = 0,
    PushButton = 1,
    ScrollBar = 2,
    MenuRow = 3,
    DropListMenu = 4,
    DropList = 5,
    AdjustBar = 8,
    PopupMenu = 9,
    Bitmap = 10,
    RadioButtons = 11,
    EditBox = 12,
    MessageBox = 13,
    StaticText = 14,
    List = 15,
    Selector = 16,
    Keyboard = 17,
    SplitHandle = 18,
    Frame = 19,
};

// Each control's header says which it sends, and with what. 22, 23 and 25 are left to the controls of the pages.
enum NotifyKind : int {
    CN_VALUETEXT = 1,  // the owner may word an adjust bar's value
    CN_PRESSED = 2,    // also when the pointer comes back onto a control that is still held
    CN_RELEASED = 3,
    CN_DBLCLICK = 4,
    CN_CLICKED = 5,  // a completed activation
    CN_SCROLLSTART = 6,
    CN_SCROLLEND = 7,
    CN_SCROLLPOS = 8,
    CN_SELECTED = 9,  // an entry of a menu was chosen
    CN_PAINTIMAGE = 10,
    CN_PRESSCANCEL = 11,  // the pointer left a held control; a release now is no click
    CN_IMAGERECT = 12,
    CN_RCLICK = 13,
    CN_CHOICE = 14,   // of radio buttons
    CN_EDITKEY = 15,  // Tab, Return or Escape in an edit box
    CN_WHEEL = 16,
    CN_TEXTCHANGED = 17,
    CN_CARETMOVED = 18,
    CN_ITEMHOT = 19,
    CN_ITEMSELECT = 20,
    CN_ITEMDBLCLICK = 21,
    CN_ITEMCLICK = 24,
    CN_DRAG = 26,  // an answer of true stops the control's own handling
    CN_HOLD = 28,
    CN_MOUSE = 29,
    CN_FIRSTLINE = 30,
    CN_HELP = 31,  // value: the packed point; data: the COnlineHelpContent to be filled
    CN_LBUTTONDOWN = 32,
    CN_LBUTTONUP = 33,
};

struct CControlNotify {
    NotifyKind kind;
    intptr_t value = 0;
    intptr_t secondValue = 0;
    MessageData data;
    bool handled = false;  // set by the receiver that has dealt with it; forwarding stops there

    // Of the sender; CUiControlBase::Notify fills them in.
    ControlKind kindCode = ControlKind::Other;
    intptr_t userData = 0;
    CWindowMessageCallback* sender = nullptr;
};

// As the user data of a button or menu entry, these are carried out by its physical window.
enum WindowCommand : intptr_t {
    kCommandMinimise = 0x4100001,
    kCommandMaximise = 0x4100002,  // or restore, when it is maximised
    kCommandRestore = 0x4100003,
    kCommandClose = 0x4100004,
    kCommandBringHere = 0x4100005,
    kCommandDock = 0x4100006,
    kCommandFullScreen = 0x4100007,
};

}  // namespace nfgui
