// What one piece of a window costs to draw, at 96 dpi with the default skin.

#include <benchmark/benchmark.h>

#include "nfguilib/skins/Skins.h"
#include "nfguilib/text/DrawText.h"

namespace nfgui {
namespace {

constexpr Size kWindow{1280, 800};
constexpr Size kPageItem{404, 68};

CTextDrawParams MakeCaption(const CSkinBase& skin, int width) {
    CTextDrawParams caption;
    caption.box = {0, 0, width, 59};
    caption.text.SetN(2, "Silence Switch-over Threshold: -60.0 dB", "Silence Threshold: -60.0 dB");
    caption.skin = &skin;
    caption.typeFace = skin.GetTypeFace(TypeFaceKind::kCaption, caption.box.height);
    caption.fit = TextFit::ShrinkThenShorten;
    return caption;
}

void CreateSkin(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(CreateBrennSkin());
}
BENCHMARK(CreateSkin)->Unit(benchmark::kMillisecond);

// The wide box takes the first length; the narrow one goes through every typeface and is then shortened.
void Caption(benchmark::State& state) {
    const auto skin = CreateBrennSkin();
    CBitmapDC target(kPageItem);
    CTextDrawParams caption = MakeCaption(*skin, static_cast<int>(state.range(0)));
    for (auto _ : state) CDrawText::DrawText(target, caption);
}
BENCHMARK(Caption)->Arg(395)->Arg(80)->Unit(benchmark::kMicrosecond);

// More distinct draw levels than the cache holds make every draw a miss.
void DrawElements(benchmark::State& state, Element element, Size size, int distinctLevels) {
    const auto skin = CreateBrennSkin();
    CBitmapDC target(size);
    for (int count = 0; auto _ : state)
        skin->DrawElement(
            {.target = &target, .elementId = element, .drawLevel = kFullLevel + count++ % distinctLevels});
}
BENCHMARK_CAPTURE(DrawElements, FaceCached, Element::Button, kPageItem, 1)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(DrawElements, FaceFresh, Element::Button, kPageItem, 64)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(DrawElements, PanelCached, Element::Panel, Size{1256, 291}, 1)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(DrawElements, PanelFresh, Element::Panel, Size{1256, 291}, 64)->Unit(benchmark::kMicrosecond);

void WindowBackground(benchmark::State& state) {
    struct : CSkinWindow {
        CBitmapDC& GetBackBuffer() override { return buffer; }
        void SetWindowShape(Pixel, int) override {}
        CBitmapDC buffer{kWindow};
    } window;
    const auto skin = CreateBrennSkin();
    for (auto _ : state) skin->DrawWindowBackground(window, {.titleBar = true});
}
BENCHMARK(WindowBackground)->Unit(benchmark::kMillisecond);

void ComposeWindow(benchmark::State& state) {
    CBitmapDC target(kWindow), layer(kWindow);
    layer.Clear(0x80402010);
    for (auto _ : state) CGuiUtil::Blit(target, {}, layer);
}
BENCHMARK(ComposeWindow)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace nfgui
