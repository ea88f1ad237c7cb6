#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "newframeworklib/params/NfLocks.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/texts/NfExpression.h"
#include "newframeworklib/texts/NfValueFormat.h"
#include "newframeworklib/texts/TypedTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/text/Format.h"

CNfTitle CNfParameter::GetTitle() const {
    const CNfTextGuard guard("GetTitle");
    return title;
}

std::string CNfParameter::GetOptionText() const {
    const CNfTextGuard guard("GetOptionText");
    return GetTopMaster()->optionText;
}

void CNfParameter::SetTitle(CNfParameterCallback* sender, const CStringAbbr& newTitle, int setFlags) {
    CNfTitle both = GetTitle();
    both.first = newTitle;
    SetTitle(sender, both, setFlags);
}

void CNfParameter::SetTitle(CNfParameterCallback* sender, const CNfTitle& newTitle, int setFlags) {
    {
        const CNfTextGuard guard("SetTitle");
        if (title == newTitle && !(setFlags & NF_FORCE)) return;
        title = newTitle;
        hasOwnTitle_ = true;
    }
    Notify(sender, NfKind::TitleChanged);
}

// The text that stands for a value where a title has "%s" or no place for a number.
std::string CNfParameter::ShownText(int32_t raw) const {
    if (dataType == nfnodata) return GetOptionText();
    if (!translation.empty()) {
        if (const auto text = NfExpression::Translate(translation, raw, grayList.GetArguments())) return *text;
    }
    const std::string text = ParameterCurveText(FloatOf(raw), curve);
    return text.empty() ? FormatRaw(raw) : text;
}

// The variant from this position on, with the value in its place.
std::string CNfParameter::FillTitle(const std::string& variant, size_t from, int32_t raw,
                                    const std::string& text) const {
    const std::optional<NfPlaceholder> place = FindPlaceholder(variant);
    if (!place) return WithoutEscapes(std::string_view(variant).substr(from));
    const std::string format = variant.substr(place->begin, place->end - place->begin);
    const double display = ParameterCurveToDisplay(FloatOf(raw), curve, curveArg);
    std::string value;
    if (place->type == 's') {
        value = platform::FormatValue(format, std::string_view(HoldsText() ? text : ShownText(raw)));
    } else if (place->isBare && place->type == 'f') {
        value = ShortNumber(display, curveArg);
    } else {
        value = platform::FormatValue(format, display);
    }
    return WithoutEscapes(std::string_view(variant).substr(from, place->begin - from)) + value +
           WithoutEscapes(std::string_view(variant).substr(place->end));
}

// The other way round, by reading the texts of all steps: the one that reads the same or, of a number with its unit,
// the nearest.
std::optional<int32_t> CNfParameter::RawFromShownText(const std::string& text) const {
    constexpr int64_t kMostSteps = 100000;  // what has more is no slider, and shows its raw value
    const int64_t low = std::min<int32_t>(minValue, maxValue), high = std::max<int32_t>(minValue, maxValue);
    if (!HoldsNumber() || high - low > kMostSteps) return std::nullopt;
    if (EqualNoCase(text, GetDisplayText().GetLongestText())) return GetValue();  // other steps may read alike
    CNfParameter step(*this);
    for (const ValueTitle& valueTitle : step.valueTitles) {
        step.SetQuiet(valueTitle.value);
        if (EqualNoCase(text, step.GetDisplayText().GetLongestText())) return valueTitle.value;
    }
    step.valueTitles.clear();                              // the step that reads "Off" is also the one of "0 %"
    step.title.first = step.title.first.GetLongestText();  // one text for each step will do
    const std::optional<NfLeadingNumber> typed = FindLeadingNumber(text);
    std::optional<int32_t> nearest;
    std::pair least(std::numeric_limits<double>::infinity(), 0.0);
    for (int64_t raw = low; raw <= high; ++raw) {
        step.SetQuiet(static_cast<int32_t>(raw));
        // Where several steps read "25 Hz", the second number finds the one that is.
        const std::pair distance(DistanceFromShown(text, step.GetDisplayText().GetLongestText()),
                                 typed ? std::abs(step.GetDisplayValue() - typed->number) : 0);
        if (distance >= least) continue;
        least = distance;
        nearest = step.GetValue();
    }
    return nearest;
}

