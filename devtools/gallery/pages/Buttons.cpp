#include "Sheet.h"
#include "nfguilib/controls/buttons/RadioButtons.h"

namespace gallery {
namespace {

using Change = void (*)(CPushButtonParams&);

constexpr std::pair<const char*, Change> kKinds[] = {
    {"Push", [](CPushButtonParams&) {}},
    {"Toggle", [](CPushButtonParams& p) { p.buttonMode = ButtonMode::Toggle; }},
    {"Latch",
     [](CPushButtonParams& p) {
         p.buttonMode = ButtonMode::Toggle;
         p.toggleBehaviour = ToggleBehaviour::LocalLatch;
         p.holdTimeMs = 500;
     }},
    {"Lamp",
     [](CPushButtonParams& p) {
         p.buttonMode = ButtonMode::Check;
         p.indicatorValue = LampColour::kGreen;
     }},
    {"Check",
     [](CPushButtonParams& p) {
         p.buttonMode = ButtonMode::Check;
         p.bitmapId = SkinPicture::TickedBox;
     }},
    {"Picture",
     [](CPushButtonParams& p) {
         p.text.Clear();
         p.hasImage = true;
         p.bitmapId = SkinPicture::Power;
     }},
};

constexpr std::pair<const char*, Change> kStates[] = {
    {"", [](CPushButtonParams&) {}},
    {", on", [](CPushButtonParams& p) { p.onLook = p.buttonMode == ButtonMode::Push, p.initialToggle = true; }},
    {", different", [](CPushButtonParams& p) { p.highlightDifferent = p.referenceToggle = true; }},
    {", grayed", [](CPushButtonParams& p) { p.grayed = true; }},
    {", locked", [](CPushButtonParams& p) { p.locked = true; }},
};

void Fill(CSheet& sheet) {
    for (const auto& [kind, setKind] : kKinds) {
        for (const auto& [state, setState] : kStates) {
            auto params = sheet.Place<CPushButtonParams>(std::string(kind) + state);
            params.text = params.toolTipText = kind;
            setKind(params);
            setState(params);
            sheet.Add<CPushButton>().Create(params);
        }
        sheet.NewRow();
    }
    for (const Size size : {Size{220, 70}, Size{90, 26}, Size{50, 18}}) {
        sheet.Add<CPushButton>().Create(sheet.Place<CPushButtonParams>("Size", size));
    }
    sheet.NewRow();

    CRadioButtons& radio = sheet.Add<CRadioButtons>();
    CRadioButtonsParams group;
    group.manager = &sheet.GetManager();
    group.notifyTarget = &sheet;
    radio.Create(group);
    for (const char* text : {"Radio left", "Radio both", "Radio right"}) {
        auto params = sheet.Place<CPushButtonParams>(text);
        params.buttonMode = ButtonMode::Toggle;
        radio.AddButton(params);
    }
    radio.SetSelection(1);
}

const CPageEntry kEntry(10, "Buttons", Fill);

}  // namespace
}  // namespace gallery
