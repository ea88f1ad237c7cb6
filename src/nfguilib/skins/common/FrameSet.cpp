#include "nfguilib/skins/common/FrameSet.h"

#include <string>
#include <utility>

#include "nfguilib/graphics/Pictures.h"

namespace nfgui {
namespace {

constexpr std::pair<Element, std::string_view> kFrameNames[] = {
    {Element::Plain, "none"},
    {Element::CaptionButton, "caption_button"},
    {Element::MediumButton, "medium_button"},
    {Element::ScrollTrack, "track"},
    {Element::ScrollThumb, "thumb"},
    {Element::LargePopup, "large_popup"},
    {Element::MediumPopup, "medium_popup"},
    {Element::SmallPopup, "small_popup"},
    {Element::MenuItem, "menu_item"},
    {Element::EditBox, "edit_box"},
    {Element::Field, "field"},
    {Element::SmallField, "small_field"},
    {Element::Box, "box"},
    {Element::SmallBox, "small_box"},
    {Element::Well, "well"},
    {Element::SmallWell, "small_well"},
    {Element::Separator, "separator"},
    {Element::ThickSeparator, "thick_separator"},
    {Element::ThinOutline, "thin_outline"},
    {Element::Outline, "outline"},
    {Element::ThinBorder, "thin_border"},
    {Element::Border, "border"},
    {Element::VerticalSeparator, "vertical_separator"},
    {Element::ThickVerticalSeparator, "thick_vertical_separator"},
    {Element::LargeFace, "large_face"},
    {Element::Key, "key"},
    {Element::FlatKey, "flat_key"},
    {Element::BareWindowFrame, "bare_window"},
};

constexpr auto All = Insets::All;

constexpr FrameRow kCommonFrames[] = {
    {"none", {}},
    {"lamps", {All(5)}},
    {"box", {All(8)}},
    {"small_box", {.nineSlice = All(4), .scaledCopies = true}},
    {"separator", {.nineSlice = {4, 2, 4, -1}, .separatorHeight = 2}},
    {"thick_separator", {.nineSlice = {4, 3, 4, -1}, .separatorHeight = 3}},
    {"vertical_separator", {{4, 2, 4, 2}}},
    {"thick_vertical_separator", {{4, 3, 4, 3}}},
    {"thin_outline", {All(4), All(2)}},
    {"outline", {All(4), All(3)}},
    {"thin_border", {All(6), All(3)}},
    {"border", {All(8), All(5)}},
    {"large_face", {All(8)}},
};

void LoadStates(CControlBitmapLib& frame, const std::string& name) {
    for (int slot = 0; slot < CControlBitmapLib::kStateCount; ++slot) {
        CBitmapDC picture = LoadPicture(name + '-' + std::to_string(slot));
        if (picture.IsEmpty()) continue;
        frame.AddBitmap(std::move(picture));
        frame.SetState(slot);
    }
}

}  // namespace

CFrameSet::CFrameSet(std::initializer_list<std::span<const FrameRow>> tables,
                     std::initializer_list<std::string_view> sets) {
    for (const std::span<const FrameRow> table : tables) {
        for (const FrameRow& row : table) {
            CControlBitmapLib& frame = frames_.try_emplace(row.name, row.numbers).first->second;
            for (const std::string_view set : sets)
                if (!frame.GetCurrent()) LoadStates(frame, std::string(set) + '-' + std::string(row.name));
        }
    }
}

const CControlBitmapLib& CFrameSet::operator[](std::string_view name) const {
    const auto found = frames_.find(name);
    return found == frames_.end() ? empty_ : found->second;
}

const CControlBitmapLib* CFrameSet::FindFor(Element element) const {
    if (const auto name = WindowFrameName(element)) return &(*this)[*name];
    for (const auto& [named, name] : kFrameNames)
        if (named == element && frames_.contains(name)) return &(*this)[name];
    return nullptr;
}

std::span<const FrameRow> CommonFrames() {
    return kCommonFrames;
}

int WindowSizeClass(Element frameStyle) {
    const int base = frameStyle == Element::TinyWindowFrame ? 0 : frameStyle == Element::SmallWindowFrame ? 1 : 2;
    return base + (CDPI::GetScale() >= 1.8f ? 2 : CDPI::GetScale() >= 1.4f ? 1 : 0);
}

std::optional<std::string_view> WindowFrameName(Element element) {
    constexpr std::string_view kNames[] = {"window0", "window1", "window2", "window3", "window4"};
    if (element < Element::WindowFrame || element > Element::TinyWindowFrame) return std::nullopt;
    return kNames[WindowSizeClass(element)];
}

}  // namespace nfgui
