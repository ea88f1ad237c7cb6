#include "newframeworklib/vis/data/NfSpectrumDescription.h"

#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/wire/NfRawFields.h"
#include "platform/text/Format.h"

std::optional<NfSpectrumDescription> NfSpectrumDescription::Read(std::span<const uint8_t> descriptor) {
    NfSpectrumDescription d;
    int32_t unused = 0;
    uint16_t padding = 0;
    const bool isWhole = NfTakeRaw(descriptor, d.binCount, d.binWidthHz, unused, d.audioSetKind, d.resolutionCount,
                                   d.frameRate, d.effectiveFrameRate, d.gridKind, d.significantDigits, d.metadataFlags,
                                   padding, d.labelMarginLowHz, d.labelMarginHighHz, d.modeFlags);
    return isWhole ? std::optional(d) : std::nullopt;
}

std::vector<uint8_t> NfSpectrumDescription::Write() const {
    CSerialize out;
    NfAppendRaw(out, binCount, binWidthHz, int32_t{0}, audioSetKind, resolutionCount, frameRate, effectiveFrameRate,
                gridKind, significantDigits, metadataFlags, uint16_t{0}, labelMarginLowHz, labelMarginHighHz,
                modeFlags);
    return {out.GetWritten().begin(), out.GetWritten().end()};
}

std::vector<NfSpectrumMode> MakeSpectrumModes(int modeFlags) {
    constexpr struct {
        const char *titles, *suffix;
    } kModes[] = {{"Sample|Smp", "_sample"},
                  {"Overlap Average|Overlap Avg|Olp Avg", "_overlap_average"},
                  {"Overlap Peak|Overlap Pk|Olp Pk", "_overlap_peak"}};
    std::vector<NfSpectrumMode> modes;
    for (int mode = 0; mode < std::ssize(kModes); ++mode) {
        if ((modeFlags >> mode & 1) == 0) continue;
        modes.push_back({MakeTitle(kModes[mode].titles), modes.empty() ? "" : kModes[mode].suffix, mode,
                         static_cast<int>(modes.size())});
    }
    if (modes.size() == 1) modes[0] = {};
    return modes;
}

std::string NfSpectrumStreamName(const std::string& family, int resolution, const std::string& suffix, int channel) {
    return family + platform::FormatText("_res%i%s_ch%i", resolution, suffix.c_str(), channel);
}
