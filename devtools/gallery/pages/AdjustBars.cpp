#include "Sheet.h"
#include "nfguilib/controls/adjust/ProgressAdjustBar.h"

namespace gallery {
namespace {

using Params = CProgressAdjustBarParams;

struct Sample {
    const char* label;
    void (*change)(Params&);
};

constexpr Sample kSamples[] = {
    {"Usual", [](Params&) {}},
    {"Empty", [](Params& bar) { bar.value = bar.minimum; }},
    {"Full", [](Params& bar) { bar.value = bar.maximum; }},
    {"Modified", [](Params& bar) { bar.highlightDifferent = true; }},
    {"Grayed", [](Params& bar) { bar.grayed = true; }},
    {"Locked", [](Params& bar) { bar.locked = true; }},
    {"Latched fill", [](Params& bar) { bar.fillFlag = true; }},
    {"Value tooltip", [](Params& bar) { bar.valueToolTip = true; }},
    {"Direct drag", [](Params& bar) { bar.alwaysDirect = true; }},
    {"Release filter", [](Params& bar) { bar.releaseHistory = 100; }},
};

Params Place(CSheet& sheet, const char* label) {
    auto params = sheet.Place<Params>(label);
    params.text.SetN(2, "Drive: %+.1f dB", "%+.1f");
    params.minimum = -12;
    params.maximum = 12;
    params.steps = 10;
    params.value = 3;
    params.reference = -6;
    params.reportRelease = true;
    return params;
}

void Fill(CSheet& sheet) {
    for (const Sample& sample : kSamples) {
        Params params = Place(sheet, sample.label);
        sample.change(params);
        sheet.Add<CProgressAdjustBar>().Create(params);
    }
    for (const bool inverted : {false, true}) {
        auto& bar = sheet.Add<CProgressAdjustBar>();
        bar.levels = {200, 90, 140};
        bar.levelsInverted = inverted;
        bar.Create(Place(sheet, inverted ? "Levels from the right" : "Levels"));
    }
}

const CPageEntry kEntry(30, "Bars", Fill);

}  // namespace
}  // namespace gallery
