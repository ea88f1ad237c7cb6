#include <cmath>
#include <set>
#include <thread>

#include <gtest/gtest.h>

#include "nfcommonlib/data/numbers/Colours.h"
#include "nfguilib/skins/Skins.h"
#include "nfguilib/skins/common/BitmapCache.h"
#include "support/TextPictures.h"

namespace nfgui {
namespace {

using namespace DrawFlag;

constexpr Pixel kGround = 0x565C68;
constexpr int kLastElement = 40;

struct CTestWindow : CSkinWindow {
    explicit CTestWindow(Size size) : buffer(FilledBitmap(size, 0xFF0000)) {}

    CBitmapDC& GetBackBuffer() override { return buffer; }
    void SetWindowShape(Pixel keyColour, int) override {
        buffer.Transform(buffer.GetRect(), [&](Pixel pixel) { return cutPixels += pixel == keyColour, pixel; });
    }
    bool IsMaximised() const override { return maximised; }
    void AttachTitleBar(bool attached) override { hasTitleBar = attached; }
    void SetTitleBackgrounds(const CBitmapDC& active, const CBitmapDC& inactive) override {
        titles = {active, inactive};
    }

    CBitmapDC buffer;
    bool maximised = false;
    bool hasTitleBar = false;
    int cutPixels = 0;
    std::vector<CBitmapDC> titles;
};

CBitmapDC Drawn(const CSkinBase& skin, CSkinDrawParams request, Size size = {160, 60}, Pixel ground = kGround) {
    CBitmapDC target = FilledBitmap(size, ground);
    request.target = &target;
    skin.DrawElement(request);
    return target;
}

// Every element in the states that change a picture, at sizes that choose each frame and at ones that are too small.
std::vector<CSkinDrawParams> ManyRequests() {
    std::vector<CSkinDrawParams> requests;
    for (int element = 0; element <= kLastElement; ++element) {
        for (const Size size : {Size{1, 1}, {3, 30}, {14, 9}, {40, 20}, {60, 30}, {150, 50}}) {
            const CSkinDrawParams plain{.rect = Rect::At({5, 4}, size), .elementId = static_cast<Element>(element)};
            for (const uint32_t flags : {0u, kPressed, kOn | kHovered, kDisabled, kWarning, kOn | kSheen | kLatched})
                requests.emplace_back(plain).drawFlags = flags;
            requests.emplace_back(plain).dimmed = true;
            requests.emplace_back(plain).drawLevel = 100;
            for (const int place : {2, 12, 500}) {
                requests.emplace_back(plain).indicator = place;
                requests.emplace_back(plain).layoutExtent = place;
                requests.back().layoutMode = FrameLayout::HorizontalThreePart;
            }
        }
    }
    return requests;
}

class EverySkin : public testing::TestWithParam<std::string> {
protected:
    ~EverySkin() override { CDPI::SetDpi(96); }

    static std::unique_ptr<CSkinBase> MakeSkin() {
        if (GetParam() == "Glisseo") return CreateGlisseoSkin(GlisseoVariant::Olive);
        return GetParam() == "Brenn" ? CreateBrennSkin() : CreateMonoSkin();
    }

