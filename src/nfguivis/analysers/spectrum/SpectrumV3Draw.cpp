#include "nfguivis/analysers/spectrum/SpectrumV3Draw.h"

#include <algorithm>

namespace nfgui {
namespace {

constexpr int kLeastCapRows = 2;

Pixel GridPixel(Pixel colour) {
    return (colour != 0 ? colour : 0x404040) | nfdraw::kAlphaMask;
}

SpectrumColours WithoutColour(SpectrumColours colours) {
    colours.peakHold.stops = {{0x808080, 0}};
    colours.body.stops = {{0xFFFFFF, 0}};
    colours.body.stripeFactor = 1;
    colours.cap = 0xFFFFFF;
    return colours;
}

}  // namespace

void CSpectrumV3_Draw::Setup(Size plot, std::span<const SpectrumLayer> layers, bool monochrome) {
    grid_.Create(plot);
    grid_.Clear(nfdraw::kAlphaMask);
    labels_.clear();
    layers_.clear();
    for (const SpectrumLayer& layer : layers) {
        const SpectrumColours colours = monochrome ? WithoutColour(layer.colours) : layer.colours;
        DrawLayer& built = layers_.emplace_back();
        built.peakHold.SetColours(colours.peakHold);
        built.peakHold.Build(plot.height);
        built.body.SetColours(colours.body);
        built.body.Build(plot.height);
        built.cap = colours.cap | nfdraw::kAlphaMask;
    }
    runs_.clear();
    for (int column = 0; column < grid_.GetWidth() && !layers.empty(); ++column) {
        size_t layer = layers.size() - 1;
        while (layer > 0 && (column < layers[layer].firstColumn || column >= layers[layer].endColumn)) --layer;
        if (runs_.empty() || runs_.back().layer != layer) runs_.push_back({column, column, layer});
        ++runs_.back().end;
    }
}

void CSpectrumV3_Draw::DrawGridRow(int row, Pixel colour) {
    grid_.FillRect({0, row, grid_.GetWidth(), 1}, GridPixel(colour));
}

void CSpectrumV3_Draw::DrawGridColumn(int column, Pixel colour, int firstRow) {
    grid_.FillRect({column, firstRow, 1, grid_.GetHeight()}, GridPixel(colour));
}

void CSpectrumV3_Draw::KeepLegible(const Rect& label) {
    labels_.push_back(label.Intersection(grid_.GetRect()));
}

void CSpectrumV3_Draw::MeasureColumns(std::span<const int> levels, std::span<const int> holds) {
    for (std::vector<int>* const tops : {&bodyTops_, &capTops_, &holdTops_}) tops->assign(grid_.GetWidth(), 0);
    const int count = std::min(static_cast<int>(levels.size()), grid_.GetWidth());
    const auto levelAt = [&](int i) { return std::clamp(levels[std::clamp(i, 0, count - 1)], 0, grid_.GetHeight()); };
    for (int i = 0; i < count; ++i) {
        bodyTops_[i] = std::min({levelAt(i) - kLeastCapRows, levelAt(i - 1), levelAt(i + 1)});
        capTops_[i] = std::max(levelAt(i), 1);
        holdTops_[i] = holds[i];
    }
}

void CSpectrumV3_Draw::DrawColumns(CBitmapDC& target, Point origin, std::span<const int> levels,
                                   std::span<const int> holds) {
    MeasureColumns(levels, holds);
    const int *const bodyTops = bodyTops_.data(), *const capTops = capTops_.data(), *const holdTops = holdTops_.data();
    for (int row = 0; row < grid_.GetHeight(); ++row) {
        const int height = grid_.GetHeight() - 1 - row;
        const Pixel* const grid = grid_.Row(row);
        Pixel* const pixels = target.Row(origin.y + row) + origin.x;
        for (const auto [first, end, index] : runs_) {
            const DrawLayer& layer = layers_[index];
            const Pixel body = layer.body.GetPixels()[height], hold = layer.peakHold.GetPixels()[height],
                        cap = layer.cap;
            for (int x = first; x < end; ++x) {
                const Pixel ground = grid[x];
                const Pixel above = height < holdTops[x] ? hold : ground;
                const Pixel trace = height < bodyTops[x] ? body : cap;
                pixels[x] = height < capTops[x] ? trace : above;
            }
        }
    }
    DimBehindLabels(target, origin);
}

void CSpectrumV3_Draw::DimBehindLabels(CBitmapDC& target, Point origin) const {
    for (const Rect& label : labels_) {
        for (int y = label.y; y < label.Bottom(); ++y) {
            const Pixel* const grid = grid_.Row(y);
            Pixel* const pixels = target.Row(origin.y + y) + origin.x;
            for (int x = label.x; x < label.Right(); ++x) {
                // A quarter of any trace leaves room for the grey of the labels in each colour.
                if (pixels[x] != grid[x]) pixels[x] = grid[x] + (pixels[x] >> 2 & 0x3F3F3F);
            }
        }
    }
}

}  // namespace nfgui
