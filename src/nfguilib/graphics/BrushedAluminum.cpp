#include "nfguilib/graphics/BrushedAluminum.h"

#include <algorithm>
#include <bit>
#include <mutex>
#include <random>

#include "nfguilib/graphics/Gradient.h"

namespace nfgui {
namespace {

constexpr int kBaseLevel = 1536;
constexpr int kSparePixels = 100;
constexpr int kPixelsPerSeed = 4096;  // the low bits of the fast generator repeat soon, and would show as a pattern

int LengthToCover(int length) {
    return static_cast<int>(std::bit_ceil(static_cast<unsigned>(length + kSparePixels)));
}

CMonoRenderParams MetalColours(const CBrushedAluminumParams& params) {
    const auto level = static_cast<float>(params.brightness * 8000 >> 8);
    return {.mode = MonoRenderMode::Table,
            .factors = {static_cast<int>(params.red * level), static_cast<int>(params.green * level),
                        static_cast<int>(params.blue * level)}};
}

}  // namespace

void CBrushedAluminum::Generate(Size size) {
    noise_.Create(size);
    std::minstd_rand seeds;
    uint32_t random = 0;
    int once = 0, twice = 0;  // the noise behind one and behind two low-pass steps
    int16_t* const values = noise_.Row(0);
    for (int i = 0; i < noise_.GetSize().width * noise_.GetSize().height; ++i) {
        if (i % kPixelsPerSeed == 0) random = static_cast<uint32_t>(seeds());
        random = random * 0x0BB38435 + 0x3619636B;
        once += (static_cast<int>(random & 0x7FFF) - 0x4000 - once) >> 4;
        twice = std::clamp(twice + ((4 * once - twice) >> 4), -6000, 6000);
        values[i] = static_cast<int16_t>((twice >> 6) + kBaseLevel);
    }
}

std::shared_ptr<const CBrushedAluminum> CBrushedAluminum::GetShared(Size size) {
    static std::mutex mutex;
    static auto shared = std::make_shared<CBrushedAluminum>();
    const std::lock_guard lock(mutex);
    const Size present = shared->noise_.GetSize();
    const Size needed{std::max(present.width, LengthToCover(size.width)),
                      std::max(present.height, LengthToCover(size.height))};
    if (needed != present) {
        shared = std::make_shared<CBrushedAluminum>();  // other threads may still read the old one
        shared->Generate(needed);
    }
    return shared;
}

void RenderBrushedAluminum(CBitmapDC& target, const CBrushedAluminumParams& params) {
    const Size size = target.GetSize();
    const auto metal = CBrushedAluminum::GetShared(size);
    const CMonoRenderParams render = params.render ? *params.render : MetalColours(params);
    const CGradient highlight;
    CMonoBuffer row;
    row.Create({size.width, 1});
    (params.sheen ? *params.sheen : highlight).ForEachRow(size, 0.6f, 0.3f, [&](int y, std::span<const int16_t> light) {
        std::ranges::transform(light, std::span(metal->GetNoise().Row(y), light.size()), row.Row(0),
                               [](int lit, int grain) { return static_cast<int16_t>(grain * lit >> 11); });
        row.Render(target, {0, y}, render);
    });
}

}  // namespace nfgui
