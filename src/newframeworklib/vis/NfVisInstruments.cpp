#include "newframeworklib/vis/NfVisInstruments.h"

#include <span>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/vis/NfVisMeters.h"

namespace {

struct Choice {
    const char* title;
    int value;
};

struct Setting {
    const char* key;
    const char* title;
    int control;
    int min, max;  // raw
    int value;
    float scale = 1;
    std::span<const Choice> choices{};
};

constexpr Choice kOctaves[] = {{"1/3 Octave", 0}, {"1/6 Octave", 1}, {"1/12 Octave", 2}};
constexpr Choice kSpectrumResolutions[] = {{"1X", 0}, {"2X", 1}, {"4X", 2}, {"8X", 3}};

constexpr Setting kScopeSettings[] = {
    {"scope_zoom", "Zoom: %.0f", nfslider, 0, 4, 0},
    {"scope_gain", "Gain: %.1f dB", nfslider, -200, 400, 0, 10},
    {"scope_persistence", "Persistence: %.0f|Persist: %.0f", nfslider, 0, 64, 40},
    {"scope_lines", "Level Lines: %.1f dB|Lines: %.1f dB", nfslider, -600, 0, 0, 10},
    {"scope_oversampling", "Oversampling|Ovs", nftoggle, 0, 1, 1},
};
constexpr Setting kRtaSettings[] = {
    {"rta_resolution", "Resolution|Res", nfmultistring, 0, 2, 1, 1, kOctaves},
    {"rta_range", "Range: %.0f dB", nfslider, 12, 96, 66},
    {"rta_target", "Target: %.1f dB", nfslider, -192, 0, -63, 2},
    {"rta_target_range", "Target Range: %.1f dB", nfslider, 0, 48, 6, 2},
    {"rta_averages", "Averages: %.0f|Avg: %.0f", nfslider, 1, 1000, 1},
};
constexpr Setting kSpectrumSettings[] = {
    {"spectrum_resolution", "Resolution|Res", nfmultistring, 0, 3, 0, 1, kSpectrumResolutions},
    {"spectrum_width", "Width: %.0f kHz", nfslider, 0, 96, 0},
    {"spectrum_hz_center", "Center Frequency: %.0f kHz|Center: %.0f kHz", nfslider, -1, 96, -1},
    {"spectrum_db_center", "Center Level: %.0f dB", nfslider, -150, 0, -48},
    {"spectrum_range", "Range: %.0f dB", nfslider, 12, 150, 96},
    {"spectrum_db_pos", "Level Labels: %.0f%%|Labels: %.0f%%", nfslider, -1, 101, 100},
    {"spectrum_decay", "Decay: %.0f", nfslider, 0, 10, 7},
    {"spectrum_peak_hold", "Peak Hold|Peak", nftoggle, 0, 1, 1},
};
// What a slider shows instead of a number.
constexpr struct {
    const char* key;
    Choice text;
} kValueTitles[] = {
    {"spectrum_width", {"Width: Auto", 0}},
    {"spectrum_hz_center", {"Center Frequency: Auto|Center: Auto", -1}},
    {"spectrum_db_pos", {"Level Labels: Off|Labels: Off", -1}},
    {"spectrum_db_pos", {"Level Labels: Over|Labels: Over", 101}},
    {"spectrum_decay", {"Decay: Instant", 10}},
};

std::unique_ptr<CNfParameter> MakeParameter(const Setting& setting) {
    auto parameter = std::make_unique<CNfParameter>(nullptr);
    parameter->key = setting.key;
    parameter->title = MakeTitle(setting.title);
    parameter->controlType = setting.control;
    parameter->minValue = setting.min;
    parameter->maxValue = setting.max;
    parameter->scale = setting.scale;
    for (const Choice& choice : setting.choices) parameter->AddMultistringItem(MakeTitle(choice.title), choice.value);
    for (const auto& [key, text] : kValueTitles) {
        if (parameter->key == key) parameter->AddValueTitle(text.value, MakeTitle(text.title));
    }
    parameter->SetQuiet(setting.value);
    return parameter;
}

CStringAbbr TitleOr(const CStringAbbr& title, const char* usual, const char* identifier) {
    return title.IsEmpty() ? MakeTitle(usual, identifier) : title;
}

}  // namespace

CNfVisOscilloscope::CNfVisOscilloscope(const CStringAbbr& visTitle)
    : CNfVis(TitleOr(visTitle, "Oscilloscope|Scope", "scope")) {
    for (const Setting& setting : kScopeSettings) AddParameter(MakeParameter(setting));
}

CNfVisRTA::CNfVisRTA(const CStringAbbr& visTitle) : CNfVis(TitleOr(visTitle, "RTA", "rta")) {
    for (const Setting& setting : kRtaSettings) AddParameter(MakeParameter(setting));
}

CNfVisPpSpectrum::CNfVisPpSpectrum(const CStringAbbr& visTitle)
    : CNfVis(TitleOr(visTitle, "Spectrum|Spec", "spectrum")) {
    for (const Setting& setting : kSpectrumSettings) AddParameter(MakeParameter(setting));
}

CNfVisLocalCustom::CNfVisLocalCustom() : CNfVis(MakeTitle("Custom (Local)|Custom")) {}

std::unique_ptr<CNfVis> CreateVis(int kind) {
    switch (kind) {
        case eNfVis_Meters:
            return std::make_unique<CNfVisMeters>();
        case eNfVis_Oscilloscope:
            return std::make_unique<CNfVisOscilloscope>();
        case eNfVis_RTA:
            return std::make_unique<CNfVisRTA>();
        case eNfVis_PpSpectrum:
            return std::make_unique<CNfVisPpSpectrum>();
        case eNfVis_LocalCustom:
            return std::make_unique<CNfVisLocalCustom>();
        default:
            return std::make_unique<CNfVis>();
    }
}
