#include "Sheet.h"
#include "nfguilib/controls/list/ListControl.h"

namespace gallery {
namespace {

constexpr Size kListSize = {220, 170};
constexpr const char* kNames[] = {
    "Classic Hits", "Talk", "Dance",   "Jazz at Night", "Loud", "A name that is far too long",
    "Rock",         "News", "Country", "Classical"};

// Entry 1 is selected, 2 disabled, 3 in the alternate colours and 4 highlighted.
CListControl& AddList(CSheet& sheet, const CListControlParams& params, int count, bool withIcons = false) {
    CListControl& list = sheet.Add<CListControl>();
    for (int i = 0; i < count; ++i) {
        CListControlItem& item = list.AddItem(std::make_unique<CListControlItem>(kNames[i % std::ssize(kNames)]));
        item.SetColumnText(1, std::to_string(i + 1).c_str());
        item.disabled = i == 2;
        item.disabledText = "Not licensed";
        item.altColours = i == 3;
        item.highlighted = i == 4;
        item.iconBesideText = withIcons;
        if (withIcons) item.iconId = i % 2 ? SkinPicture::TickedBox : SkinPicture::EmptyBox;
    }
    list.SetSelection(1, false);
    list.Create(params);
    return list;
}

void Fill(CSheet& sheet) {
    auto params = sheet.Place<CListControlParams>("10,000 rows, two columns", kListSize);
    params.columnDefs = {{.indent = 4, .width = 120}, {.align = HorizontalAlign::Right}};
    AddList(sheet, params, 10000);

    params = sheet.Place<CListControlParams>("Icons; the mouse swipes", kListSize);
    params.mouseSwipe = true;
    params.rowScale = 1.5f;
    params.vScrollBarWidth = 0;
    AddList(sheet, params, 200, true);

    params = sheet.Place<CListControlParams>("Locked", kListSize);
    params.locked = true;
    AddList(sheet, params, 6);

    params = sheet.Place<CListControlParams>("Grid with tooltips", {340, 130});
    params.gridMode = params.balanceGrid = params.frameAllEntries = params.showToolTips = params.wheelSelects = true;
    params.columns = 3;
    params.rows = 3;
    params.elementId = Element::Button;
    params.columnDefs = {{.align = HorizontalAlign::Centre}};
    AddList(sheet, params, 8);

    params = sheet.Place<CListControlParams>("Strip", {340, 130});
    params.horizontal = params.wrapText = true;
    params.columns = 5;
    params.columnDefs = {{.align = HorizontalAlign::Centre}};
    AddList(sheet, params, 30);
}

const CPageEntry kEntry(40, "Lists", Fill);

}  // namespace
}  // namespace gallery
