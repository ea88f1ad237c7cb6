#pragma once

#include <cstdint>

// The numbers by which controls and skins name things to each other.
namespace nfgui {

// What a skin is asked to draw. Any other number is drawn like Button.
enum class Element : int {
    Default = 0,
    Plain = 1,  // background, overlay and caption without a frame
    CaptionButton = 2,
    Button = 3,  // large, medium or small by its size
    LargeButton = 4,
    MediumButton = 5,
    SmallButton = 6,
    ScrollTrack = 7,
    ScrollThumb = 8,
    WindowFrame = 9,  // these three are also the frame styles of windows
    SmallWindowFrame = 10,
    TinyWindowFrame = 11,
    Popup = 12,  // the ground of a menu: large, medium or small by its size
    LargePopup = 13,
    MediumPopup = 14,
    SmallPopup = 15,
    MenuItem = 16,  // the highlight behind a row
    Lamp = 17,      // its draw flags are a LampColour
    EditBox = 18,
    Field = 19,
    SmallField = 20,
    Box = 21,
    SmallBox = 22,
    Well = 23,  // the sunken ground of meters
    SmallWell = 24,
    Panel = 25,
    Separator = 26,
    ThickSeparator = 27,
    ThinOutline = 28,
    Outline = 29,
    ThinBorder = 30,
    Border = 31,
    VerticalSeparator = 32,
    ThickVerticalSeparator = 33,
    LargeFace = 34,
    Key = 36,  // of the on-screen keyboard
    FlatKey = 37,
    PlainFrame = 38,
    BareWindowFrame = 39,  // the frame style without a title bar
};

// The state in which an element is drawn.
namespace DrawFlag {
constexpr uint32_t kPressed = 0x1;
constexpr uint32_t kOn = 0x2;
constexpr uint32_t kSheen = 0x4;  // only the metal skin has this, kBright, kLight and kSecondOn
constexpr uint32_t kHovered = 0x20;
constexpr uint32_t kFocusRing = 0x40;
constexpr uint32_t kNoFrame = 0x80;
constexpr uint32_t kDisabled = kFocusRing | kNoFrame;  // the default skin draws the ring alone
constexpr uint32_t kBright = 0x100;
constexpr uint32_t kLight = 0x200;
constexpr uint32_t kSecondOn = 0x400;  // another picture for kOn
constexpr uint32_t kWarning = 0x800;   // amber
constexpr uint32_t kPreviewKey = 0x1000;
constexpr uint32_t kLatched = 0x2000;
}  // namespace DrawFlag

namespace LampColour {
enum : uint32_t { kOff, kYellow, kRed, kGreen, kBlue, kCount };
}

enum class SkinPicture : int {
    None = -1,
    // Symbols, all of one square size.
    Minimise = 0,
    Maximise = 1,
    Close = 2,
    Restore = 3,
    TriangleLeft = 4,
    TriangleRight = 5,
    TriangleUp = 6,
    TriangleDown = 7,
    Rewind = 8,
    FastForward = 9,
    SkipBack = 10,
    SkipForward = 11,
    Pause = 12,
    Stop = 13,
    Record = 14,
    Question = 15,
    TickedBox = 16,
    EmptyBox = 17,
    Turn = 18,  // becomes TurnLarge where there is room
    TurnLarge = 19,
    CircledLeft = 20,
    CircledRight = 21,
    CircledUp = 22,
    CircledDown = 23,
    ArrowLeft = 24,
    ArrowRight = 25,
    ArrowUp = 26,
    ArrowDown = 27,
    Power = 28,
    Target = 29,
    Backspace = 30,
    TextCursor = 31,
    SmallArrowLeft = 32,
    Enter = 33,
    Clipboard = 34,
    // Single pictures.
    Confirm = 1000,
    Disc = 1001,
    Error = 1002,
    SizeGrip = 1003,
    SmallSizeGrip = 1004,
    GreenTarget = 1005,
    LinkArrow = 1006,
    Success = 1007,
    Keyboard = 1008,
};

}  // namespace nfgui
