#include <gmock/gmock.h>

#include "nfcommonlib/idle/system/MemoryModuleMgr.h"
#include "platform/files/File.h"
#include "platform/text/ErrorNumbers.h"

namespace {

std::string ReadLibrary(const std::string& name) {
    return platform::ReadWholeFile(CARRIED_FOLDER "libcarried_" + name + ".so").value_or("");
}

std::vector<uint8_t> Pack(const std::string& image) {
    ZlibUtility packer;
    EXPECT_TRUE(packer.Compress(image.data(), static_cast<int>(image.size())));
    return {packer.GetOutput(), packer.GetOutput() + packer.GetOutputLength()};
}

int Call(const CMmLoader& loader, const char* name) {
    int (*function)() = nullptr;
    return loader.GetProc(function, name) ? function() : -1;
}

TEST(MemoryModule, IsSharedByItsNameAndFoundByItsAddOns) {
    const auto counter = Pack(ReadLibrary("counter")), addOnImage = Pack(ReadLibrary("add_on"));
    CMmLoader first, second, addOn;
    EXPECT_EQ(Call(first, "Count"), -1);
    EXPECT_FALSE(addOn.Load("add-on", addOnImage));
    EXPECT_EQ(platform::LastError(), platform::kErrorModuleNotFound);
    ASSERT_TRUE(first.Load("Counter", counter) && second.Load("COUNTER", Pack("not looked at")));
    EXPECT_EQ(Call(first, "count"), 1);
    first.Unload();
    EXPECT_EQ(Call(second, "Count"), 2);
    second.Unload();

    ASSERT_TRUE(first.Load("Counter", counter) && addOn.Load("add-on", {}));
    EXPECT_EQ(Call(addOn, "Count"), -1) << "an import is no export";
    first.Unload();
    EXPECT_EQ(Call(addOn, "CountTwice"), 2);
    ASSERT_TRUE(second.Load("Another", counter));
    EXPECT_EQ(Call(second, "Count"), 1) << "it is not the one that the add-on still holds";

    const auto load = reinterpret_cast<decltype(&RedirLoadLibrary)>(RedirGetProcAddress(nullptr, "loadlibrarya"));
    void* const handle = load("ANOTHER");
    RedirFreeLibrary(handle);
    second.Unload();
    EXPECT_EQ(RedirGetModuleHandle("another"), handle);
    EXPECT_EQ(reinterpret_cast<int (*)()>(RedirGetProcAddress(handle, "Count"))(), 2);
    EXPECT_NE(RedirGetProcAddress(load("libm.so.6"), "cos"), nullptr);
}

TEST(MemoryModule, RefusesWhatIsNoWholeLibrary) {
    const std::string image = ReadLibrary("counter");
    const std::pair<std::string, int> cases[] = {
        {image.substr(0, 63), 13}, {image.substr(0, 2000), 13}, {"MZ" + image, 193}};
    for (const auto& [bytes, error] : cases) {
        EXPECT_FALSE(CMmLoader().Load("damaged", Pack(bytes)));
        EXPECT_EQ(platform::LastError(), error);
    }
    EXPECT_FALSE(CMmLoader().Load("damaged", std::vector<uint8_t>(image.begin(), image.end())));
}

}  // namespace
