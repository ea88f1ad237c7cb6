#include "Sheet.h"
#include "nfguilib/controls/keyboard/OnScreenKeyboard.h"

namespace gallery {
namespace {

constexpr Size kLineSize = {220, 32};
constexpr Size kTallSize = {220, 130};
constexpr const char* kLongText =
    "Stations leave it on the air unattended for years, so every setting is kept and every fault is logged.\r\n\r\n"
    "The words wrap at the edge of the box, and what does not fit is reached by the keys, the wheel or a swipe.";

template <class Change>
CEditBox& AddBox(CSheet& sheet, const std::string& label, Size size, Change change) {
    auto params = sheet.Place<CEditBoxParams>(label, size);
    change(params);
    CEditBox& box = sheet.Add<CEditBox>();
    box.Create(params);
    return box;
}

void FillBoxes(CSheet& sheet) {
    using Params = CEditBoxParams;
    AddBox(sheet, "Plain", kLineSize, [](Params& p) { p.text = "K\xF6ln, 12 \x80"; }).FocusAndSelectAll();
    AddBox(sheet, "With a label", kLineSize, [](Params& p) { p.label = "Find: "; });
    AddBox(sheet, "Password", kLineSize, [](Params& p) { p.password = true; });
    AddBox(sheet, "Locked", kLineSize, [](Params& p) { p.locked = true; });
    AddBox(sheet, "Centred, read only", kLineSize, [](Params& p) {
        p.textAlign = HorizontalAlign::Centre;
        p.readOnly = true;
    });
    AddBox(sheet, "Right, wide caret", kLineSize, [](Params& p) {
        p.textAlign = HorizontalAlign::Right;
        p.caretWidth = 2;
    });
    AddBox(sheet, "Several lines", kTallSize, [](Params& p) {
        p.multiLine = true;
        p.maxLength = 2000;
        p.label = "Radio text";
        p.text = kLongText;
    });
    AddBox(sheet, "Read only, swipes", kTallSize, [](Params& p) {
        p.multiLine = p.readOnly = p.swipeScroll = true;
        p.text = kLongText;
    });
}

void FillKeyboards(CSheet& sheet) {
    CEditBox& box = AddBox(sheet, "Typed text", {680, 44}, [](CEditBoxParams& p) {
        p.multiLine = true;
        p.text = "";
    });
    const auto add = [&](const std::string& label, Size size, auto change) -> COnScreenKeyboard& {
        auto params = sheet.Place<COnScreenKeyboardParams>(label, size);
        params.editBox = &box;
        change(params);
        COnScreenKeyboard& keyboard = sheet.Add<COnScreenKeyboard>();
        keyboard.Create(params);
        return keyboard;
    };
    box.SetNotifyTarget(&add("Standard", {680, 180}, [](auto& p) { p.showAbort = true; }));
    add("Compact, several lines", {335, 170}, [](auto& p) { p.multiLine = p.doneAsIcon = true; });
    add("Fitaly, numbers", {335, 170}, [](auto& p) {
        p.defaultLayout = OskLayout::Fitaly;
        p.initialPage = OskPage::Numbers;
    });
}

const CPageEntry kBoxes(44, "Edit boxes", FillBoxes);
const CPageEntry kKeyboards(48, "Keyboards", FillKeyboards);

}  // namespace
}  // namespace gallery
