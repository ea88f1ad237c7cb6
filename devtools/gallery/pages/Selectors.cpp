#include "Sheet.h"
#include "nfguilib/controls/SplitHandle.h"
#include "nfguilib/controls/selector/Selector.h"

namespace gallery {
namespace {

constexpr const char* kPages[] = {"Input",  "Stream", "Playback", "MPX Inputs", "FM",   "Clipper",
                                  "Output", "Status", "Load",     "Save",       "Link", "Display"};

struct Case {
    const char* label;
    Size size;
    int count;
    CSelectorState state = {.index = 1};
};
constexpr Case kCases[] = {
    {"One row", {500, 36}, 4},
    {"Locked", {400, 36}, 3, {.index = 1, .locked = true}},
    {"Balanced rows", {330, 120}, 7},
    {"A list", {300, 120}, 12},
    {"Grayed", {300, 120}, 12, {.index = 1, .grayed = true}},
    {"A drop list", {150, 36}, 12, {.index = 1}},
    {"Nothing chosen", {150, 36}, 12, {}},
    {"Upright", {110, 260}, 12, {.index = 3, .referenceValue = 1, .highlightDifferent = true}},
};

void Fill(CSheet& sheet) {
    for (const Case& each : kCases) {
        CSelectorParams& params = sheet.Add<CSelectorParams>(sheet.Place<CSelectorParams>(each.label, each.size));
        params.text.Clear();
        params.elementId = Element::Button;
        params.minListCell.width = CDPI::Scaled(60);
        CSelectorItemList& list = sheet.Add<CSelectorItemList>();
        list.title = "Page";
        list.params = &params;
        list.states = {each.state};
        for (int i = 0; i < each.count; ++i) {
            list.items.push_back({.name = "No receiver is set up", .disabled = i == 2, .value = i});
            list.items.back().text = kPages[i];
        }
        sheet.Add<CSelector>().Update(list, false);
    }
    CSplitHandle& handle = sheet.Add<CSplitHandle>();
    handle.SetRange(100, 300);
    handle.Create(sheet.Place<CSplitHandleParams>("Split handle", {80, 22}));
}

const CPageEntry kEntry(60, "Selectors", Fill);

}  // namespace
}  // namespace gallery
