#include "farview/launcher/LauncherLayout.h"

#include <algorithm>

#include "nfguilib/layout/SpaceEvenly.h"
#include "nfguilib/layout/SplitRect.h"

namespace farview {
namespace {

using namespace nfgui;

// At 96 dpi.
constexpr int kGap = 8;
constexpr double kInset = 1.2 * kGap;
constexpr int kHeaderHeight = 40;
constexpr double kStripArea = 120000;  // what the controls need, however they are arranged
constexpr int kLeastTouchStripHeight = 130;

constexpr float kFieldAspect = 6, kButtonGroupAspect = 5;

int MarginOf(const CLauncherLayout::Window& window) {
    const int margin = CDPI::Scaled(5) + (window.hasSizingBorder ? 7 : 5);
    const bool needsWideBorder = window.isTouch && window.titleBarHeight == 0 && window.hasSizingBorder;
    return margin + (needsWideBorder ? CDPI::Scaled(7) : 0);
}

Rect KeyboardIn(const Rect& area) {
    constexpr double kLeastAspect = 1.95, kMostAspect = 3.6;
    const int width = std::min(area.width, static_cast<int>(area.height * kMostAspect));
    const int height = std::min(area.height, static_cast<int>(area.width / kLeastAspect));
    return {area.x + (area.width - width) / 2, area.y + (area.height - height) / 2, width, height};
}

}  // namespace

CLauncherLayout::CLauncherLayout(const Window& window) {
    const int margin = MarginOf(window);
    Rect area = Rect::Of(window.size).Shrunk(Insets::All(margin)).Shrunk({.top = window.titleBarHeight});
    if (window.titleBarHeight == 0) {
        const auto [band, below] = SplitRectDown(area.Shrunk({.top = -2}), CDPI::Scaled(kHeaderHeight), 2);
        PlaceHeader(band);
        area = below;
    }
    window.page == Page::Status ? PlaceStatusPage(area) : PlaceMainPage(area, window);
}

void CLauncherLayout::PlaceHeader(const Rect& band) {
    const auto [texts, frame] = SplitRectAcrossRight(band, CDPI::Scaled(80), CDPI::Scaled(10));
    const auto [rest, version] = SplitRectAcrossRight(texts, CDPI::Scaled(150), 4);
    Place(Item::Product, SplitRectAcross(rest, std::min(200, rest.width), 0).first);
    Place(Item::Version, version);
    Place(Item::MenuFrame, frame);
    Place(Item::Menu, Rect::Of(frame.GetSize()).Shrunk(Insets::All(3)));
}

void CLauncherLayout::PlaceStatusPage(const Rect& area) {
    const int buttonRow = std::min(area.width * 15 / 100, 120);
    const auto [text, button] = SplitRectDown(area, area.height - buttonRow, CDPI::Scaled(kInset));
    Place(Item::Status, text);
    Place(Item::Cancel, button.Shrunk({.bottom = 2}));
}

void CLauncherLayout::PlaceMainPage(const Rect& area, const Window& window) {
    const int needed = CDPI::Scaled(kStripArea * CDPI::GetScale() / std::max(area.width, 1));
    const int least = std::max(area.height * 15 / 100, window.isTouch ? CDPI::Scaled(kLeastTouchStripHeight) : 0);
    const auto [strip, below] =
        SplitRectDown(area, std::min(std::max(needed, least), area.height / 2), CDPI::Scaled(4) + 4);
    strip_ = strip;
    PlaceControls(strip.Shrunk(Insets::All(CDPI::Scaled(kInset))));
    window.page == Page::Keyboard ? Place(Item::Keyboard, KeyboardIn(below)) : Place(Item::List, below);
}

void CLauncherLayout::PlaceControls(const Rect& area) {
    const int gap = CDPI::Scaled(kGap);
    const auto [upper, lower] = SplitRectDownRatio(area, 0.55f, gap);
    CLayout_SpaceEvenly_Grid fields, groups;
    fields.Init(upper, 5, gap / 2, kFieldAspect);
    for (const Item item : {Item::Comment, Item::Host, Item::Password, Item::ConnectionMode, Item::AudioMode}) {
        Place(item, fields.NextCell());
    }

    groups.Init(lower, 4, gap, kButtonGroupAspect);
    CLayout_SpaceEvenly_Across connecting(groups.NextCell(), 3, 0);
    Place(Item::Connect, connecting.NextTwoCells());
    Place(Item::Clear, connecting.NextCell());
    CLayout_SpaceEvenly_Across editing(groups.NextCell(), 3, 0);
    for (const Item item : {Item::Add, Item::Update, Item::Delete}) Place(item, editing.NextCell());
    CLayout_SpaceEvenly_Across moving(groups.NextCell(), 2, 0);
    for (const Item item : {Item::MoveUp, Item::MoveDown}) Place(item, moving.NextCell());
    Place(Item::ControlMode, groups.NextCell());
}

// Each column first grows by a third at most; of what is left, the product's title gets the most.
std::vector<CListControlColumn> CLauncherLayout::GetListColumns() const {
    constexpr std::array kSharesOfRest = {20, 10, 70};  // per cent
    std::vector<CListControlColumn> columns = {{20, CDPI::Scaled(120)}, {5, CDPI::Scaled(140)}, {5, CDPI::Scaled(100)}};
    int rest = GetRect(Item::List).width;
    for (const CListControlColumn& column : columns) rest -= column.indent + column.width;
    if (rest <= 0) return columns;

    const int spare = rest;
    for (int divisor = static_cast<int>(columns.size()); CListControlColumn & column : columns) {
        const int growth = std::min(spare / divisor++, column.width * 33 / 100);
        column.width += growth;
        rest -= growth;
    }
    for (size_t i = 0; i < columns.size(); ++i) columns[i].width += rest * kSharesOfRest[i] / 100;
    return columns;
}

}  // namespace farview
