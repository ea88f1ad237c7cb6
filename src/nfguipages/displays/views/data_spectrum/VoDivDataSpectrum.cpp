#include "nfguipages/displays/views/data_spectrum/VoDivDataSpectrum.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfcommonlib/data/numbers/Colours.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/text/DrawText.h"
#include "nfguipages/displays/memories/VoDivDisplaySettings.h"
#include "nftcp/protocol/vis/NfTcpVisCommon.h"

namespace nfgui {
namespace {

constexpr int kLeastSize = 10;
constexpr int kGridFromMetadata = 2;
constexpr int kMostGridLines = 4096;
constexpr int kInstantDecaySetting = 10;
constexpr double kUsualFrameRate = 46.875;
constexpr Pixel kLabelLineColour = 0x808080, kBoxColour = 0xFFD0FFD0, kBoxGround = 0xB0000000;

// The sizes that a display must exceed for each height of its labels, before the display scale.
constexpr std::pair<Size, int> kLabelHeights[] = {{{1800, 450}, 17}, {{1500, 350}, 16}, {{900, 300}, 15},
                                                  {{600, 200}, 14},  {{450, 175}, 13},  {{350, 125}, 12}};
constexpr int kSmallestLabelHeight = 11;

int ChooseLabelHeight(const Rect& rect) {
    for (const auto& [size, height] : kLabelHeights) {
        if (rect.width > CDPI::Scaled(size.width) && rect.height > CDPI::Scaled(size.height)) return height;
    }
    return kSmallestLabelHeight;
}

// At which its frames arrive. A slow link tells that only with the first of them.
double GetFrameRate(const CNfVisData& stream) {
    const auto description = NfSpectrumDescription::Read(stream.GetDescriptor()).value_or(NfSpectrumDescription());
    for (const double rate : {description.effectiveFrameRate, description.frameRate}) {
        if (rate > 0) return std::clamp(rate, 1.0, 10000.0);
    }
    return kUsualFrameRate;
}

std::string MegahertzText(double hz) {
    const double mhz = hz / 1e6;
    return FormatString(mhz == std::floor(mhz) ? "%.01f" : "%g", mhz);
}

}  // namespace

// --- The source ------------------------------------------------------------------------------------------------------

void CVoDivDataSpectrum::OnAttach() {
    Watch(dynamic_cast<CNfVisDataSpectrum*>(placement_.vis));
    ChooseSource();
    CreateControl();
}

void CVoDivDataSpectrum::OnDetach() {
    Watch(nullptr);
    ChooseSource();
}

void CVoDivDataSpectrum::OnParameter(CNfParameterCallback*, CNfParameter&, int kind) {
    if (kind == NfKind::ClientChanged) ChooseSource();
}

void CVoDivDataSpectrum::Watch(CNfVisDataSpectrum* vis) {
    if (vis == vis_) return;
    if (vis_) vis_->UnregisterVisClient(this);
    vis_ = vis;
    if (vis_) vis_->RegisterVisClient(this);
}

void CVoDivDataSpectrum::ChooseSource() {
    const bool canShow = vis_ && placement_.rect.width >= kLeastSize && placement_.rect.height >= kLeastSize;
    choice_ = canShow ? DataSpectrumChoice::Resolve(placement_.settings->GetParameters(), *vis_->owner)
                      : DataSpectrumChoice();
    if (choice_.bins != bins_.GetStream()) {
        spectrum_.ClearCurrent();
        isHoldRestarting_ = true;
    }
    if (choice_.metadata != metadata_.GetStream()) marks_ = {};
    bins_.Attach(choice_.bins);
    metadata_.Attach(choice_.metadata);
    isStale_ = true;
    if (choice_.bins) Configure();
}

void CVoDivDataSpectrum::Redraw(bool present) {
    if (choice_.bins) {
        const uint32_t time = vis_->owner->GetSyncedTickCount() - static_cast<uint32_t>(GetHistoryDelayMs());
        PollMarks(time);
        PollBins(time);
    }
    if (present || isStale_ || (choice_.bins && spectrum_.HasNews())) Present();
}

void CVoDivDataSpectrum::PollMarks(uint32_t time) {
    bool isNew = false;
    if (!metadata_.GetRecord(time, &isNew) || !isNew) return;
    DataSpectrumMarks marks = DataSpectrumMarks::Read(metadata_.metadata, choice_.description.significantDigits);
    if (marks == marks_) return;
    if (marks.offset != marks_.offset) isHoldRestarting_ = true;  // tuned elsewhere
    marks_ = std::move(marks);
    Configure();
}

void CVoDivDataSpectrum::PollBins(uint32_t time) {
    if (isHoldRestarting_) spectrum_.ClearPeak();
    bool isNew = false;
    const CNfVisDataItem* const frame = bins_.GetRecord(time, &isNew);
    if (!isNew) return;
    const double rate = GetFrameRate(*choice_.bins);
    const double decay = std::max(GetSetting("dataspectrum_decay", kInstantDecaySetting), 0.0);
    spectrum_.SetDecay(decay >= kInstantDecaySetting
                           ? SpectrumV3Settings::kInstantDecay
                           : static_cast<int>(25 * std::exp2(decay) * kUsualFrameRate / rate));
    if (std::exchange(isHoldRestarting_, false)) spectrum_.SetHoldDelay(static_cast<int>(rate / 2));
    spectrum_.SetBinValues(NfTcpBytesToWords(frame->data));
}

// The engine declares the settings, with whatever range it likes.
double CVoDivDataSpectrum::GetSetting(const char* key, double missing) const {
    constexpr double kLimit = 1e6;
    const CNfParameter* const setting = FindSetting(key);
    return setting && std::abs(setting->GetFloatValue()) <= kLimit ? setting->GetFloatValue() : missing;
}

// --- The grid --------------------------------------------------------------------------------------------------------

void CVoDivDataSpectrum::Configure() {
    const auto whole = [this](const char* key, int missing) { return static_cast<int>(GetSetting(key, missing)); };
    SpectrumV3Settings settings{.rect = placement_.rect,
                                .monochrome = placement_.mono,
                                .gridKind = choice_.description.gridKind,
                                .callback = this,
                                .peakHold = whole("dataspectrum_peak_hold", 0) != 0,
                                .defaultColours = GetColours(0),
                                .binWidth = choice_.description.binWidthHz,
                                .binCount = choice_.description.binCount};
    const double widthKhz = GetSetting("dataspectrum_width", 0), centreKhz = GetSetting("dataspectrum_hz_center", 0);
    settings.SetSpan(centreKhz < 1 ? 0 : centreKhz * 1000, widthKhz > 0 ? widthKhz * 1000 : GetSpanHz(), GetSpanHz());
    settings.SetLevels(whole("dataspectrum_db_center", -30), whole("dataspectrum_range", 100));
    for (const DataSpectrumMarks::Region& region : marks_.regions) {
        settings.regions.push_back({region.from - marks_.offset, region.to - marks_.offset, GetColours(region.scheme)});
    }
    labels_.Prepare(ChooseLabelHeight(settings.rect), whole("dataspectrum_db_pos", 100), settings);
    settings.ChooseGridSteps(1.5 * labels_.GetHeight());
    PlaceChannelStrip(settings);
    spectrum_.Configure(settings);
    DrawChannelBoxes();
}

SpectrumColours CVoDivDataSpectrum::GetColours(int scheme) const {
    const NfColourScheme* const colours = vis_->GetColourScheme(marks_.schemeBase + scheme);
    if (!colours) return {};
    return {.peakHold = colours->second, .body = colours->first, .cap = SwapRedBlue(colours->colour)};
}

bool CVoDivDataSpectrum::OnGrid(CSpectrumV3&, int gridKind) {
    if (gridKind != kGridFromMetadata) return false;
    const auto [first, step] = marks_.lines;
    for (int i = 0; step > 0 && i * step < GetSpanHz() + step && i < kMostGridLines; ++i) {
        spectrum_.AddFrequencyLine(first + i * step - marks_.offset);
    }
    AddGridLabels();
    for (const DataSpectrumMarks::Indicator& indicator : marks_.indicators) {
        spectrum_.AddFrequencyLine(indicator.frequency - marks_.offset, {}, indicator.colour);
    }
    return true;
}

void CVoDivDataSpectrum::AddGridLabels() {
    constexpr int kMostStepsPerLabel = 10;
    const auto [first, step] = marks_.labels;
    if (step <= 0) return;
    const SpectrumV3Settings& settings = spectrum_.GetSettings();
    const int width = settings.GetPlotSize().width, edge = CDPI::Scaled(15), fontHeight = labels_.GetHeight();
    const double columnsPerStep = step * width / (settings.freqMax - settings.freqMin);
    int stepsPerLabel = 1;
    while (stepsPerLabel < kMostStepsPerLabel && stepsPerLabel * columnsPerStep < 3 * fontHeight) ++stepsPerLabel;

    const NfSpectrumDescription& description = choice_.description;
    double firstFree = edge + 1;
    for (int i = 0; i * step < GetSpanHz() && i < kMostGridLines; i += stepsPerLabel) {
        const double absolute = first + i * step, frequency = absolute - marks_.offset;
        const int column = ColumnOf(absolute);
        if (column < firstFree || column >= width - edge) continue;
        if (frequency < description.labelMarginLowHz || frequency > GetSpanHz() - description.labelMarginHighHz)
            continue;
        spectrum_.AddFrequencyLine(frequency, MegahertzText(absolute), kLabelLineColour);
        firstFree = column + 1.5 * fontHeight;
    }
}

void CVoDivDataSpectrum::OnLabel(CSpectrumV3&, const SpectrumV3Label& label) {
    constexpr int kLeastStepInKilohertz = 500;
    const SpectrumV3Settings& settings = spectrum_.GetSettings();
    SpectrumV3Label shown = label;
    if (label.kind == SpectrumV3Label::kFrequency && label.text.empty()) {
        if (settings.gridKind == kGridFromMetadata) return;
        if (settings.freqStep < kLeastStepInKilohertz) shown.text = FormatString("%.0f", label.value);
    }
    labels_.Draw(spectrum_, shown);
}

// --- Channel boxes and title -----------------------------------------------------------------------------------------

void CVoDivDataSpectrum::PlaceChannelStrip(SpectrumV3Settings& settings) const {
    constexpr int kMostLines = 4;
    const int height = settings.rect.height;
    if (marks_.channelBoxes.empty() || height <= CDPI::Scaled(60)) return;
    settings.overlayHeight = std::min(kMostLines * labels_.GetHeight() + 4, height / 5);
    settings.overlayTop = height - std::min(height / 100 + 4, 12) - settings.overlayHeight;
}

void CVoDivDataSpectrum::DrawChannelBoxes() {
    constexpr int kMostOutside = 10;
    CBitmapDC& strip = spectrum_.GetOverlayBitmap();
    if (strip.IsEmpty()) return;
    CTypeFace font;
    font.CreateFont({.faceName = "Tahoma", .height = labels_.GetHeight()});
    CTextDrawParams text;
    text.typeFace = &font;
    text.textColour = SwapRedBlue(kBoxColour & ~nfdraw::kAlphaMask);
    text.lines = TextLines::AsGiven;
    text.shadow = false;
    strip.Clear(0);
    for (const CStringAbbr& channel : marks_.channelBoxes) {
        const double reach = channel.Value2 / 2.0;
        const int left = ColumnOf(channel.Value1 - reach), right = ColumnOf(channel.Value1 + reach);
        if (left < -kMostOutside || right > strip.GetWidth() + kMostOutside || right <= left) continue;
        text.box = {left, 0, right - left, strip.GetHeight()};
        text.text = channel;
        strip.FillRect(text.box, kBoxGround);
        strip.DrawFrame(text.box, kBoxColour);
        CDrawText::DrawText(strip, text);
    }
    strip.PremultiplyAlpha();
}

void CVoDivDataSpectrum::DrawTitle(CBitmapDC& bitmap) const {
    const Rect& rect = placement_.rect;
    CTextDrawParams title;
    title.text = marks_.title.IsEmpty() ? choice_.sourceTitle : marks_.title;
    if (!choice_.channelTitle.IsEmpty()) title.text.StringAbbrCat_IfNotEmpty(choice_.channelTitle, " - ");
    title.typeFace = GetSkin().GetTypeFace(PickFontId());
    title.textColour = placement_.mono ? 0xB0B0B0 : 0xC0FFC0;
    title.horizontalAlign = HorizontalAlign::Left;
    title.horizontalMargin = 0;
    const int margin = CDPI::Scaled(8);
    const int top = std::max(labels_.GetHeight() + 15, std::min(rect.height * 12 / 100, rect.width * 7 / 100));
    const Rect box{rect.x + margin, rect.y + top, rect.width - 2 * margin, GetTypeFaceHeight(title.typeFace)};
    title.box = box.Intersection(rect);
    CDrawText::DrawText(bitmap, title);
}

void CVoDivDataSpectrum::Paint(CBitmapDC& bitmap, const Rect& area) {
    isStale_ = false;
    if (!choice_.bins) return bitmap.FillRect(area, nfdraw::kAlphaMask);
    spectrum_.Paint(bitmap);
    if (IsLarge() && GetSetting("dataspectrum_show_source_label", 1) != 0) DrawTitle(bitmap);
}

}  // namespace nfgui
