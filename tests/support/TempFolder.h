#pragma once

#include <algorithm>
#include <string>

#include <gtest/gtest.h>

#include "platform/files/File.h"
#include "platform/system/Process.h"

// A folder of its own for each test, which is also the home folder meanwhile.
class CTempFolderTest : public testing::Test {
protected:
    CTempFolderTest() {
        const auto* test = testing::UnitTest::GetInstance()->current_test_info();
        std::string name = test->name();
        std::ranges::replace(name, '/', '-');  // in the names of tests with parameters
        folder_ = platform::TempFolder() + "/corvex-" + name + "-" + std::to_string(platform::CurrentProcessId());
        EXPECT_TRUE(platform::MakeFolders(folder_));
        platform::SetHomeFolder(folder_);
    }
    ~CTempFolderTest() override {
        platform::SetHomeFolder("");
        EXPECT_TRUE(platform::RemoveFolderTree(folder_));
    }

    std::string folder_;
};
