#pragma once

#include <array>
#include <cstdint>
#include <vector>

class CSerialize;

struct NfGradientStop {
    uint32_t colour = 0;   // 0x00RRGGBB
    int32_t position = 0;  // thousandths of the length, or hundred-thousandths with finePositions
    bool operator==(const NfGradientStop&) const = default;
};

struct NfGradientLook {
    float brightness = 1.0F;
    float stripeFactor = 0.7F;   // darkens every other pixel
    int quantisationLevels = 0;  // of each colour channel; below 2: none
    bool finePositions = false;
    bool reversed = false;
    bool operator==(const NfGradientLook&) const = default;
};

// A colour ramp as the engine declares it for a graph or a spectrum.
struct CNfGradient : NfGradientLook {
    std::vector<NfGradientStop> stops;
    bool operator==(const CNfGradient&) const = default;
};

// The same as displays draw it.
struct NfGradientRecord : NfGradientLook {
    static constexpr int kMaxStops = 16;
    std::array<NfGradientStop, kMaxStops> stops{};
    int stopCount = 0;
    bool operator==(const NfGradientRecord&) const = default;
};

void CopyGradientForDrawing(const CNfGradient& gradient, NfGradientRecord& record);  // as many stops as fit

void NfWrite(CSerialize& out, const CNfGradient& gradient);
[[nodiscard]] bool NfRead(const void* bytes, int size, CNfGradient& gradient);
