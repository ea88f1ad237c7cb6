#include "nfguivis/meters/NfFlexmeterInit.h"

#include <algorithm>

#include "newframeworklib/vis/meters/NfMeterData.h"

namespace nfgui {
namespace {

using Bar = CFlexMeters_BarObject;
using Look = CNfFlexmeterGradients::Look;

constexpr int kValuesPerStep = 64;  // of a meter's items, for a thousandth of the bar
constexpr int kFullValue = Bar::kFullScale * kValuesPerStep;
constexpr int kHalfValue = kFullValue / 2;
constexpr int kPixelsPerLabelCharacter = 4;

// The items that only the drawing knows. Our engine sends none of them, and neither text rows nor centre-zero bars; the
// GUI also serves other products. The items of text rows begin a run with one for each cell.
enum : uint16_t {
    kScaleConversionBase = 16,
    kScaleConversionDivisor = 17,
    kScaleConversionMultiplier = 18,
    kScaleSubdivisions = 23,
    kScaleMagnitude = 24,
    kCellWeight = 0x0800,
    kCellFontSize = 0x0810,
    kCellTextColour = 0x4100,
    kCellBackgroundColour = 0x4110,
    kCellShadowColour = 0x4120,
};

constexpr int kLevelItems[Bar::kLevelCount] = {kNfMeterLevel, kNfMeterLevel + 1, kNfMeterLevel + 2, kNfMeterLevel + 3,
                                               kNfMeterLevel4};
constexpr int kGradientItems[Bar::kLevelCount] = {kNfMeterGradient, kNfMeterGradient + 1, kNfMeterGradient + 2,
                                                  kNfMeterGradient + 3, kNfMeterGradient4};

const CNfMeterDataItem* FindItem(const CNfMeterSource& source, size_t kind) {
    const auto item = std::find_if(source.items.rbegin(), source.items.rend(),
                                   [kind](const CNfMeterDataItem& each) { return each.kind == kind; });
    return item == source.items.rend() ? nullptr : &*item;
}

int ValueOr(const CNfMeterSource& source, size_t kind, int fallback) {
    const CNfMeterDataItem* const item = FindItem(source, kind);
    return item ? item->value : fallback;
}

float HundredthsOr(const CNfMeterSource& source, size_t kind, float fallback) {
    const CNfMeterDataItem* const item = FindItem(source, kind);
    return item ? static_cast<float>(static_cast<int16_t>(item->value)) / 100 : fallback;
}

template <class Extension>
const Extension* FindExtension(const CNfMeterSource& source, size_t kind) {
    const CNfMeterDataItem* const item = FindItem(source, kind);
    return item ? dynamic_cast<const Extension*>(item->GetExt()) : nullptr;
}

float StepForRange(float range) {
    constexpr std::pair<float, float> kStepsBelow[] = {{5, 0.5f}, {10, 1}, {20, 2}, {30, 3}, {48, 6}};
    for (const auto& [limit, step] : kStepsBelow) {
        if (range < limit) return step;
    }
    return 12;
}

bool IsBar(int type) {
    return type >= kNfMeterBar && type <= kNfMeterCentreZero;
}

void SetLevels(Bar& bar, const std::array<int, Bar::kLevelCount>& values) {
    for (size_t i = 0; i < values.size(); ++i) bar.levels[i].value = values[i] / kValuesPerStep;
}

void SetLook(Bar::Level& level, const Look& look) {
    level.external = look.gradient;
    level.bevel = look.bevel;
}

}  // namespace

void CNfFlexmeterInit::Build(CFlexMeters& meters, CNfFlexmeterInitSettings settings) {
    meters_ = &meters;
    settings_ = std::move(settings);
    gradients_.BuildAll(meters.GetSettings().horizontal, settings_.monochrome);
    labels_.clear();
    CFlexMeters_Object* last = nullptr;  // bar or text
    int groupId = -1;
    for (const CNfMeterSource* source : settings_.sources) {
        if (source->type == kNfMeterScale && settings_.scaleSize != 0) AddScale(*source);
        if (!IsBar(source->type) && source->type != kNfMeterTextRow) continue;
        if (source->groupId != -1 && source->groupId != groupId) {
            groupId = source->groupId;
            labels_.push_back({source->title, meters.GetObjectCount()});
            // A scale between two groups is gap enough.
            const bool followsScale = meters.GetScale(meters.GetObjectCount() - 1) != nullptr;
            if (last) last->groupGapShare = std::max(last->groupGapShare, followsScale ? 1 : settings_.groupGapShare);
        }
        last = &AddBarOrText(*source);
        if (!labels_.empty()) labels_.back().last = last->index;
    }
}

CFlexMeters_Object& CNfFlexmeterInit::AddBarOrText(const CNfMeterSource& source) {
    const auto describe = [&source](CFlexMeters_Object& object) -> CFlexMeters_Object& {
        object.source = &source;
        object.name = source.name;
        object.groupName = source.groupName;
        object.sizeShare = source.sizeShare;
        object.groupGapShare = source.gapShare;
        return object;
    };
    if (IsBar(source.type)) {
        Bar& bar = meters_->AddBar();
        bar.hasExternalGradients = true;
        bar.inverted = source.type == kNfMeterInvertedBar;
        return describe(bar);
    }
    CFlexMeters_TextObject& text = meters_->AddText();
    describe(text);
    for (size_t cell = 0; cell < text.kMaxCells; ++cell) {
        if (FindItem(source, kCellWeight + cell)) text.cells.resize(cell + 1);
    }
    UpdateText(text);
    return text;
}

CFlexMeters_Object& CNfFlexmeterInit::AddScale(const CNfMeterSource& source) {
    CFlexMeters_GradationObject& scale = meters_->AddScale();
    scale.source = &source;
    scale.name = source.name;
    scale.groupName = source.groupName;
    scale.showsPlusSign = source.plusSign;
    scale.valueOffset = HundredthsOr(source, kNfMeterScaleOffset, scale.valueOffset);
    scale.top = HundredthsOr(source, kNfMeterScaleTop, scale.top);
    scale.bottom = HundredthsOr(source, kNfMeterScaleBottom, scale.bottom);
    scale.range = HundredthsOr(source, kNfMeterScaleSpan, scale.range);
    scale.conversionBase = HundredthsOr(source, kScaleConversionBase, scale.conversionBase);
    scale.conversionDivisor = HundredthsOr(source, kScaleConversionDivisor, scale.conversionDivisor);
    scale.conversionMultiplier = HundredthsOr(source, kScaleConversionMultiplier, scale.conversionMultiplier);
    scale.labelStep = HundredthsOr(source, kNfMeterScaleStep, 0);
    if (scale.labelStep == 0) scale.labelStep = StepForRange(scale.range);
    scale.subdivisions = ValueOr(source, kScaleSubdivisions, 2);
    scale.showsMagnitude = ValueOr(source, kScaleMagnitude, 0) != 0;

    scale.fixedSize = settings_.scaleSize;
    scale.text = settings_.scaleText;
    scale.textOffset = settings_.scaleTextOffset;
    scale.labelIndent = settings_.scaleLabelIndent;
    scale.extraLength = settings_.scaleExtraLength;
    scale.leadIn = settings_.scaleLeadIn;
    scale.backgroundColour = settings_.scaleBackgroundColour;
    scale.showsTicks = settings_.showsTicks;
    scale.tickOffset = settings_.tickOffset;
    scale.majorTickColour = settings_.majorTickColour;
    scale.minorTickColour = settings_.minorTickColour;
    return scale;
}

bool CNfFlexmeterInit::Update() {
    if (!meters_) return false;
    for (int i = 0; i < meters_->GetObjectCount(); ++i) {
        CFlexMeters_Object* const object = meters_->GetObject(i);
        if (!object->source) continue;
        if (auto* bar = dynamic_cast<Bar*>(object)) UpdateBar(*bar);
        if (auto* text = dynamic_cast<CFlexMeters_TextObject*>(object)) UpdateText(*text);
        if (auto* scale = dynamic_cast<CFlexMeters_GradationObject*>(object)) {
            scale->valueOffset = HundredthsOr(*object->source, kNfMeterScaleOffset, scale->valueOffset);
        }
    }
    if (!UpdateLabels()) return false;
    DrawGroupLabels();
    return true;
}

void CNfFlexmeterInit::UpdateBar(Bar& bar) {
    const CNfMeterSource& source = *bar.source;
    const auto lookOf = [&](int code) { return gradients_.Get(bar.length, code & ~kNfMeterGrey, code & kNfMeterGrey); };
    const auto codeOf = [&](int item) { return ValueOr(source, static_cast<size_t>(item), NfMeterColour::Amber); };

    const Look background = lookOf(ValueOr(source, kNfMeterBackground, NfMeterColour::Black) & ~kNfMeterGrey);
    bar.externalBackground = background.gradient;
    bar.backgroundBevel = background.bevel;
    const int value = std::min(ValueOr(source, kNfMeterLevel, 0), kFullValue);
    const bool isLow = value < kHalfValue;

    if (source.type == kNfMeterSymmetric) {
        // It grows from the middle to both ends, or for the lower half of its values from both ends inwards.
        SetLevels(bar, isLow ? std::array{kHalfValue - value, kHalfValue + value, kFullValue, 0, 0}
                             : std::array{0, kFullValue - value, 0, value, 0});
        const int code = codeOf(kNfMeterGradient);
        for (Bar::Level& level : bar.levels) SetLook(level, lookOf(code));
        SetLook(bar.levels[1], lookOf(NfMeterColour::Black | (code & kNfMeterGrey)));
    } else if (source.type == kNfMeterCentreZero) {
        SetLevels(bar, isLow ? std::array{value, 0, kHalfValue, 0, 0} : std::array{kHalfValue, value, 0, 0, 0});
        SetLook(bar.levels[0], background);
        SetLook(bar.levels[1], lookOf(codeOf(kNfMeterGradient)));
        SetLook(bar.levels[2], lookOf(codeOf(kNfMeterGradient + 1)));
    } else {
        for (size_t i = 0; i < Bar::kLevelCount; ++i) {
            bar.levels[i].value = ValueOr(source, static_cast<size_t>(kLevelItems[i]), 0) / kValuesPerStep;
            SetLook(bar.levels[i], lookOf(codeOf(kGradientItems[i])));
        }
        const Look peak = lookOf(codeOf(kNfMeterPeakGradient));
        bar.peakLine.value = ValueOr(source, kNfMeterPeakLine, -kValuesPerStep) / kValuesPerStep;
        bar.peakLine.external = peak.gradient;
        bar.peakLine.bevel = peak.bevel;
    }
}

void CNfFlexmeterInit::UpdateText(CFlexMeters_TextObject& text) const {
    const CNfMeterSource& source = *text.source;
    for (size_t i = 0; i < text.cells.size(); ++i) {
        CFlexMeters_TextObject::Cell& cell = text.cells[i];
        cell.weight = ValueOr(source, kCellWeight + i, cell.weight);
        cell.fontSize = ValueOr(source, kCellFontSize + i, cell.fontSize);
        if (const auto* words = FindExtension<CNfMeterDataItemExt_StringAbbr>(source, kNfMeterText + i)) {
            cell.text = words->text;
        }
        if (settings_.monochrome) continue;
        const auto take = [&](size_t firstKind, Pixel& colour) {
            if (const auto* word = FindExtension<CNfMeterDataItemExt_DWORD>(source, firstKind + i))
                colour = word->value;
        };
        take(kCellTextColour, cell.textColour);
        take(kCellBackgroundColour, cell.backgroundColour);
        take(kCellShadowColour, cell.shadowColour);
    }
}

bool CNfFlexmeterInit::UpdateLabels() {
    bool hasChanged = false;
    for (GroupLabel& label : labels_) {
        const CNfMeterDataItemExt_StringAbbr* title = nullptr;
        for (int i = label.first; i <= label.last; ++i) {
            const CNfMeterSource& source = *meters_->GetObject(i)->source;
            if (const auto* own = FindExtension<CNfMeterDataItemExt_StringAbbr>(source, kNfMeterGroupTitle))
                title = own;
        }
        if (!title || title->text == label.title) continue;
        label.title = title->text;
        hasChanged = true;
    }
    return hasChanged;
}

void CNfFlexmeterInit::DrawGroupLabels() const {
    if (!settings_.showsLabels) return;
    for (const GroupLabel& label : labels_) {
        const Rect place = meters_->GetGroupRect(label.first, label.last);
        if (settings_.labelCallback) {
            settings_.labelCallback->DrawLabel(label.title, place);
        } else {
            meters_->DrawGroupLabel(label.first, label.last,
                                    label.title.GetByLength(place.width / kPixelsPerLabelCharacter));
        }
    }
}

}  // namespace nfgui
