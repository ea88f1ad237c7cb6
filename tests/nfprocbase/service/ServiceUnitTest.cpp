#include <gmock/gmock.h>

#include "nfprocbase/service/ServiceMgr.h"
#include "nfprocbase/service/ServiceUnit.h"

namespace {

using testing::HasSubstr;

TEST(ServiceUnit, NamesAnyProgramPath) {
    const std::string unit = MakeServiceUnit({"Corvex", "Corvex Service", ""}, R"(/opt/100% "FM"/Corvex)");
    EXPECT_THAT(unit, HasSubstr("\n"
                                R"(ExecStart="/opt/100%% \"FM\"/Corvex" servicerun)"
                                "\n"));
    EXPECT_THAT(unit, HasSubstr("\nUser=corvex\n"));
    EXPECT_THAT(unit, testing::Not(HasSubstr("@UNIT")));
}

}  // namespace
