#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "nfcommonlib/text/StringAbbr.h"

// Data streams that carry spectra. A source is a family of them, one for each resolution, averaging mode and channel,
// and its metadata comes in a stream of its own. A frame is one little-endian 16-bit value for each bin:
// (dB + 188) * 250.

// The descriptor of such a stream.
struct NfSpectrumDescription {
    static constexpr uint8_t kMetadataPerStream = 1;  // flag: not one for the whole family

    static std::optional<NfSpectrumDescription> Read(std::span<const uint8_t> descriptor);
    std::vector<uint8_t> Write() const;
    bool operator==(const NfSpectrumDescription&) const = default;

    int32_t binCount = 0;
    float binWidthHz = 0;
    int32_t audioSetKind = 0;  // names the channels
    int32_t resolutionCount = 1;
    float frameRate = 0;
    float effectiveFrameRate = 0;   // 0 unless the link leaves frames out
    int32_t gridKind = 0;           // 2: the metadata says where lines and labels are
    uint8_t significantDigits = 7;  // of the numbers in the metadata
    uint8_t metadataFlags = 0;
    float labelMarginLowHz = 0, labelMarginHighHz = 0;  // frequency labels keep this far from the ends
    int32_t modeFlags = 0;                              // see MakeSpectrumModes
};

// Ids in the metadata of a spectrum. Frequencies are absolute, in Hz.
namespace NfSpectrumMetadata {
enum : uint16_t {
    ColourSchemeBase = 2,
    FrequencyOffset = 0x6001,  // of bin 0; this and the next four are floats
    FirstLabel,
    LabelStep,  // 0: no labels
    FirstLine,
    LineStep,                 // 0: no lines
    FirstRegion = 0xD000,     // byte 0, byte colour scheme from the base, 16 bits 0, float from, float to
    FirstIndicator = 0xD080,  // float frequency, 32 bits colour
    SourceLabel = 0xF001,
    FirstChannelBox = 0xF100,  // a text whose Value1 is the centre and Value2 the width
    ListLength = 0x80,         // of regions, indicators and boxes
};
}

struct NfSpectrumMode {
    CStringAbbr title;
    std::string suffix;  // in the names of its streams
    int mode = 0;
    int position = 0;  // in the list
};

// Bit 0: sample, 1: overlap average, 2: overlap peak. The first mode has no suffix, and an only one no title either.
std::vector<NfSpectrumMode> MakeSpectrumModes(int modeFlags);

std::string NfSpectrumStreamName(const std::string& family, int resolution, const std::string& suffix, int channel);
