#include <gmock/gmock.h>

#include "nfguilib/bench/GuiBench.h"
#include "nfguipages/window/layout/HeaderLayout.h"

namespace nfgui {
namespace {

// A window of 1280 x 800 with its splits where the engine puts them.
RegionRequest MakeDesktopRequest() {
    return {.area = {12, 38, 1256, 750},
            .gap = 8,
            .memoryCount = 6,
            .displayHeight = 279,
            .menuHeight = 118,
            .instanceCount = 3,
            .coreCount = 9,
            .pageCount = 18};
}

TEST(RegionLayout, DividesADesktopWindow) {
    const WindowRegions regions = LayoutRegions(MakeDesktopRequest());
    EXPECT_EQ(regions.header, (Rect{12, 38, 1014, 39}));
    EXPECT_EQ(regions.memoryStrip, (Rect{1034, 38, 234, 39}));
    EXPECT_EQ(regions.displays, (Rect{12, 84, 1256, 279}));
    EXPECT_EQ(regions.upperMenu, (Rect{12, 371, 1218, 47}));
    EXPECT_EQ(regions.lowerMenu, (Rect{12, 424, 1218, 65}));
    EXPECT_EQ(regions.page, (Rect{12, 497, 1256, 291}));
    EXPECT_EQ(regions.density, LayoutDensity::Normal);

    EXPECT_EQ(LayoutRegions({.area = {0, 0, 1920, 1080}}).header.height, 45);
}

TEST(RegionLayout, GivesUpWhatHasNoRoom) {
    RegionRequest request = MakeDesktopRequest();
    request.displayHeight = 40;
    EXPECT_FALSE(LayoutRegions(request).displaysEnabled);

    request.menuHeight = 60;  // too flat for two rows
    WindowRegions regions = LayoutRegions(request);
    EXPECT_EQ(regions.upperMenu.y, regions.lowerMenu.y);
    EXPECT_LT(regions.upperMenu.Right(), regions.lowerMenu.x);

    request.instanceCount = request.coreCount = 1;
    regions = LayoutRegions(request);
    EXPECT_EQ(regions.lowerMenu, regions.menu);

    request = MakeDesktopRequest();
    request.displayHeight = 560;
    regions = LayoutRegions(request);
    EXPECT_EQ(regions.density, LayoutDensity::NoPage);
    EXPECT_EQ(regions.upperMenu.Bottom(), request.area.Bottom());
    EXPECT_TRUE(regions.lowerMenu.IsEmpty() && regions.menuGrip.IsEmpty());
    EXPECT_FALSE(regions.displayGrip.IsEmpty()) << "the way back";

    request.locked = true;
    regions = LayoutRegions(request);
    EXPECT_GT(regions.page.height, regions.displays.height);
    EXPECT_TRUE(regions.memoryStrip.IsEmpty() && regions.menu.IsEmpty());
}

TEST(RegionLayout, UprightWindowsGetACompactHeader) {
    EXPECT_EQ(ChooseCompactHeader({600, 1000}, false), (CompactHeader{true, true}));
    EXPECT_EQ(ChooseCompactHeader({700, 1000}, false), (CompactHeader{true, false}));
    EXPECT_EQ(ChooseCompactHeader({700, 1000}, true), (CompactHeader{true, true}));
    EXPECT_EQ(ChooseCompactHeader({760, 1000}, false), (CompactHeader{false, true}));
    EXPECT_EQ(ChooseCompactHeader({600, 700}, false), CompactHeader{});
}

TEST(HeaderLayout, NothingOverlapsOrLeavesTheHeaderAtAnyWidth) {
    for (const bool twoRows : {false, true}) {
        for (int width = 160; width < 2000; width += 37) {
            const HeaderRequest request = {.header = {10, 30, width, 39},
                                           .secondRow = {10, 75, twoRows ? width + 200 : 0, 39},
                                           .gap = 6,
                                           .compact = {.twoRows = twoRows},
                                           .statusLogo = true,
                                           .help = true,
                                           .productWidth = width % 2 * 156,
                                           .selectorCount = 7};
            const HeaderPlaces places = LayoutHeader(request);
            std::vector<Rect> all = places.selectors;
            all.insert(all.end(), {places.statusLogo, places.product, places.menu, places.help});
            std::erase_if(all, [](const Rect& rect) { return rect.IsEmpty(); });
            for (size_t i = 0; i < all.size(); ++i) {
                EXPECT_TRUE(request.header.Contains(all[i]) || request.secondRow.Contains(all[i])) << width;
                for (size_t k = 0; k < i; ++k) EXPECT_TRUE(all[i].Intersection(all[k]).IsEmpty()) << width;
            }
        }
    }
    EXPECT_EQ(LayoutHeader({.header = {12, 38, 1014, 39}, .gap = 8, .help = true, .selectorCount = 7}).selectors.size(),
              5U);
}

TEST(HeaderLayout, BatteryPictures) {
    EXPECT_EQ(ChooseBatteryPicture(100, true, 0), 8);
    EXPECT_EQ(ChooseBatteryPicture(89, false, 0), 3);
    EXPECT_EQ(ChooseBatteryPicture(10, true, 600), 5);
    EXPECT_EQ(ChooseBatteryPicture(10, false, 100), 1);
    EXPECT_EQ(ChooseBatteryPicture(10, false, 600), 0);
}

}  // namespace
}  // namespace nfgui
