#include "nfguilib/dialogs/GlMessageBoxParams.h"

namespace nfgui {
namespace {

constexpr unsigned kButtonsMask = 0xF;
constexpr unsigned kSignMask = 0x30;
constexpr unsigned kDefaultMask = 0x300;

}  // namespace

void CGlMessageBoxParams::SetFromFlags(const std::string& newText, const char* newCaption, unsigned flags) {
    text = newText;
    caption = newCaption ? newCaption : "Error";
    if (flags & kSignMask) pictureId = SkinPicture::Error;
    if (flags & kDefaultMask) defaultButton = static_cast<int>((flags & kDefaultMask) / kBoxDefaultSecond);

    switch (flags & kButtonsMask) {
        case kBoxOkCancel:
            buttons = {{"OK", kResultOk}, {"Cancel", kResultCancel}};
            break;
        case kBoxYesNo:
            buttons = {{"Yes", kResultYes}, {"No", kResultNo}};
            break;
        default:
            buttons = {{"OK", kResultOk}};
    }
    if (!arrowButtons) return;
    // On a knob, forward is to the right.
    buttons.front().caption += " >";
    if (buttons.size() == 1) return;
    buttons.back().caption.insert(0, "< ");
    std::swap(buttons.front(), buttons.back());
    if (defaultButton == 0 || defaultButton == 1) defaultButton = 1 - defaultButton;
}

}  // namespace nfgui
