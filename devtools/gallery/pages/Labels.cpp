#include "Sheet.h"
#include "nfguilib/controls/ControlFrame.h"
#include "nfguilib/controls/buttons/PushButton.h"
#include "nfguilib/controls/pictures/BitmapControl.h"
#include "nfguilib/controls/pictures/StaticTextControl.h"
#include "nfguilib/controls/scrolling/ScrollBarControl.h"
#include "nfguilib/graphics/Pictures.h"
#include "nfguilib/skins/SkinBase.h"

namespace gallery {
namespace {

using Text = CStaticTextControlParams;
constexpr std::pair<const char*, void (*)(Text&)> kTexts[] = {
    {"Plain", [](Text&) {}},
    {"Highlighted", [](Text& p) { p.highlightLook = true; }},
    {"Pressed look", [](Text& p) { p.pressedLook = true; }},
    {"Grayed", [](Text& p) { p.grayed = true; }},
    {"Two texts", [](Text& p) { p.textBuffer.horizontalAlign = HorizontalAlign::Left, p.rightText = "-3 dB"; }},
    {"Darker", [](Text& p) { p.shade = Text::Shade::Darker; }},
};

using Bitmap = CBitmapControlParams;
constexpr std::pair<const char*, void (*)(Bitmap&)> kBitmaps[] = {
    {"Fitted", [](Bitmap&) {}},
    {"Stretched", [](Bitmap& p) { p.keepAspect = false, p.allowEnlarge = true; }},
    {"Not scaled", [](Bitmap& p) { p.scaleToFit = false; }},
    {"At the left", [](Bitmap& p) { p.noHorizontalCentre = true; }},
    {"Dimmed", [](Bitmap& p) { p.dimmed = true; }},
    {"A button", [](Bitmap& p) { p.pressedImage = p.image; }},
};

void AddTexts(CSheet& sheet) {
    for (const Element element : {Element::Plain, Element::Panel}) {
        for (const auto& [label, change] : kTexts) {
            auto params = sheet.Place<Text>(label);
            params.textBuffer.text = label;
            params.typeFace = sheet.GetSkin().GetTypeFace(TypeFaceKind::kCaption);
            params.elementId = element;
            change(params);
            sheet.Add<CStaticTextControl>().Create(params);
        }
        sheet.NewRow();
    }
}

void AddScrollBars(CSheet& sheet) {
    for (const int total : {3, 10, 10000}) {
        for (const bool horizontal : {false, true}) {
            auto params =
                sheet.Place<CScrollBarControlParams>(std::to_string(total), horizontal ? Size{160, 24} : Size{40, 180});
            params.horizontal = horizontal;
            params.total = total;
            params.position = total / 4;
            sheet.Add<CScrollBarControl>().Create(params);
        }
    }
}

void Fill(CSheet& sheet) {
    AddTexts(sheet);
    const CBitmapDC& mark = sheet.Add<CBitmapDC>(Premultiplied(LoadPicture("mark")));
    for (const auto& [label, change] : kBitmaps) {
        auto params = sheet.Place<Bitmap>(label, {150, 80});
        params.image = &mark;
        change(params);
        sheet.Add<CBitmapControl>().Create(params);
    }
    sheet.NewRow();
    AddScrollBars(sheet);

    auto params = sheet.Place<CPushButtonParams>("In a frame", {200, 100});
    params.elementId = Element::Panel;
    CControlFrame& frame = sheet.Add<CControlFrame>();
    frame.Create(params);
    params.elementId = Element::Default;
    params.parent = &frame;
    params.rect = frame.GetClientRect().Shrunk(Insets::All(CDPI::Scaled(20)));
    sheet.Add<CPushButton>().Create(params);
}

const CPageEntry kEntry(20, "Labels", Fill);

}  // namespace
}  // namespace gallery
