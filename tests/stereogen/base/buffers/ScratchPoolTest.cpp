#include <string>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "stereogen/base/StGenAssert.h"
#include "stereogen/base/buffers/ScratchPool.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

std::vector<std::string> FailedChecks() {
    std::vector<std::string> texts;
    StGenTakeFailedAsserts([&](const std::string& line) { texts.push_back(line); });
    return texts;
}

std::string Failed(const char* text) {
    return std::string("Quillon Tessaline: ASSERT failed: ") + text;
}

class ScratchPoolTest : public testing::Test {
protected:
    ScratchPoolTest() { FailedChecks(); }

    ScratchPool pool_;
};

}  // namespace

TEST_F(ScratchPoolTest, LendsTheLatestReturnedBufferFirst) {
    std::vector<float*> buffers;
    for (int i = 0; i < ScratchPool::max_ss; ++i) buffers.push_back(pool_.claim_ss("test"));
    for (int i = 1; i < ScratchPool::max_ss; ++i) ASSERT_EQ(buffers[i], buffers[i - 1] + ScratchPool::kBufferFloats);
    EXPECT_EQ(pool_.claim_ss("one too many"), nullptr);
    EXPECT_THAT(FailedChecks(), ElementsAre(Failed("claim_ss: result != NULL")));

    pool_.release_ss(buffers[3]);
    pool_.release_ss(buffers[7]);
    EXPECT_EQ(pool_.claim_ss("test"), buffers[7]);
    EXPECT_EQ(pool_.claim_ss("test"), buffers[3]);

    pool_.release_all();
    EXPECT_EQ(pool_.claim_ss("test"), buffers[0]);
    EXPECT_THAT(FailedChecks(), IsEmpty());
}

TEST_F(ScratchPoolTest, NeverLendsABufferTwice) {
    float* const first = pool_.claim_ss("test");
    pool_.release_ss(first);
    float* const area = pool_.claimbigf("test", 0, 6);  // takes the returned buffer, too
    ASSERT_EQ(area, first);
    EXPECT_EQ(pool_.claim_ss("test"), area + 6 * ScratchPool::kBufferFloats);

    EXPECT_EQ(pool_.claimbigf("test", 5, 2), nullptr);
    EXPECT_THAT(FailedChecks(), ElementsAre(Failed("claimbigf: in use!") + " (2 times)"));
    EXPECT_EQ(pool_.claimbigf("test", 20, 6), nullptr);
    EXPECT_THAT(FailedChecks(), ElementsAre(Failed("claimbigf: hard claiming out of pool size.")));
}

TEST_F(ScratchPoolTest, ReportsMisuseAndStaysWhole) {
    float* const buffer = pool_.claim_ss("test");
    pool_.release_ss(buffer + 1);
    EXPECT_THAT(FailedChecks(), ElementsAre(Failed("release_ss: index >= 0 && ss[index] == s")));
    pool_.release_ss(buffer);
    pool_.release_ss(buffer);
    EXPECT_THAT(FailedChecks(), ElementsAre(Failed("release_ss: ss_inuse[index]")));

    float* const area = pool_.claimbigf("test", 12, 6);
    area[6 * ScratchPool::kBufferFloats - 1] = 0;  // behind its end
    pool_.releasebigf("test", 12, 6);
    EXPECT_THAT(FailedChecks(), ElementsAre(Failed("releasebigf: Data corrupted (0x4321)")));
    EXPECT_NE(pool_.claimbigf("test", 12, 6), nullptr);
}
