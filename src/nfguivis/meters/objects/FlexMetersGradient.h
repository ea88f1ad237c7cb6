#pragma once

#include <span>
#include <vector>

#include "newframeworklib/vis/NfGradient.h"
#include "nfguilib/graphics/Drawing.h"

namespace nfgui {

// A colour ramp. With one stop it is that colour, with none a light grey.
using CFlexMeters_Gradient_ColourInfo = CNfGradient;
using GradientStop = NfGradientStop;

// A ramp with its colour worked out for every pixel of a bar. Position 0 is the last pixel of a vertical bar, its
// bottom, and the first of a horizontal one; `reversed` turns that round.
class CFlexMeters_Gradient : public CFlexMeters_Gradient_ColourInfo {
public:
    static constexpr int kSameCount = -1;

    void SetColours(const CFlexMeters_Gradient_ColourInfo& colours) { GetColours() = colours; }
    void SetColours(const NfGradientRecord& record);
    void Build(int count = kSameCount);
    void BuildOrCopy(int count, const CFlexMeters_Gradient* other);  // which may be absent
    bool IsEqual(const CFlexMeters_Gradient& other) const;

    std::span<const Pixel> GetPixels() const { return pixels_; }  // opaque
    int GetCount() const { return static_cast<int>(pixels_.size()); }

    bool horizontal = false;

private:
    CFlexMeters_Gradient_ColourInfo& GetColours() { return *this; }
    Pixel Finish(Pixel from, Pixel to, float share, bool isStripe, float gain) const;

    std::vector<Pixel> pixels_;
};

}  // namespace nfgui
