#include <array>

#include <gtest/gtest.h>

#include "nfcommonlib/system/settings/RegistryHandler.h"
#include "support/TempFolder.h"

namespace {

class RegistryHandler : public CTempFolderTest {
protected:
    RegistryHandler() { platform::SetRegistryFolders(folder_ + "/lasting", folder_ + "/volatile"); }
    ~RegistryHandler() override { platform::SetRegistryFolders("", ""); }
};

constexpr auto kUser = platform::RegistryRoot::CurrentUser;

}  // namespace

TEST_F(RegistryHandler, TypedValues) {
    CRegistryHandler key;
    EXPECT_FALSE(key.WriteDword("a", 1));
    ASSERT_TRUE(key.OpenKey(nullptr, "SOFTWARE\\ZiVudidu"));
    EXPECT_TRUE(key.WriteDwordIfChanged("RunCount", -2));
    EXPECT_FALSE(key.WriteDwordIfChanged("RunCount", -2));
    EXPECT_EQ(key.ReadDword("runcount", 5), -2);
    EXPECT_TRUE(key.WriteStringIfChanged("text", std::string(300, 'x')));
    EXPECT_FALSE(key.WriteStringIfChanged("text", std::string(300, 'x')));
    EXPECT_EQ(key.ReadDword("text", 5), 5);

    std::string text;
    EXPECT_TRUE(key.ReadString("text", text));
    EXPECT_EQ(text, std::string(300, 'x'));
    EXPECT_FALSE(key.ReadString("RunCount", text));

    const std::array<uint8_t, 3> data = {1, 0, 255};
    std::array<uint8_t, 4> read = {};
    EXPECT_TRUE(key.WriteBinary("data", data.data(), data.size()));
    EXPECT_EQ(key.GetBinarySize("data"), 3u);
    EXPECT_FALSE(key.ReadBinary("data", read.data(), read.size()));
    size_t size = 0;
    EXPECT_TRUE(key.ReadBinary("data", read.data(), read.size(), &size));
    EXPECT_EQ(read, (std::array<uint8_t, 4>{1, 0, 255, 0}));
    EXPECT_FALSE(key.ReadBinary("data", read.data(), 2, &size));

    ASSERT_TRUE(
        platform::WriteRegistryValue({kUser, "SOFTWARE\\ZiVudidu"}, "list", std::vector<std::string>{"a", "b"}));
    std::vector<std::string> list = {"old"};
    EXPECT_TRUE(key.ReadMultiString("list", list));
    EXPECT_EQ(list, (std::vector<std::string>{"old", "a", "b"}));

    int32_t number = 9;
    EXPECT_TRUE(CRegistryHandler::ReadDwordAt(kUser, "software\\zivudidu", "RunCount", number));
    EXPECT_EQ(number, -2);
    EXPECT_FALSE(CRegistryHandler::ReadDwordAt(kUser, "SOFTWARE\\None", "RunCount", number));
    EXPECT_EQ(number, -2);
    EXPECT_FALSE(platform::RegistryKeyExists({kUser, "SOFTWARE\\None"}));

    key.SetAccessRights(kRegistryReadAccess);
    EXPECT_FALSE(key.WriteDword("RunCount", 1));
}

TEST_F(RegistryHandler, RunningCopiesHaveKeysOfTheirOwn) {
    CRegistryHandler parent, first, second, third;
    ASSERT_TRUE(parent.OpenKey(nullptr, "SOFTWARE"));
    ASSERT_TRUE(first.OpenUniqueKey(&parent, "Farview"));
    ASSERT_TRUE(second.OpenUniqueKey(&parent, "Farview"));
    EXPECT_EQ(second.GetSubKeyName(), "Farview (2)");
    EXPECT_TRUE(second.WriteDword("x", 2));
    EXPECT_EQ(first.ReadDword("x", 0), 0);
    first.Close();
    ASSERT_TRUE(third.OpenUniqueKey(&parent, "Farview"));
    EXPECT_EQ(third.GetSubKeyName(), "Farview");
    EXPECT_FALSE(first.OpenKey(&first, "below"));  // without an open parent
}