CStringAbbr CNfParameter::GetDisplayText(int option) const {
    const CNfParameter& p = *GetTopMaster();
    const int32_t raw = option == 1 ? p.GetStoredValue() : p.GetValue();
    CStringAbbr out;
    const CNfTextGuard guard("GetDisplayText");
    for (const ValueTitle& valueTitle : p.valueTitles) {
        if (valueTitle.value != raw || p.HoldsText()) continue;
        for (const std::string& variant : valueTitle.title.Variants) {
            const size_t colon = variant.find(": ");
            out.Add(colon == std::string::npos ? variant : variant.substr(colon + 2));
        }
        return out;
    }
    if (p.HoldsText()) {
        out.Add(option == 1 ? p.GetStoredValueText() : p.GetValueText());
        return out;
    }
    if (p.controlType == nftoggle) {
        out.Add(raw != 0 ? "On" : "Off");
    } else if (const CNfMultistringList list = p.GetMultistringList(); list && !list->empty()) {
        // One look at the list: another thread may put a shorter one in its place at any moment.
        const auto item = std::ranges::find(*list, raw, &CNfParameterMultistringItem::Value1);
        if (item != list->end()) out.Variants = item->Variants;
    } else if (p.HoldsNumber()) {
        for (const std::string& variant : title.first.Variants) {
            if (const auto place = FindPlaceholder(variant)) out.Add(p.FillTitle(variant, place->begin, raw, {}));
        }
        if (out.IsEmpty()) out.Add(p.ShownText(raw));
    }
    if (out.IsEmpty()) out = "N/A";
    return out;
}

void CNfParameter::GetTitleWithValue(CStringAbbr& out, int option) const {
    const CNfParameter& p = *GetTopMaster();
    const int32_t raw = option == 1 ? p.GetStoredValue() : p.GetValue();
    const bool holdsText = p.HoldsText();
    const CNfTextGuard guard("GetTitleWithValue");
    const CStringAbbr& own = title.first;
    CStringAbbr plain = own;
    plain.SearchReplace("%%", "%");
    if (IsProtected()) {
        GetTitleWithoutValue(out);
        return;
    }
    for (const ValueTitle& valueTitle : p.valueTitles) {
        if (valueTitle.value != raw || holdsText) continue;
        out = valueTitle.title;
        return;
    }
    CStringAbbr filled;
    bool hasPlace = false;
    const std::string text = holdsText ? (option == 1 ? p.GetStoredValueText() : p.GetValueText()) : std::string();
    for (const std::string& variant : own.Variants) {
        hasPlace = hasPlace || FindPlaceholder(variant);
        filled.Add(p.FillTitle(variant, 0, raw, text));
    }
    filled.Identifier = own.Identifier;
    if (hasPlace) {
        out = filled;
        return;
    }
    const bool showsChoice =
        p.controlType == nfmultistring || (p.controlType == nfalarm && p.GetMultistringItemCount() > 0);
    if (!showsChoice && !holdsText && p.controlType != nftoggle && p.controlType != nfedit) {
        out = plain;
        return;
    }
    CStringAbbr value;
    if (showsChoice && !holdsText && p.FindMultistringIndex(raw) < 0) {
        value = "INVALID";
    } else {
        value = p.GetDisplayText(option);
    }
    out = plain.IsEmpty() ? value : CStringAbbr::StringAbbrCat(plain, &value, ": ");
    out.Identifier = own.Identifier;
}

void CNfParameter::GetTitleWithoutValue(CStringAbbr& out) const {
    const CNfTitle own = GetTitle();
    CStringAbbr plain;
    for (const std::string& variant : own.first.Variants) {
        std::string head = variant;
        if (const auto place = FindPlaceholder(variant)) {
            head.resize(place->begin);
            TrimRight(head, " \n:@");
        }
        plain.Add(WithoutEscapes(head));
    }
    plain.Identifier = own.first.Identifier;
    out = plain;
}

std::string CNfParameter::GetGrayExplanation() const {
    if (IsProtected()) return "\nProtected";
    std::string out = forcedGray_ ? "\nThe engine does not answer" : "";
    const CNfTextGuard guard("GetGrayExplanation");
    for (const CNfParameter* p = this; p; p = p->linkMaster_) out += p->grayList.DescribeConditions();
    return out;
}

std::string CNfParameter::GetPath() const {
    if (key.starts_with('/') || instance < 0 || core < 0) return key;
    return platform::FormatText("/i%i/c%i/%s", instance.load(), core.load(), key.c_str());
}

std::string CNfParameter::GetLookupName() const {
    return lookupName.empty() ? key : lookupName;
}
