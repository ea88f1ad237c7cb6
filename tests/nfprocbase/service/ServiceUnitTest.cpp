#include <gtest/gtest.h>

#include "nfprocbase/service/ServiceMgr.h"
#include "nfprocbase/service/ServiceUnit.h"
#include "platform/files/File.h"

namespace {

// The package brings the same unit that "Corvex -i" writes.
TEST(ServiceUnit, PackageAndProgramAgree) {
    EXPECT_EQ(platform::ReadWholeFile(CORVEX_UNIT_FILE),
              MakeServiceUnit({"Corvex", "Corvex Service", ""}, "/usr/lib/corvex/Corvex"));
}

}  // namespace
