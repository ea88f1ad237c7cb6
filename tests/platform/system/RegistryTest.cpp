#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/system/Registry.h"
#include "platform/text/ErrorNumbers.h"
#include "support/TempFolder.h"

using namespace platform;
using testing::ElementsAre;

namespace {

class Registry : public CTempFolderTest {
protected:
    Registry() { SetRegistryFolders(folder_ + "/lasting", folder_ + "/volatile"); }
    ~Registry() override { SetRegistryFolders("", ""); }

    void Reboot() { ASSERT_TRUE(RemoveFolderTree("volatile")); }

    const RegistryKey lasting_{RegistryRoot::LocalMachine, "SOFTWARE\\ZiVudidu"};
    const RegistryKey volatile_{RegistryRoot::LocalMachine, "SOFTWARE\\NfVolatile"};
};

// Counts a value of its own up and proves after each step that it stands.
bool CountUp(const RegistryKey& key, const std::string& name, uint32_t count) {
    for (uint32_t i = 1; i <= count; ++i) {
        if (!WriteRegistryValue(key, name, i) || ReadRegistryValue(key, name) != RegistryValue(i)) return false;
    }
    return true;
}

}  // namespace

TEST_F(Registry, ValuesOfAllKindsComeBack) {
    ASSERT_TRUE(CreateRegistryKey(lasting_, false));
    const RegistryValue kValues[] = {uint32_t{0xFFFFFFFF},
                                     uint64_t{1} << 63,
                                     std::string("50% [a]=\r\n\xE9"),
                                     std::string(),
                                     std::vector<std::string>{"a|b", "", "c"},
                                     std::vector<std::string>{},
                                     std::vector<uint8_t>{0, 255, 10}};
    for (const RegistryValue& value : kValues) {
        ASSERT_TRUE(WriteRegistryValue(lasting_, "Odd [=] Name", value));
        EXPECT_EQ(ReadRegistryValue({RegistryRoot::LocalMachine, "software\\ZIVUDIDU"}, "odd [=] name"), value);
    }
    EXPECT_THAT(ListRegistryValues(lasting_), ElementsAre("Odd [=] Name"));
    EXPECT_FALSE(ReadRegistryValue({RegistryRoot::CurrentUser, lasting_.path}, "Odd [=] Name"));
    EXPECT_TRUE(DeleteRegistryValue(lasting_, "ODD [=] NAME"));
    EXPECT_FALSE(DeleteRegistryValue(lasting_, "ODD [=] NAME"));
}

TEST_F(Registry, VolatileKeysEndWithTheMachineOnly) {
    const RegistryKey below{RegistryRoot::LocalMachine, "SOFTWARE\\NfVolatile\\Sub"};
    EXPECT_FALSE(WriteRegistryValue(volatile_, "x", 1u));
    EXPECT_EQ(LastError(), kErrorFileNotFound);
    ASSERT_TRUE(CreateRegistryKey(volatile_, true) && CreateRegistryKey(below, false));
    ASSERT_TRUE(CreateRegistryKey(lasting_, false) && CreateRegistryKey(lasting_, true));
    for (const RegistryKey& key : {volatile_, below, lasting_}) EXPECT_TRUE(WriteRegistryValue(key, "x", 1u));
    EXPECT_THAT(ListRegistryKeys({RegistryRoot::LocalMachine, "software"}), ElementsAre("NfVolatile", "ZiVudidu"));

    Reboot();
    EXPECT_TRUE(ReadRegistryValue(lasting_, "x"));
    EXPECT_FALSE(RegistryKeyExists(volatile_));
    EXPECT_FALSE(RegistryKeyExists(below));
    EXPECT_TRUE(RegistryKeyExists({RegistryRoot::LocalMachine, "SOFTWARE"}));
    EXPECT_TRUE(DeleteRegistryKey({RegistryRoot::LocalMachine, "SOFTWARE"}));
    EXPECT_FALSE(RegistryKeyExists(lasting_));
}

// Set CORVEX_REGISTRY_WRITES for a longer run.
TEST_F(Registry, ProcessesLoseNoWrites) {
    const char* asked = std::getenv("CORVEX_REGISTRY_WRITES");
    const uint32_t count = asked ? static_cast<uint32_t>(std::atoi(asked)) : 40;
    ASSERT_TRUE(CreateRegistryKey(volatile_, true));
    const pid_t child = fork();
    if (child == 0) _exit(CountUp(volatile_, "child", count) ? 0 : 1);
    EXPECT_TRUE(CountUp(volatile_, "parent", count));
    int status = -1;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(ReadRegistryValue(volatile_, "child"), RegistryValue(count));
    EXPECT_EQ(ReadRegistryValue(volatile_, "parent"), RegistryValue(count));
}
