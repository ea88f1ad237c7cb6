#include <gtest/gtest.h>

#include "corvex/CorvexPictures.h"
#include "newframeworklib/holdings/NfBitmap.h"
#include "newframeworklib/tree/base/NfHoldings.h"
#include "nfdraw/BitmapDC.h"
#include "nftcpweb/Favicon.h"

TEST(CorvexPictures, ReachTheTreeAndMakeAFavicon) {
    CNfModelHoldings tree;
    AddProductPictures(tree);
    for (const auto& [id, size] : {std::pair{kNfBitmapProductPicture, platform::Size{128, 128}},
                                   {kNfBitmapProductLogo, {384, 96}},
                                   {kNfBitmapDeviceIcon, {64, 64}}}) {
        ASSERT_NE(tree.FindObjectById(id), nullptr) << id;
        EXPECT_EQ(tree.FindObjectById(id)->GetBitmap().GetSize(), size);
    }

    CNfBitmap& mark = *tree.FindObjectById(kNfBitmapProductPicture);
    const auto alphaAt = [icon = BuildFavicon(&mark)](size_t x, size_t y) {
        return icon.at(62 + 4 * (16 * y + x) + 3);
    };
    EXPECT_EQ(alphaAt(0, 0), 0);
    EXPECT_EQ(alphaAt(8, 8), 255);

    mark.png.resize(100);
    EXPECT_EQ(BuildFavicon(&mark), std::vector<uint8_t>(1150));
}
