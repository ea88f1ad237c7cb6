#include "nfguipages/pages/presets/VoDivPage_Save.h"

#include <algorithm>

#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/dialogs/FilePicker.h"
#include "nfguilib/layout/SpaceEvenly.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/windows/VirtualWindowManager.h"
#include "platform/text/TextCodec.h"

namespace nfgui {
namespace {

constexpr int kNameTypeFace = 31;
constexpr int kLeastRowPixels = 47;
constexpr int kOneLineButtonPixels = 70;

}  // namespace

void CVoDivPage_Save::AddControls() {
    const auto addButton = [this](const char* name, const char* titles) {
        AddControl(ItemKind::PushButton, name, titles);
        buttons_.push_back(name);
    };
    AddCurrentPresetText("current_preset_name");
    AddNameEntry();
    if (GetSettings().touch) addButton("edit_name", "Edit Preset Name|Edit Name|Edit");
    addButton("save_preset", "Save Preset|Save|Sav|Sv");
    if (GetHost().MayUseLocalFiles()) addButton("save_as", "Save to PC...|Save\nto PC...|Save to PC");
}

void CVoDivPage_Save::ShowPresetNames() {
    ShowCurrentPreset("current_preset_name", WithName("Current Preset:|Cur:|", GetNameParameter().GetValueText()));
}

void CVoDivPage_Save::Arrange(const Rect& area, bool /*first*/) {
    Rect inner = WithoutMargin(area);
    const int textSize = TextSizeFor(inner.width, {{320, 10}, {400, 14}, {450, 18}, {550, 40}}, inner.height / 4);
    SetTextSize(CDPI::Scaled(GetSettings().touch ? std::max(textSize, 40) : textSize));
    const CTypeFace* const nameFace = GetSkin().GetTypeFace(kNameTypeFace);
    FindControl("preset_name")->SetTypeFace(nameFace);

    const int rowHeight =
        std::max(static_cast<int>(1.4 * GetTypeFaceHeight(nameFace) + 5), CDPI::Scaled(kLeastRowPixels));
    const int gap = static_cast<int>(inner.height * 0.02 + 4);
    const bool showsCurrent = inner.height > 3 * gap + 2.1 * rowHeight;
    if (!showsCurrent) PlaceControl("current_preset_name", {});
    if (inner.height < 1.8 * rowHeight) return ArrangeOneLine(inner, gap);

    if (showsCurrent) inner.height = std::min(gap + 3 * rowHeight, inner.height);
    CLayout_SpaceEvenly_Down rows(inner, showsCurrent ? 3 : 2, gap);
    if (showsCurrent) PlaceControl("current_preset_name", rows.NextCell(), Element::Well);
    PlaceNameEntry(rows.NextCell());
    CLayout_SpaceEvenly_Across cells(rows.NextCell(), static_cast<int>(buttons_.size()), gap);
    for (const char* const name : buttons_) PlaceControl(name, cells.NextCell());
}

void CVoDivPage_Save::ArrangeOneLine(Rect area, int gap) {
    for (const char* const name : {"save_preset", "save_as", "edit_name"}) {
        if (!FindControl(name)) continue;
        const RectPair parts = SplitRectAcrossRight(area, CDPI::Scaled(kOneLineButtonPixels), gap);
        PlaceControl(name, parts.second);
        area = parts.first;
    }
    PlaceNameEntry(area);
}

void CVoDivPage_Save::OnNamedNotify(const std::string& name, CControlNotify& notify) {
    const auto isClickOn = [&](const char* button) { return notify.kind == CN_CLICKED && name == button; };
    if (isClickOn("save_preset") || (notify.kind == CN_EDITKEY && notify.value == kKeyReturn)) {
        SavePreset(GetEnteredPresetName(), false);
    } else if (isClickOn("save_as")) {
        SavePresetToPC();
    } else if (isClickOn("edit_name") || (notify.kind == CN_RELEASED && name == "preset_name")) {
        OpenNameEntryPage("Save As:");
    }
}

void CVoDivPage_Save::SavePresetToPC() {
    if (IsProtected()) return Warn("Cannot save protected preset", "Protected Preset");
    const Watched self(this);
    const std::string path =
        CFilePicker{.mode = CFilePicker::Mode::Save,
                    .title = "Save Preset locally",
                    .defaultExtension = "amx",
                    .initialPath = MakeSafeFileName(platform::TextInWindows1252(GetCurrentName())) + ".amx",
                    .filter = "Presets;*.amx",
                    .owner = GetManager().GetPhysicalWindow()}
            .Pick();
    std::string error;
    if (self && !path.empty() && !GetCore()->WritePresetFile(path.c_str(), error)) Warn(error, "Error saving preset");
}

}  // namespace nfgui
