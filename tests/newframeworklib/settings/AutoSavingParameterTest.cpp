#include <gtest/gtest.h>

#include "newframeworklib/settings/NfAutoSavingParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"

namespace {

TEST(AutoSavingParameter, TakesItsValueFromTheItemAndSavesEveryLaterChange) {
    CVirtualPreset_file file;
    CVirtualPreset_item* const item = file.FindOrAddItemWith("Lines", "03");
    CNfAutoSavingParameter lines(nullptr);
    lines.Finalize();
    lines.SetValue(nullptr, 9);
    lines.BindToItem(item);
    EXPECT_EQ(lines.GetValue(), 3);
    EXPECT_EQ(CVirtualPreset_item::GetValueText(item), "03");
    lines.SetValue(nullptr, 5, NF_CLIENT);
    EXPECT_EQ(CVirtualPreset_item::GetValueText(item), "5");
}

}  // namespace
