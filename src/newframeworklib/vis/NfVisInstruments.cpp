#include "newframeworklib/vis/NfVisInstruments.h"

#include "newframeworklib/tree/NfParameterTable.h"
#include "newframeworklib/vis/data/NfVisDataSpectrum.h"
#include "newframeworklib/vis/graph/NfVisGraph.h"
#include "newframeworklib/vis/meters/NfVisMeters.h"

namespace {

constexpr NfChoiceRow kOctaves[] = {{"1/3 Octave", 0}, {"1/6 Octave", 1}, {"1/12 Octave", 2}};
constexpr NfChoiceRow kSpectrumResolutions[] = {{"1X", 0}, {"2X", 1}, {"4X", 2}, {"8X", 3}};

constexpr NfRow kScopeSettings[] = {
    {.key = "scope_zoom", .title = "Zoom: %.0f", .max = 4},
    {.key = "scope_gain", .title = "Gain: %.1f dB|Gain: %.1f", .type = nffloat, .min = -200, .max = 400, .scale = 10},
    {.key = "scope_persistence", .title = "Persistence: %.0f|Persist: %.0f", .max = 64, .value = 40},
    {.key = "scope_lines",
     .title = "Level Lines: %.1f dB|Lines: %.1f dB|Lines: %.1f",
     .type = nffloat,
     .min = -600,
     .max = 0,
     .scale = 10},
    {.key = "scope_oversampling", .title = "Oversampling|Ovs", .control = nftoggle, .value = 1},
};
constexpr NfRow kRtaSettings[] = {
    {.key = "rta_resolution",
     .title = "Resolution|Res",
     .control = nfmultistring,
     .max = 2,
     .value = 1,
     .choices = kOctaves},
    {.key = "rta_range", .title = "Range: %.0f dB|Rng: %.0f", .min = 12, .max = 96, .value = 66},
    {.key = "rta_target",
     .title = "Target: %.1f dB|Tgt: %.1f",
     .type = nffloat,
     .min = -192,
     .max = 0,
     .scale = 2,
     .value = -63},
    {.key = "rta_target_range",
     .title = "Target Range: %.1f dB|Tgt Range: %.1f|TR: %.1f",
     .type = nffloat,
     .max = 48,
     .scale = 2,
     .value = 6},
    {.key = "rta_averages", .title = "Averages: %.0f|Avg: %.0f", .min = 1, .max = 1000, .value = 1},
};
constexpr NfRow kSpectrumSettings[] = {
    {.key = "spectrum_resolution",
     .title = "Resolution|Res",
     .control = nfmultistring,
     .max = 3,
     .choices = kSpectrumResolutions},
    {.key = "spectrum_width", .title = "Width: %.0f kHz|Width: %.0f", .max = 96, .atValue = {"Width: Auto", 0}},
    {.key = "spectrum_hz_center",
     .title = "Center Frequency: %.0f kHz|Center: %.0f kHz|Ctr: %.0f",
     .min = -1,
     .max = 96,
     .value = -1,
     .atValue = {"Center Frequency: Auto|Center: Auto", -1}},
    {.key = "spectrum_db_center",
     .title = "Center Level: %.0f dB|Level: %.0f dB|Lvl: %.0f",
     .min = -150,
     .max = 0,
     .value = -48},
    {.key = "spectrum_range", .title = "Range: %.0f dB|Rng: %.0f", .min = 12, .max = 150, .value = 96},
    {.key = "spectrum_db_pos",
     .title = "Level Labels: %.0f%%|Labels: %.0f%%|Lbl: %.0f%%",
     .min = -1,
     .max = 101,
     .value = 100,
     .atValue = {"Level Labels: Off|Labels: Off", -1}},
    {.key = "spectrum_decay", .title = "Decay: %.0f", .max = 10, .value = 7, .atValue = {"Decay: Instant", 10}},
    {.key = "spectrum_peak_hold", .title = "Peak Hold|Peak", .control = nftoggle, .value = 1},
};

CStringAbbr TitleOr(const CStringAbbr& title, const char* usual, const char* identifier) {
    return title.IsEmpty() ? MakeTitle(usual, identifier) : title;
}

}  // namespace

CNfVisOscilloscope::CNfVisOscilloscope(const CStringAbbr& visTitle)
    : CNfVis(TitleOr(visTitle, "Oscilloscope|Scope", "oscilloscope")) {
    for (const NfRow& row : kScopeSettings) AddParameter(NfMakeParameter(row));
}

CNfVisRTA::CNfVisRTA(const CStringAbbr& visTitle) : CNfVis(TitleOr(visTitle, "RTA", "rta")) {
    for (const NfRow& row : kRtaSettings) AddParameter(NfMakeParameter(row));
}

CNfVisPpSpectrum::CNfVisPpSpectrum(const CStringAbbr& visTitle)
    : CNfVis(TitleOr(visTitle, "Spectrum Analyzer|Spectrum\nAnalyzer|Spectrum|Spec", "fft_spectrum_analyzer")) {
    for (const NfRow& row : kSpectrumSettings) AddParameter(NfMakeParameter(row));
    GetParameters()->FindByName("spectrum_db_pos")->AddValueTitle(101, MakeTitle("Level Labels: Over|Labels: Over"));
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
        case eNfVis_Graph:
            return std::make_unique<CNfVisGraph>();
        case eNfVis_DataSpectrum:
            return std::make_unique<CNfVisDataSpectrum>();
        case eNfVis_LocalCustom:
            return std::make_unique<CNfVisLocalCustom>();
        default:
            return std::make_unique<CNfVis>();
    }
}
