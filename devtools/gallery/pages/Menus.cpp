#include "Sheet.h"
#include "nfguilib/controls/buttons/PushButton.h"
#include "nfguilib/controls/menus/DropList.h"
#include "nfguilib/controls/menus/PopupMenu.h"
#include "nfguilib/messages/GuiSession.h"

namespace gallery {
namespace {

struct Sample {
    const char* label;
    void (*change)(CDropListParams&);
};

constexpr Sample kSamples[] = {
    {"Drop list", [](CDropListParams& list) { list.menuRows = 10; }},
    {"Scrolling", [](CDropListParams&) {}},
    {"Steps", [](CDropListParams& list) { list.stepMode = true; }},
    {"Modified", [](CDropListParams& list) { list.highlightDifferent = true; }},
    {"Grayed", [](CDropListParams& list) { list.grayed = true; }},
    {"Locked", [](CDropListParams& list) { list.locked = true; }},
    {"No arrow", [](CDropListParams& list) { list.noArrowArea = true; }},
    {"Opens upward", [](CDropListParams& list) { list.openUpward = true; }},
};

void AddEntries(CDropListItemList& entries) {
    for (const char* text : {"Stereo", "Mono", "Left only"}) entries.AddItem(text, entries.GetCount());
    entries.AddItem("Right only").grayed = true;
    entries.AddSeparator();
    entries.AddItem("Test signals").inactive = true;
    entries.AddItem("Tone", 6).toolTip = "1 kHz at full deviation";
    entries.AddItem("Pink noise, in both channels and in phase", 7).closedText = "Pink noise";
}

void AddDropList(CSheet& sheet, const Sample& sample, int current) {
    auto params = sheet.Place<CDropListParams>(sample.label);
    params.text.Clear();
    params.placeholder = "Choose";
    sample.change(params);
    auto& list = sheet.Add<CDropList>();
    AddEntries(list.GetEntries());
    list.GetEntries().SelectIndex(current);
    list.Create(params);
}

void AddPopupMenu(CSheet& sheet) {
    auto& popup = sheet.Add<CPopupMenu>();
    AddEntries(popup.GetEntries());
    for (const int index : {0, 1, 2}) {
        CDropListItem& entry = *popup.GetEntries().GetItem(index);
        entry.hasIcon = true;
        entry.iconId = index == 0 ? SkinPicture::TickedBox : SkinPicture::EmptyBox;
    }
    auto& button = sheet.Add<CPushButton>();
    button.Create(sheet.Place<CPushButtonParams>("Popup menu"));
    sheet.OnNotify(button, [&sheet, &popup](CControlNotify& notify) {
        if (notify.kind != CN_CLICKED && notify.kind != CN_RCLICK) return;
        popup.Open({.manager = &sheet.GetManager(),
                    .target = &sheet,
                    .position = GetCursorPos(),
                    .width = CDPI::Scaled(200),
                    .rowHeight = CDPI::Scaled(24)});
    });
}

void Fill(CSheet& sheet) {
    for (const Sample& sample : kSamples) AddDropList(sheet, sample, 1);
    AddDropList(sheet, {"Nothing chosen", [](CDropListParams&) {}}, -1);
    AddPopupMenu(sheet);
}

const CPageEntry kEntry(35, "Menus", Fill);

}  // namespace
}  // namespace gallery
