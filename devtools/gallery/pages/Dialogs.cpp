#include <cstdio>

#include "Sheet.h"
#include "nfguilib/controls/buttons/PushButton.h"
#include "nfguilib/dialogs/FilePicker.h"
#include "nfguilib/dialogs/GlMessageBox.h"
#include "nfguilib/dialogs/TextPopup.h"

namespace gallery {
namespace {

using Box = CGlMessageBoxParams;
constexpr std::pair<const char*, void (*)(Box&)> kBoxes[] = {
    {"Error", [](Box& box) { box.SetFromFlags("Connection failed", nullptr, kBoxWarning); }},
    {"Question",
     [](Box& box) {
         box.SetFromFlags("The preset has been changed.\nLoad another one all the same?", "Presets", kBoxYesNo);
         box.pictureId = SkinPicture::Confirm;
     }},
    {"Countdown",
     [](Box& box) {
         box.SetFromFlags("The connection was lost.", "studio-1", kBoxError);
         box.InsertButtonFirst("Reconnect", 100);
         box.timeout = 5;
     }},
    {"Password",
     [](Box& box) {
         box.SetFromFlags("Enter the password", "studio-1", kBoxOkCancel);
         box.edit = box.editPassword = true;
     }},
    {"Front panel",
     [](Box& box) {
         box.arrowButtons = box.compact = true;
         box.rect = Rect::At(box.owner->GetWindowRect().Centre(), {244, 68});
         box.SetFromFlags("Restart now?", "", kBoxYesNo);
     }},
    {"Long text",
     [](Box& box) {
         std::string text =
             "These presets could not be restored, since their files are damaged or were made by a newer "
             "version of the engine than the one that runs here:\n";
         for (int i = 1; i <= 60; ++i) text += "\nPreset " + std::to_string(i);
         box.SetFromFlags(text, "Restore", kBoxError);
     }},
};

constexpr std::pair<const char*, CFilePicker::Mode> kPickers[] = {{"Open a file", CFilePicker::Mode::Open},
                                                                  {"Save a file", CFilePicker::Mode::Save},
                                                                  {"Pick a folder", CFilePicker::Mode::Folder}};

void AddButton(CSheet& sheet, const char* label, std::function<void(CPhysicalWindow&)> act) {
    CPushButton& button = sheet.Add<CPushButton>();
    button.Create(sheet.Place<CPushButtonParams>(label));
    sheet.OnNotify(button, [act, &window = *sheet.GetManager().GetPhysicalWindow()](const CControlNotify& notify) {
        if (notify.kind == CN_CLICKED) act(window);
    });
}

void Fill(CSheet& sheet) {
    for (const auto& [label, setUp] : kBoxes) {
        AddButton(sheet, label, [setUp = setUp](CPhysicalWindow& owner) {
            Box box = {.owner = &owner};
            setUp(box);
            std::printf("box: %i\n", RunGlMessageBox(box));
        });
    }
    sheet.NewRow();
    for (const auto& [label, mode] : kPickers) {
        AddButton(sheet, label, [mode = mode](CPhysicalWindow& owner) {
            const CFilePicker picker = {mode, "", "zip", "backup.zip", "Archives (zip);*.zip|All files;*.*", &owner};
            std::printf("picked: %s\n", picker.Pick().c_str());
        });
    }
    sheet.NewRow();
    for (const bool touch : {false, true}) {
        AddButton(
            sheet, touch ? "Text, for touch" : "Text",
            [touch, &popup = sheet.Add<CTextPopup>()](CPhysicalWindow& owner) {
                CTextPopupParams params;
                params.title = "Input Gain";
                params.parentWindow = &owner;
                params.touchMode = touch;
                for (int i = 1; i <= 20; ++i) {
                    params.text +=
                        std::to_string(i) +
                        ". Sets the level at which the programme enters the processor. Aim for peaks of -12 dB.\r\n";
                }
                popup.Open(params);
            });
    }
}

const CPageEntry kEntry(70, "Dialogs", Fill);

}  // namespace
}  // namespace gallery
