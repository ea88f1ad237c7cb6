#include <gmock/gmock.h>

#include "nfprocbase/idle/NfDevUtils.h"
#include "nftcpweb/WebTools.h"
#include "support/TempFolder.h"

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

using DevUtils = CTempFolderTest;

TEST_F(DevUtils, ListsEscapeTheirTextsAndShowNoPassword) {
    CWebTree tree;
    const CNfDevUtils utils(tree.builder);
    ASSERT_TRUE(utils.WriteParameterTable("table.html") && utils.WriteParameterTitles("titles.txt"));
    const std::string table = platform::ReadWholeFile("table.html").value();
    EXPECT_THAT(table, AllOf(HasSubstr("Radio &#60;b"), Not(HasSubstr("sesame7"))));
    EXPECT_EQ(table.find("Category: Levels"), table.rfind("Category: Levels"));
    EXPECT_THAT(platform::ReadWholeFile("titles.txt").value(),
                AllOf(HasSubstr("Parameter 1/10: Owner name \"gain\"\n Input gain"), Not(HasSubstr("sesame7"))));
}
