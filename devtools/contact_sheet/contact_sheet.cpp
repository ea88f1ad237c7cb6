// Draws every element of every skin in its states, at 96 and 192 dpi, on the plate and on a panel.
//
//     contact_sheet FOLDER

#include <cstdio>
#include <memory>
#include <string>
#include <utility>

#include "Sheet.h"
#include "nfdraw/StretchIcon.h"
#include "nfdraw/idle/WritePNG.h"
#include "nfguilib/graphics/Pictures.h"
#include "nfguilib/graphics/TransparentFrame.h"
#include "nfguilib/skins/Skins.h"

namespace nfgui {
namespace {

using namespace DrawFlag;

constexpr Size kSheetSize{1280, 1048};

constexpr struct {
    const char* name;
    uint32_t flags;
    bool dimmed = false;
} kStates[] = {{"Rest", 0},
               {"Hovered", kHovered},
               {"Pressed", kPressed | kHovered},
               {"On", kOn},
               {"On, hovered", kOn | kHovered},
               {"On, pressed", kOn | kPressed},
               {"Focus", kFocusRing},
               {"Focus, down", kFocusRing | kPressed},
               {"Dimmed", 0, true},
               {"On, dimmed", kOn, true},
               {"Warning", kWarning}};

void DrawButtons(CSheet& sheet) {
    for (const auto& [element, height] :
         {std::pair{Element::LargeButton, 50}, {Element::Button, 30}, {Element::Button, 20}}) {
        for (const auto& state : kStates)
            sheet.DrawElement(sheet.Place({107, height}),
                              {.elementId = sheet.skin.IsMono() ? Element::Button : element,
                               .drawFlags = state.flags,
                               .dimmed = state.dimmed},
                              state.name);
        sheet.NewRow();
    }
}

void DrawDropList(CSheet& sheet, Size size, const char* caption) {
    const Rect rect = sheet.Place(size);
    const int divider = rect.width - CDPI::Scaled(30);
    sheet.DrawElement(rect, {.layoutMode = FrameLayout::HorizontalThreePart, .layoutExtent = divider}, caption);
    const int side = CDPI::Scaled(20);
    sheet.DrawPicture({rect.x + divider + side / 6, rect.Centre().y - side / 2, side, side}, SkinPicture::TriangleDown);
}

// A bar is the left part of the "on" look beside the right part of the plain one.
void DrawBar(CSheet& sheet, Size size, int percent, int pointerPercent, const char* caption) {
    const Rect rect = sheet.Place(size);
    const Rect filled{rect.x, rect.y, rect.width * percent / 100, rect.height};
    const CBitmapDC ground = sheet.target.Cropped(rect);
    const int pointer = rect.width * pointerPercent / 100;
    sheet.DrawElement(rect, {.drawFlags = kOn | kBright, .indicator = pointer}, caption);
    const CBitmapDC on = sheet.target.Cropped(filled);
    sheet.DrawElement(rect, {.background = &ground, .indicator = pointer}, caption);
    sheet.target.CopyRect(on, {}, rect.Origin());
}

void DrawScrollBar(CSheet& sheet, Size size, uint32_t flags) {
    const Rect rect = sheet.Place(size);
    sheet.DrawElement(rect, {.elementId = Element::ScrollTrack});
    const Rect track = rect.Shrunk(sheet.skin.GetFrame(Element::ScrollTrack, rect.GetSize()).contentMargins);
    sheet.DrawElement(track.Shrunk({0, track.height / 5, 0, track.height / 3}),
                      {.elementId = Element::ScrollThumb, .drawFlags = flags});
}

void DrawRows(CSheet& sheet, const Rect& area, const CSkinRowColours& colours) {
    const std::pair<const char*, TextColourPair> rows[] = {{"Analog 1", colours.normal},
                                                           {"AES 3 (current)", colours.selected},
                                                           {"Stream (differs)", colours.alternate},
                                                           {"Not available", colours.disabled},
                                                           {"Grey, current", colours.greyedSelected}};
    Rect row{area.x, area.y, area.width, area.height / static_cast<int>(std::size(rows))};
    for (const auto& [text, pair] : rows) {
        if (std::string_view(text).find("current") != std::string_view::npos)
            sheet.DrawElement(row, {.elementId = Element::MenuItem});
        sheet.DrawText(row.Shrunk({.left = CDPI::Scaled(6)}), text, pair);
        row.y += row.height;
    }
}

void DrawMenu(CSheet& sheet) {
    const Rect rect = sheet.Place({130, 108});
    const CControlBitmapLib& frame = sheet.skin.GetFrame(Element::Popup, rect.GetSize());
    CPictureWindow popup(rect.GetSize());
    sheet.skin.DrawPopupBackground(popup, frame);
    sheet.target.CopyRect(popup.GetPicture(), {}, rect.Origin());
    DrawRows(sheet, rect.Shrunk(frame.contentMargins), sheet.skin.GetColours().menu);
}

void DrawDisplay(CSheet& sheet, bool chosen) {
    const Rect rect = sheet.Place({100, 108});
    const CControlBitmapLib& frame = sheet.skin.GetFrame(Element::Field, rect.GetSize());
    CTransparentFrame border;
    border.Prepare(
        {&sheet.target, frame.GetState(0), frame.GetState(8), frame.GetState(2), frame.nineSlice, rect, rect.Origin()});
    sheet.target.FillRect(rect, 0);
    sheet.target.FillRect(rect.Shrunk({0, rect.height / 2, rect.width / 3, 0}), 0x20B010);
    border.Draw(sheet.target, chosen);
}

void DrawControls(CSheet& sheet) {
    DrawDropList(sheet, {300, 56}, "Channel Mode: Stereo");
    DrawBar(sheet, {300, 56}, 40, 60, "Silence Threshold: -60 dB");
    DrawDropList(sheet, {180, 28}, "Input: Analog 1");
    DrawBar(sheet, {200, 28}, 70, 30, "Input Gain: 0.0 dB");
    const Rect edit = sheet.Place({220, 32});
    sheet.DrawElement(edit, {.elementId = Element::EditBox});
    sheet.DrawText(edit.Shrunk({.left = 6}), "Radio Z\xFCrich 102.5", sheet.skin.GetColours().text.normal);
    sheet.NewRow();

    DrawMenu(sheet);
    const Rect list = sheet.Place({130, 108});
    sheet.DrawElement(list, {.elementId = Element::Panel});
    DrawRows(sheet, list.Shrunk(Insets::All(4)), sheet.skin.GetColours().list);
    DrawScrollBar(sheet, {20, 108}, 0);
    DrawScrollBar(sheet, {10, 108}, kPressed);
    DrawDisplay(sheet, false);
    DrawDisplay(sheet, true);
    sheet.DrawElement(sheet.Place({60, 108}), {.elementId = Element::Panel, .drawFlags = kOn, .panelStyle = true});
    using enum Element;
    for (const Element element :
         {Well, SmallWell, ThinOutline, Outline, ThinBorder, Border, Box, LargeFace, FlatKey, PlainFrame})
        sheet.DrawElement(sheet.Place({44, 108}), {.elementId = element});
    for (const Element element : {Separator, ThickSeparator})
        sheet.DrawElement(sheet.Place({40, 4}), {.elementId = element});
    for (const Element element : {VerticalSeparator, ThickVerticalSeparator})
        sheet.DrawElement(sheet.Place({4, 108}), {.elementId = element});
    sheet.NewRow();

    for (const uint32_t flags :
         {0u, kPressed, kOn, kOn | kPressed, kLatched, kLatched | kPressed, kPreviewKey, kWarning})
        sheet.DrawElement(sheet.Place({44, 36}), {.elementId = Key, .drawFlags = flags}, "Q");
    for (const bool dimmed : {false, true})
        for (uint32_t colour = 0; colour < LampColour::kCount; ++colour)
            sheet.DrawElement(sheet.Place({20, 20}), {.elementId = Lamp, .drawFlags = colour, .dimmed = dimmed});
    const CSkinTextColours& text = sheet.skin.GetColours().text;
    sheet.DrawText(sheet.Place({100, 20}), "Static text", text.normal);
    sheet.DrawText(sheet.Place({100, 20}), "Dimmed text",
                   sheet.IsOnPanel() ? sheet.skin.GetColours().button.dimmed : text.dimmed);
    sheet.DrawText(sheet.Place({100, 20}), "Chosen text", text.pressed);
    sheet.NewRow();
}

void DrawPictures(CSheet& sheet) {
    for (const int side : {30, 14}) {
        for (int symbol = 0; symbol <= static_cast<int>(SkinPicture::Clipboard); ++symbol)
            sheet.DrawPicture(sheet.Place({30, side}), static_cast<SkinPicture>(symbol));
        sheet.NewRow();
    }
    for (int picture = static_cast<int>(SkinPicture::Confirm); picture <= static_cast<int>(SkinPicture::Keyboard);
         ++picture)
        sheet.DrawPicture(sheet.Place({48, 48}), static_cast<SkinPicture>(picture));
    for (const char* name :
         {"mark", "logo-idle", "logo-active-0", "logo-active-1", "logo-alarm-0", "logo-alarm-1", "battery-0",
          "battery-1", "battery-4", "battery-6", "cursor-touch", "cursor-finger", "cursor-help"}) {
        nfdraw::CStretchIcon icon;
        icon.Build(sheet.Place({48, 48}), LoadPicture(name));
        icon.Draw(sheet.target);
    }
    sheet.NewRow();
}

void DrawTypeFaces(CSheet& sheet) {
    for (const int kind : {10, 9, 12, 8, 1, 7, 6, 5, 4, 3, 0, 14, 41, 40, 39, 33, 32, 29, 35, 46, 30, 47, 24}) {
        const CTypeFace& typeFace = *sheet.skin.GetTypeFace(kind);
        const std::string text = std::to_string(kind) + " Preset Level: -10.5 dB";
        sheet.DrawText(sheet.PlacePixels({typeFace.GetTextWidth(text) + 4, CDPI::Scaled(28)}), text,
                       sheet.skin.GetColours().text.normal, &typeFace);
    }
}

void DrawWindows(CSheet& sheet) {
    const auto draw = [&](const CSkinWindowParams& params, const char* title, bool active = true) {
        const Rect rect = sheet.Place({241, 70});
        CPictureWindow window(rect.GetSize());
        window.DrawFrame(sheet.skin, params, title, active);
        sheet.target.CopyRect(window.GetPicture(), {}, rect.Origin());
    };
    draw({.titleBar = true}, "Inactive", false);
    draw({.frameStyle = Element::SmallWindowFrame, .titleBar = true}, "Small frame");
    draw({.frameStyle = Element::TinyWindowFrame, .titleBar = true}, "Tiny frame");
    draw({.frameStyle = Element::BareWindowFrame}, "");
    draw({.titleBar = true, .border = true, .borderColour = 0xFFB000}, "Border");
}

CBitmapDC DrawSheet(const CSkinBase& skin, const std::string& title) {
    CPictureWindow window({CDPI::Scaled(kSheetSize.width), CDPI::Scaled(kSheetSize.height)});
    window.DrawFrame(skin, {.titleBar = true}, title);
    const int margin = CDPI::Scaled(12);
    CSheet sheet(skin, window.GetBackBuffer(),
                 window.GetBackBuffer().GetRect().Shrunk({margin, CDPI::Scaled(38), margin, margin}));
    const auto drawElements = [&] {
        DrawButtons(sheet);
        DrawControls(sheet);
    };
    drawElements();
    sheet.OnPanel(342, drawElements);
    sheet.OnPanel(225, [&] {
        DrawPictures(sheet);
        DrawTypeFaces(sheet);
    });
    sheet.OnPanel(88, [&] { DrawWindows(sheet); });
    return window.GetPicture();
}

bool WriteSheets(const std::string& folder, int dpi) {
    CDPI::SetDpi(dpi);
    const std::pair<std::string, std::unique_ptr<CSkinBase>> skins[] = {
        {"brenn", CreateBrennSkin()},
        {"glisseo-green", CreateGlisseoSkin(GlisseoVariant::Green)},
        {"glisseo-olive", CreateGlisseoSkin(GlisseoVariant::Olive)},
        {"glisseo-blue", CreateGlisseoSkin(GlisseoVariant::Blue)},
        {"mono", CreateMonoSkin()}};
    for (const auto& [name, skin] : skins) {
        const std::string path = folder + "/skin-" + name + "-" + std::to_string(dpi) + ".png";
        if (nfdraw::CWritePNG::Write(path, DrawSheet(*skin, "Corvex - " + name)) !=
            nfdraw::CWritePNG::Result::Written) {
            std::fprintf(stderr, "Cannot write %s\n", path.c_str());
            return false;
        }
    }
    return true;
}

}  // namespace
}  // namespace nfgui

int main(int argc, char** argv) {
    if (argc != 2) {
        std::fprintf(stderr, "Usage: contact_sheet FOLDER\n");
        return 2;
    }
    return nfgui::WriteSheets(argv[1], 96) && nfgui::WriteSheets(argv[1], 192) ? 0 : 1;
}