    const std::unique_ptr<CSkinBase> skin_ = MakeSkin();
};

INSTANTIATE_TEST_SUITE_P(, EverySkin, testing::Values("Brenn", "Glisseo", "Mono"),
                         [](const auto& info) { return info.param; });

TEST_P(EverySkin, ElementsStayInsideTheirRectangle) {
    const CBitmapDC large = FilledBitmap({200, 200}, 0x80400000);
    for (CSkinDrawParams request : ManyRequests()) {
        request.background = request.overlay = &large;
        const Rect ink = InkOf(Drawn(*skin_, request), kGround);
        ASSERT_TRUE(ink.IsEmpty() || request.rect->Contains(ink)) << static_cast<int>(request.elementId);
    }
}

// In another order the cache holds other pictures, so a key that lacks something shows as a difference.
TEST_P(EverySkin, NeitherTheCacheNorOtherThreadsChangeAPicture) {
    std::vector<CSkinDrawParams> requests = ManyRequests();
    std::erase_if(requests, [](const CSkinDrawParams& request) { return request.rect->width != 60; });
    const auto draw = [&](const CSkinBase& skin, size_t index) {
        CTextDrawParams caption;
        caption.box = {0, 0, 60, 30};
        caption.text = "Gain " + std::to_string(index);
        caption.typeFace = skin.GetTypeFace(static_cast<int>(index % 8));
        CSkinDrawParams request = requests[index];
        request.caption = &caption;
        return Drawn(skin, request, {70, 40});
    };
    std::vector<std::vector<CBitmapDC>> drawnBackwards(4, std::vector<CBitmapDC>(requests.size()));
    {
        std::vector<std::jthread> builders;
        for (auto& pictures : drawnBackwards)
            builders.emplace_back([&] {
                for (size_t index = requests.size(); index-- > 0;) pictures[index] = draw(*skin_, index);
            });
    }
    const auto fresh = MakeSkin();
    for (size_t index = 0; index < requests.size(); ++index) {
        const CBitmapDC expected = draw(*fresh, index);
        for (const auto& pictures : drawnBackwards) ASSERT_TRUE(SamePixels(pictures[index], expected)) << index;
    }
}

TEST_P(EverySkin, APressedCaptionMovesByOnePixel) {
    CTextDrawParams caption;
    caption.box = {0, 0, 100, 30};
    caption.shadow = false;
    caption.textColour = 0x0000FF;
    caption.typeFace = skin_->GetTypeFace(TypeFaceKind::kUnsmoothed);
    const auto captionInk = [&](uint32_t flags) {
        CBitmapDC drawn = Drawn(*skin_, {.rect = Rect{20, 10, 100, 30}, .drawFlags = flags, .caption = &caption});
        drawn.Transform(drawn.GetRect(), [](Pixel pixel) { return Pixel{(pixel & nfdraw::kColourMask) == 0xFF0000}; });
        return InkOf(drawn);
    };
    EXPECT_NEAR(captionInk(0).Centre().x, 70, 1);
    EXPECT_EQ(captionInk(kPressed), captionInk(0).Moved({1, 1}));
}

// Selectors and the path to a page are made of other elements than plain buttons.
TEST_P(EverySkin, EveryKindOfButtonShowsItsCaption) {
    CTextDrawParams caption;
    caption.box = {0, 0, 100, 30};
    caption.typeFace = skin_->GetTypeFace(TypeFaceKind::kUnsmoothed);
    for (const Element element : {Element::Plain, Element::Button, Element::LargeButton, Element::MediumButton,
                                  Element::SmallButton, Element::Key}) {
        const auto draw = [&](CTextDrawParams* text) {
            return Drawn(*skin_, {.rect = Rect{20, 10, 100, 30}, .elementId = element, .caption = text});
        };
        EXPECT_FALSE(SamePixels(draw(&caption), draw(nullptr))) << static_cast<int>(element);
    }
}

TEST_P(EverySkin, AButtonShowsItsFocus) {
    const auto draw = [&](uint32_t flags) {
        return Drawn(*skin_, {.rect = Rect{20, 10, 100, 30}, .elementId = Element::Button, .drawFlags = flags});
    };
    for (const uint32_t state : {0u, kOn}) EXPECT_FALSE(SamePixels(draw(state), draw(state | kFocusRing)));
}

// The drawings in data/skins and the tables of the skins have to agree.
TEST_P(EverySkin, FramePicturesStretchWithoutASeam) {
    const auto column = [](const CBitmapDC& picture, int x) { return picture.Cropped({x, 0, 1, picture.GetHeight()}); };
    const auto row = [](const CBitmapDC& picture, int y) { return picture.Cropped({0, y, picture.GetWidth(), 1}); };
    for (const int dpi : {96, 192}) {
        CDPI::SetDpi(dpi);
        for (int id = 2; id <= kLastElement; ++id) {
            for (const Size size : {Size{8, 8}, {18, 18}, {100, 30}, {200, 60}}) {
                SCOPED_TRACE(testing::Message() << "element " << id << ", width " << size.width << ", dpi " << dpi);
                const auto element = static_cast<Element>(id);
                const CControlBitmapLib& frame = skin_->GetFrame(element, size);
                const Insets& corners = frame.nineSlice;
                const bool isWindow = (id >= 9 && id <= 15) || element == Element::FlatKey;
                ASSERT_NE(frame.GetCurrent(), nullptr);
                for (int item = 0; const CBitmapDC* const picture = frame.GetItem(item); ++item) {
                    for (const Pixel pixel : picture->GetBits()) {
                        ASSERT_TRUE(nfdraw::AlphaOf(pixel) > 0 || pixel == 0) << "hidden colour";
                        const bool nearMagenta =
                            std::min(nfdraw::RedOf(pixel), nfdraw::BlueOf(pixel)) > nfdraw::GreenOf(pixel) + 16;
                        ASSERT_TRUE(!nearMagenta || (isWindow && pixel == kShapeKeyColour)) << std::hex << pixel;
                    }
                    if (corners.bottom < 0 || corners.left > picture->GetWidth()) continue;
                    ASSERT_TRUE(SamePixels(column(*picture, corners.left - 1),
                                           column(*picture, picture->GetWidth() - corners.right)));
                    ASSERT_TRUE(SamePixels(row(*picture, corners.top - 1),
                                           row(*picture, picture->GetHeight() - corners.bottom)));
                }
            }
        }
    }
}

TEST_P(EverySkin, EveryPictureHasSomethingToShow) {
    std::vector<int> ids{1000, 1001, 1002, 1003, 1004, 1005, 1006, 1007, 1008};
    for (int symbol = 0; symbol <= static_cast<int>(SkinPicture::Clipboard); ++symbol) ids.push_back(symbol);
    for (const int id : ids) {
        const CSkinBitmap picture = skin_->GetBitmap(static_cast<SkinPicture>(id));
        ASSERT_TRUE(picture.bitmap && picture.bitmap->GetRect().Contains(picture.block)) << id;
        EXPECT_FALSE(InkOf(picture.bitmap->Cropped(picture.block)).IsEmpty()) << id;
    }
    EXPECT_EQ(skin_->GetBitmap(SkinPicture::None).bitmap, nullptr);
    EXPECT_EQ(skin_->GetBitmap(SkinPicture::Turn, {17, 17}).block, skin_->GetBitmap(SkinPicture::TurnLarge).block);
}

TEST_P(EverySkin, AWindowGetsItsPlateItsCornersAndItsTitle) {
    const Pixel plate = GetParam() == "Brenn" ? 0x555B66 : GetParam() == "Glisseo" ? 0x817F7B : 0xFFFFFF;
    CTestWindow window({400, 300});
    skin_->DrawWindowBackground(window, {.titleBar = true});
    CBitmapDC centre({1, 1});
    centre.StretchFrom(window.buffer, {170, 120, 60, 60}, {});
    for (const auto channel : {nfdraw::RedOf, nfdraw::GreenOf, nfdraw::BlueOf})
        EXPECT_NEAR(channel(centre.GetPixel(0, 0)), channel(plate), channel(plate) * 0.05);
    EXPECT_EQ(window.hasTitleBar, !skin_->IsMono());
    if (skin_->IsMono()) return;

    EXPECT_GT(window.cutPixels, 0);
    ASSERT_EQ(window.titles.size(), 2u);
    const int titleHeight = skin_->GetTitleBarMetrics({400, 300}, Element::WindowFrame).titleHeight;
    EXPECT_TRUE(SamePixels(window.titles[0], window.buffer.Cropped({0, 0, 400, titleHeight})));
    EXPECT_GT(nfdraw::BlueOf(window.titles[0].GetPixel(200, 4)), nfdraw::BlueOf(window.titles[1].GetPixel(200, 4)));

    for (const Size size : {Size{400, 300}, {3, 2}, {0, 0}}) {
        CTestWindow maximised(size);
        maximised.maximised = true;
        skin_->DrawWindowBackground(maximised, {.titleBar = true, .border = true});
        EXPECT_EQ(maximised.cutPixels, 0);
    }
}

TEST_P(EverySkin, APopupIsCutBeforeItIsShaded) {
    CTestWindow popup({100, 80});
    skin_->DrawPopupBackground(popup, skin_->GetFrame(Element::Popup, {100, 20}));
    EXPECT_GE(popup.cutPixels, 4);
    EXPECT_EQ(std::ranges::count_if(popup.buffer.GetBits(), [](Pixel pixel) { return nfdraw::AlphaOf(pixel) != 255; }),
              0);
}

double Luminance(Pixel colour) {
    const auto linear = [](int channel) { return std::pow((channel / 255.0 + 0.055) / 1.055, 2.4); };
    return 0.2126 * linear(nfdraw::RedOf(colour)) + 0.7152 * linear(nfdraw::GreenOf(colour)) +
           0.0722 * linear(nfdraw::BlueOf(colour));
}

double Contrast(Pixel a, Pixel b) {
    return (std::max(Luminance(a), Luminance(b)) + 0.05) / (std::min(Luminance(a), Luminance(b)) + 0.05);
}

TEST_P(EverySkin, TheCurrentMenuRowAndSelectedTextCanBeRead) {
    const CSkinColours& colours = skin_->GetColours();
    const Pixel row = Drawn(*skin_, {.elementId = Element::MenuItem}).GetPixel(80, 30);
    for (const TextColourPair& pair : {colours.menu.selected, colours.menu.alternate})
        EXPECT_GE(Contrast(SwapRedBlue(pair.text), row), 3);

    const Pixel box = Drawn(*skin_, {.elementId = Element::EditBox}).GetPixel(80, 30);
    for (const Pixel selection : {colours.edit.selectionFocused, colours.edit.selectionUnfocused})
        EXPECT_GE(Contrast(colours.edit.selectedText, nfdraw::Over(nfdraw::Premultiplied(selection), box)), 3);
}

TEST(BrennSkin, StatesDifferAndCaptionsCanBeReadInAll) {
    const auto skin = CreateBrennSkin();
    std::set<Pixel> faces;
    for (const uint32_t flags : {0u, kPressed, kHovered, kPressed | kHovered, kOn, kOn | kHovered}) {
        const Pixel face = Drawn(*skin, {.drawFlags = flags}).GetPixel(80, 20);  // just below the gloss
        EXPECT_GE(Contrast(0xF0F4FF, face), 4.5) << flags;
        faces.insert(face);
    }
    EXPECT_EQ(faces.size(), 6u);
    EXPECT_TRUE(InkOf(Drawn(*skin, {.drawFlags = kNoFrame}), kGround).IsEmpty());
    EXPECT_EQ(nfdraw::AlphaOf(Drawn(*skin, {.alphaTarget = true, .drawLevel = 128}).GetPixel(80, 30)), 128);
}

TEST(Skins, ChooseFramesAndTypeFacesBySize) {
    const auto brenn = CreateBrennSkin(), glisseo = CreateGlisseoSkin(GlisseoVariant::Green);
    const struct {
        const CSkinBase& skin;
        Element element;
        Size size;
        int leftMargin;
    } frames[] = {{*brenn, Element::Button, {150, 50}, 4},  {*brenn, Element::Button, {149, 50}, 3},
                  {*brenn, Element::Button, {100, 22}, 2},  {*brenn, Element::Popup, {200, 60}, 6},
                  {*brenn, Element::Popup, {16, 60}, 3},    {*brenn, Element::Plain, {200, 60}, 0},
                  {*glisseo, Element::Button, {21, 21}, 5}, {*glisseo, Element::Button, {20, 40}, 3},
                  {*glisseo, Element::Button, {16, 40}, 1}, {*glisseo, Element::ScrollTrack, {11, 90}, 0}};
    for (const auto& test : frames)
        EXPECT_EQ(test.skin.GetFrame(test.element, test.size).contentMargins.left, test.leftMargin);

    const struct {
        const CSkinBase& skin;
        int kind, height, expected;
    } typeFaces[] = {{*brenn, 1, 0, 1},   {*brenn, 1, 12, 9},   {*brenn, 1, 50, 4},     {*brenn, 42, 17, 26},
                     {*brenn, 60, 20, 0}, {*brenn, 29, 14, 32}, {*glisseo, 42, 17, 28}, {*glisseo, 1, 13, 8}};
    for (const auto& test : typeFaces)
        EXPECT_EQ(test.skin.GetTypeFace(test.kind, test.height)->GetKind(), test.expected);

    CDPI::SetDpi(192);
    EXPECT_EQ(brenn->GetTypeFace(1, 100)->GetKind(), 4);
    EXPECT_EQ(brenn->GetTitleBarMetrics({}, Element::WindowFrame).titleHeight, 64);
    EXPECT_EQ(brenn->GetFrame(Element::TinyWindowFrame, {}).contentMargins.left, 6);
    CDPI::SetDpi(96);
}

TEST(Skins, OnlyTheGlVariantIgnoresTheMonochromeOption) {
    for (const auto variant : {BuildVariant::GL, BuildVariant::KV, BuildVariant::Standard}) {
        SetSkinChoice({variant, true});
        EXPECT_EQ(SelectDefaultSkin()->IsMono(), variant != BuildVariant::GL);
    }
    SetSkinChoice({});
}

TEST(BitmapCache, DropsWhatWasNotUsedLongestAndBoundsItsMemory) {
    const auto key = [](int width) { return CBitmapCache::MakeKey({}, {width, 1}); };
    CBitmapCache cache(2);
    cache.Add(key(1), CBitmapDC({1, 1}));
    const CBitmapCache::Picture held = cache.Add(key(2), CBitmapDC({2, 1}));
    ASSERT_TRUE(cache.Find(key(1)));
    cache.Add(key(3), CBitmapDC({2000, 1500}));
    EXPECT_TRUE(cache.Find(key(1)));
    EXPECT_FALSE(cache.Find(key(2)));
    EXPECT_EQ(held->GetWidth(), 2);

    ASSERT_TRUE(cache.Find(key(3)));
    cache.Add(key(4), CBitmapDC({2000, 1500}));
    EXPECT_FALSE(cache.Find(key(3)));
}

}  // namespace
}  // namespace nfgui
