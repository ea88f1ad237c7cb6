#include "nfguipages/displays/views/analysers/VoDivPpSpectrum.h"

#include <algorithm>
#include <cmath>

#include "newframeworklib/audio/NfAudioSet.h"
#include "newframeworklib/vis/NfVis.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/controls/menus/DropListItem.h"

namespace nfgui {
namespace {

enum GridKind : int { kEvenGrid, kCompositeGrid, kRadioGrid };
constexpr int kClearHoldCommand = 3;
constexpr int kInstantDecaySetting = 10;

// Their labels have the first claim on the room. The pilot gets no grid line: it is one.
constexpr double kCarriersHz[] = {19000, 38000, 57000};

// The end of the audio, either side of the pilot, the subcarrier and the end of its sidebands, RDS, and the SCAs.
constexpr int kCompositeLinesHz[] = {3500, 10000, 16000, 18000, 20000, 22000, 38000, 54000, 57000, 60000, 67000, 92000};

}  // namespace

int CVoDivPpSpectrum::GetKind() const {
    return eNfVis_PpSpectrum;
}

void CVoDivPpSpectrum::ForgetSignal() {
    OnReset();
    spectrum_.ClearPeak();
    spectrum_.ClearCurrent();
}

void CVoDivPpSpectrum::Configure(const CNfAudioChannel& channel) {
    SpectrumV3Settings settings{.rect = placement_.rect,
                                .monochrome = placement_.mono,
                                .callback = this,
                                .peakHold = GetWholeSetting("spectrum_peak_hold") != 0,
                                .sampleRate = channel.GetRate(),
                                .resolution = GetWholeSetting("spectrum_resolution")};
    ChooseSpan(channel, settings);
    settings.SetLevels(GetWholeSetting("spectrum_db_center"), GetWholeSetting("spectrum_range"));
    if (channel.GetRole() == eNfAudioChannel_Radio) {
        settings.gridKind = kRadioGrid;
        settings.overlap = true;
        settings.powerScale = 4;
        ++settings.resolution;
    }
    const int decay = GetWholeSetting("spectrum_decay");
    settings.decay = decay >= kInstantDecaySetting ? settings.kInstantDecay : 15 << (decay + settings.resolution);

    const bool isRoomy = settings.rect.width > CDPI::Scaled(450) && settings.rect.height > CDPI::Scaled(175);
    labels_.Prepare(isRoomy ? 13 : 11, GetWholeSetting("spectrum_db_pos"), settings);
    settings.ChooseGridSteps(CDPI::Scaled(15));
    spectrum_.Configure(settings);
}

void CVoDivPpSpectrum::ChooseSpan(const CNfAudioChannel& channel, SpectrumV3Settings& settings) const {
    const double highest = channel.GetRate() / 2.0;
    const double centre = GetSetting("spectrum_hz_center") * 1000, width = GetSetting("spectrum_width") * 1000;
    const bool isComposite = channel.GetRole() == eNfAudioChannel_MPX;
    const bool isRadio = channel.GetRole() == eNfAudioChannel_Radio || channel.GetRate() > 500000;
    const double usualWidth = isComposite ? 63000 : isRadio ? highest : 20000;
    settings.SetSpan(centre, width > 0 ? width : std::min(usualWidth, highest), highest);
    if (isComposite && centre < 0 && width == 0) settings.gridKind = kCompositeGrid;
}

bool CVoDivPpSpectrum::OnGrid(CSpectrumV3& spectrum, int gridKind) {
    if (gridKind == kRadioGrid) {
        DrawRadioGrid();
    } else {
        for (const double hz : kCarriersHz)
            OnLabel(spectrum, {.position = spectrum.FrequencyToColumn(hz), .value = hz});
        for (const int hz : kCompositeLinesHz) spectrum.AddFrequencyLine(hz);
    }
    return true;
}

// The limits of the deviation around one station, or the channels of a part of the band.
void CVoDivPpSpectrum::DrawRadioGrid() {
    const CNfAudioSet& set = *GetAudioSet();
    const double rate = GetSourceRate();
    const auto addLine = [&](int offsetKhz) {
        constexpr double kStationMhz = 88.5;
        spectrum_.AddFrequencyLine(std::ldexp(offsetKhz * 1000.0 - set.rfOffset, -set.rfShift) + rate / 2,
                                   FormatString("%.01f", kStationMhz + offsetKhz / 1000.0));
    };
    if (std::ldexp(rate, set.rfShift) < 1024000) {
        for (const int offsetKhz : {-125, -100, -75, 0, 75, 100, 125}) addLine(offsetKhz);
    } else {
        for (int offsetKhz = -1200; offsetKhz <= 2000; offsetKhz += 200) addLine(offsetKhz);
    }
}

void CVoDivPpSpectrum::PaintSignal(CBitmapDC& bitmap) {
    spectrum_.Paint(bitmap);
    const Rect& rect = placement_.rect;
    DrawTitle(bitmap, {rect.x + CDPI::Scaled(8), rect.Bottom() - CDPI::Scaled(7) - GetTitleFace().GetLineHeight()},
              0xC0FFC0);
}

void CVoDivPpSpectrum::AddContextMenuItems(CDropListItemList& menu, int firstCommand) {
    constexpr int kItemData = 1001;
    if (GetWholeSetting("spectrum_peak_hold") == 0) return;
    menu.AddItem("Clear Spectrum Hold", firstCommand + kClearHoldCommand).data = kItemData;
}

void CVoDivPpSpectrum::OnContextMenuCommand(int offset) {
    constexpr int kHoldDelayFrames = 3;
    if (offset != kClearHoldCommand) return;
    spectrum_.SetHoldDelay(kHoldDelayFrames);
    spectrum_.ClearPeak();
}

}  // namespace nfgui
