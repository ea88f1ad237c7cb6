#include "nfguivis/analysers/scope/Oscilloscope.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "nfcommonlib/data/numbers/Colours.h"
#include "nfguilib/text/TypeFace.h"

namespace nfgui {
namespace {

constexpr int kBrightest = 4096, kSaturated = 8191;  // more than the first looks no brighter, but lasts longer
constexpr int kLevelLineGlow = 1536, kOverlayGlow = 1024;
constexpr float kLevelAtTheEdge = 19472 * 1.01f;
constexpr int kStrokeRoom = 2;  // a stroke spills over the last column, and ends below the last row

constexpr int kGlowPerShade = 8;
using Palette = std::array<Pixel, kBrightest / kGlowPerShade + 1>;

constexpr Palette MakePalette(bool monochrome) {
    constexpr std::pair<int, Pixel> kShades[] = {{0, 0x000000},   {32, 0x004F12},  {64, 0x006917},  {128, 0x009618},
                                                 {192, 0x00BD1C}, {256, 0x00DB25}, {288, 0x04E62F}, {320, 0x16F144},
                                                 {352, 0x2EF75F}, {384, 0x4AFA7D}, {416, 0x6AFD9D}, {448, 0x85FFB7},
                                                 {480, 0xAFFFD2}, {511, 0xC8FFDE}, {513, 0xC8FFDE}};
    Palette palette{};
    for (size_t i = 0; i + 1 < std::size(kShades); ++i) {
        const auto &from = kShades[i], &to = kShades[i + 1];
        for (int shade = from.first; shade < to.first; ++shade) {
            const float share = static_cast<float>(shade - from.first) / static_cast<float>(to.first - from.first);
            const Pixel colour = BlendColours(to.second, from.second, share);
            palette[shade] = nfdraw::kAlphaMask | (monochrome ? nfdraw::GreenOf(colour) * 0x010101 : colour);
        }
    }
    return palette;
}
constexpr Palette kGreens = MakePalette(false), kGreys = MakePalette(true);

// The beam leaves less light where it climbs fast.
float WeightOfSlope(float rows) {
    return std::clamp(40000 / (8 * rows + 16), 150.0f, 2000.0f) / 64;
}

bool IsClipped(int16_t point) {
    return std::abs(point) >= INT16_MAX;
}

}  // namespace

void COscilloscope::SetRect(const Rect& rect) {
    rect_ = rect.IsEmpty() ? Rect{} : rect;
    phosphor_.assign(static_cast<size_t>(rect_.width) * rect_.height, 0);
    strokeEdges_.assign(static_cast<size_t>(rect_.width + kStrokeRoom) * (rect_.height + kStrokeRoom), 0);
}

void COscilloscope::SetPersistence(int persistence) {
    persistence_ = std::clamp(persistence, 0, kHold);
}

void COscilloscope::SetOverlay(std::string_view title, const CTypeFace* font, Point at) {
    const CTypeFace& face = TypeFaceOrDefault(font);
    overlay_.Create(face.GetTextWidth(title), face.GetLineHeight());
    face.DrawLine(overlay_, {}, title, 0xFFFFFF, overlay_.GetRect());
    overlayAt_ = at;
}

// The trace is to look about equally bright on any screen, with any number of points and any persistence.
float COscilloscope::GetBeamBrightness(size_t pointCount) const {
    const double crowding = std::log(std::max<double>(static_cast<double>(pointCount), 512) * 5 / 1024);
    const double area = static_cast<double>(rect_.width) * rect_.height;
    const double intensity = std::pow(crowding, -2.5) * (area * 0.009 + 108) * std::min(rect_.width / 100.0, 1.0);
    const double forPersistence = persistence_ <= 40 ? (1 / 0.61) / std::exp2(persistence_ / 56.0)
                                                     : (1 / 2.68) / (std::pow(persistence_ / 64.0, 8) + 0.35);
    return static_cast<float>(intensity * forPersistence);
}

float COscilloscope::RowOf(float level) const {
    return static_cast<float>(rect_.height) / 2 * (1 - level / kLevelAtTheEdge);
}

void COscilloscope::DrawTrace(std::span<const int16_t> points) {
    if (phosphor_.empty()) return;
    const float brightness = GetBeamBrightness(points.size());
    const float columnsPerPoint = static_cast<float>(rect_.width) / static_cast<float>(points.size());
    for (size_t i = 1; i < points.size(); ++i) {
        if (IsClipped(points[i - 1]) && IsClipped(points[i])) continue;
        const float top = RowOf(std::max(points[i - 1], points[i])), bottom = RowOf(std::min(points[i - 1], points[i]));
        AddStroke(static_cast<float>(i - 1) * columnsPerPoint, top, bottom + 0.5f,
                  brightness * WeightOfSlope(bottom - top));
    }
    Expose();
    BurnInOverlay();
}

// An upright line, shared between two columns, whose ends light their rows in part.
void COscilloscope::AddStroke(float x, float top, float bottom, float brightness) {
    const int column = static_cast<int>(x), stride = rect_.width + kStrokeRoom;
    const float right = brightness * (x - static_cast<float>(column)), left = brightness - right;
    const auto addEdge = [&](float y, float sign) {
        y = std::clamp(y, 0.0f, static_cast<float>(rect_.height));
        const int row = static_cast<int>(y);
        const float below = sign * (y - static_cast<float>(row)), here = sign - below;
        float* const edges = &strokeEdges_[row * stride + column];
        edges[0] += left * here;
        edges[1] += right * here;
        edges[stride] += left * below;
        edges[stride + 1] += right * below;
    };
    addEdge(top, 1);
    addEdge(bottom, -1);
}

// Lets the old glow fade, and adds the light of the strokes.
void COscilloscope::Expose() {
    const int width = rect_.width, persistence = persistence_;
    rowLight_.assign(width, 0);
    float* const light = rowLight_.data();
    for (int row = 0; row < rect_.height; ++row) {
        const float* const edges = &strokeEdges_[row * (width + kStrokeRoom)];
        uint16_t* const glow = &phosphor_[row * width];
        for (int x = 0; x < width; ++x) {
            light[x] += edges[x];
            glow[x] = static_cast<uint16_t>(
                std::clamp(glow[x] * persistence / kHold + static_cast<int>(light[x]), 0, kSaturated));
        }
    }
    std::ranges::fill(strokeEdges_, 0);
}

void COscilloscope::BurnInOverlay() {
    const Rect area = Rect::At(overlayAt_, overlay_.GetSize()).Intersection(Rect::Of(rect_.GetSize()));
    for (int y = area.y; y < area.Bottom(); ++y) {
        for (int x = area.x; x < area.Right(); ++x) {
            const int cover = nfdraw::GreenOf(overlay_.GetPixel(x - overlayAt_.x, y - overlayAt_.y));
            uint16_t& glow = phosphor_[y * rect_.width + x];
            glow = static_cast<uint16_t>(glow + (kOverlayGlow - glow) * cover / 255);
        }
    }
}

void COscilloscope::DrawLevelLine(double level) {
    const float row = RowOf(static_cast<float>(level));
    if (!(row >= 0 && row < static_cast<float>(rect_.height))) return;
    const int y = static_cast<int>(row);
    const Rect title = Rect::At(overlayAt_, overlay_.GetSize());  // on a low screen the line would strike it through
    for (int x = 0; x < rect_.width; ++x) {
        uint16_t& glow = phosphor_[y * rect_.width + x];
        if (!title.Contains(Point{x, y})) glow = std::max<uint16_t>(glow, kLevelLineGlow);
    }
}

void COscilloscope::Render(CBitmapDC& target, bool monochrome) {
    const Palette& palette = monochrome ? kGreys : kGreens;
    const Rect area = rect_.Intersection(target.GetRect());
    const int persistence = persistence_;
    for (int y = area.y; y < area.Bottom(); ++y) {
        uint16_t* const glow = &phosphor_[(y - rect_.y) * rect_.width + area.x - rect_.x];
        Pixel* const pixels = target.Row(y) + area.x;
        for (int x = 0; x < area.width; ++x) {
            const int shown = std::min<int>(glow[x], kBrightest);
            pixels[x] = palette[shown / kGlowPerShade];
            glow[x] = static_cast<uint16_t>(shown * persistence / kHold);
        }
    }
}

}  // namespace nfgui
