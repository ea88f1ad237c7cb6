#include "nfguipages/displays/views/VoDivMeterGroup.h"

#include <algorithm>

#include "nfcommonlib/data/numbers/Colours.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/text/DrawText.h"
#include "nfguilib/windows/VirtualWindowManager.h"

namespace nfgui {
namespace {

// Before the display scale.
constexpr int kLeastWidthForScale = 180;  // of horizontal bars
constexpr int kLeastHeightForScale = 80;  // of vertical ones
constexpr int kLeastBarThickness = 3;

constexpr int kLabelOverhang = 3;  // into the gaps beside its bars
constexpr Pixel kMajorTickColour = 0xC0C0D0, kMinorTickColour = 0x707070;

}  // namespace

CVoDivMeterGroup::CVoDivMeterGroup(CVoDivMeterGroupConfig config) : config_(std::move(config)) {
    MeterCell& cell = config_.cell;
    cell.hasScale &= cell.horizontal ? cell.rect.width >= CDPI::Scaled(kLeastWidthForScale)
                                     : cell.rect.height >= CDPI::Scaled(kLeastHeightForScale);
    CFlexMeterControlParams params;
    params.manager = config_.window;
    params.rect = cell.rect;
    params.notifyTarget = this;
    params.tooltipsEnabled = false;  // the names of the engine's meters are keys, not words
    params.elementId = config_.style;
    if (config_.window->GetSkin()->IsMono()) params.groupFrameStyle = Element::SmallWell;  // it has no outlines
    params.background = config_.background;
    params.backgroundOrigin = config_.backgroundOrigin;
    control_->Create(params);
}

void CVoDivMeterGroup::RefreshAndPresent() {
    control_->UpdateValues();
    control_->PresentChanges();
}

bool CVoDivMeterGroup::OnControlNotify(CControlNotify& notify) {
    if (notify.kind == CN_HELP) return notify.handled = AnswerHelp(notify);
    return notify.kind == CN_FLEXMETER && OnFlexMeterEvent(static_cast<FlexMeterEvent>(notify.value), notify.data);
}

bool CVoDivMeterGroup::OnFlexMeterEvent(FlexMeterEvent event, const MessageData& data) {
    switch (event) {
        case FlexMeterEvent::FillSettings:
            FillSettings(*data.As<CFlexMetersSettings>());
            break;
        case FlexMeterEvent::BuildObjects:
            BuildObjects();
            break;
        case FlexMeterEvent::DrawLabels:
            builder_.DrawGroupLabels();
            break;
        case FlexMeterEvent::UpdateValues:
            return builder_.Update();
        case FlexMeterEvent::Pressed:
            config_.owner->OnMeterGroupEvent({.action = CVoDivDispObjectNotify::kSelect});
            break;
        case FlexMeterEvent::Released:
            config_.owner->OnMeterGroupEvent({.action = CVoDivDispObjectNotify::kReleased});
            break;
        case FlexMeterEvent::DoubleClicked:
            config_.owner->OnMeterGroupEvent({.action = CVoDivDispObjectNotify::kOpen});
            break;
    }
    return false;
}

void CVoDivMeterGroup::FillSettings(CFlexMetersSettings& settings) const {
    const MeterCell& cell = config_.cell;
    const CSkinBase& skin = *settings.skin;
    settings.horizontal = cell.horizontal;
    settings.label.font = config_.typeFace;
    settings.label.colour = SwapRedBlue(skin.GetColours().display.text);
    settings.label.shadowColour = SwapRedBlue(skin.GetColours().display.shadow);
    settings.label.shadow = !skin.IsMono();
    if (cell.hasLabels) {
        settings.labelColumnWidth = std::clamp(cell.rect.width * 15 / 100, CDPI::Scaled(30), CDPI::Scaled(45));
        settings.labelRowHeight = GetTypeFaceHeight(config_.typeFace) + 1;
    }
    if (!cell.hasScale) settings.border = std::clamp(std::min(cell.rect.width, cell.rect.height) / 50, 1, 4) - 1;
    settings.margins.top = std::max(settings.margins.top - 1, 0);
    settings.groupGap = config_.groupGap;
    settings.spacing = 1;
    settings.inset = config_.inset;
    settings.flat = skin.IsMono();
    settings.minObjectSize = skin.IsMono() ? 1 : CDPI::Scaled(kLeastBarThickness);
}

void CVoDivMeterGroup::BuildObjects() {
    const MeterCell& cell = config_.cell;
    const CTypeFace& face = TypeFaceOrDefault(config_.typeFace);
    const int scaleSize = cell.horizontal ? face.GetLineHeight() + 2 : face.GetTextWidth("+60") + 5;
    // A number stands level with its tick, so the first and the last reach beyond the bars.
    const int halfDigit = (GetAscent(&face) - 1) / 2;
    builder_.Build(control_->GetMeters(), {.sources = cell.sources,
                                           .showsLabels = cell.hasLabels,
                                           .labelCallback = this,
                                           .monochrome = control_->GetSkin().IsMono(),
                                           .scaleSize = cell.hasScale ? scaleSize : 0,
                                           .scaleText = control_->GetMeters().GetSettings().label,
                                           .scaleTextOffset = halfDigit,
                                           .scaleLabelIndent = 3,
                                           .scaleExtraLength = halfDigit + 1,
                                           .scaleLeadIn = halfDigit + 1,
                                           .showsTicks = true,
                                           .tickOffset = -1,
                                           .majorTickColour = kMajorTickColour,
                                           .minorTickColour = kMinorTickColour});
}

void CVoDivMeterGroup::DrawLabel(const CStringAbbr& title, const Rect& place) {
    CFlexMeters& meters = control_->GetMeters();
    const CSkinBase& skin = control_->GetSkin();
    const bool hasGaps = !config_.cell.horizontal && config_.cell.hasScale && !meters.AreScalesDropped();
    CTextDrawParams label;
    label.text = title;
    label.box = hasGaps ? place.Grown({kLabelOverhang, 0, kLabelOverhang, 0}) : place;
    label.typeFace = config_.typeFace;
    label.skin = &skin;
    label.textColour = skin.GetColours().display.text;
    label.shadow = false;
    label.horizontalMargin = 0;
    control_->RestoreBackground(label.box);
    CDrawText::DrawText(meters.GetBitmap(), label);
}

bool CVoDivMeterGroup::AnswerHelp(const CControlNotify& query) const {
    COnlineHelpContent* const help = query.data.As<COnlineHelpContent>();
    if (!help) return false;
    const CFlexMeters_Object* const object =
        control_->GetMeters().HitTest(UnpackPoint(query.value) - config_.cell.rect.Origin());
    config_.owner->OnMeterGroupEvent(
        {.action = CVoDivDispObjectNotify::kHelp, .meter = object ? object->source : nullptr, .help = help});
    return help->answered;
}

}  // namespace nfgui
