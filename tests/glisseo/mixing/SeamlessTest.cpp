#include <thread>

#include "glisseo/mixing/SeamlessMgr.h"
#include "glisseo/mixing/SeamlessMixer.h"
#include "platform/threads/Clock.h"
#include "support/AnyBlocks.h"

TEST(SeamlessMixer, FadesAnInputInAndOut) {
    CSeamlessMixer mixer;
    Rows output{std::vector<int32_t>(40000, -8000000)}, input{std::vector<int32_t>(40000, 8000000)};
    const auto process = [&] {
        output[0].assign(output[0].size(), -8000000);
        mixer.Process(Pointers(output).data(), Pointers(input).data(), 40000, 1);
    };
    process();
    EXPECT_EQ(output[0], std::vector<int32_t>(40000, -8000000));
    for (const int32_t target : {CSeamlessMixer::kUnity, 0}) {
        const int32_t aim = target ? 8000000 : -8000000;
        mixer.SetTarget(target);
        process();
        EXPECT_EQ(output[0][32767], aim);
        EXPECT_NE(output[0][32766], aim);
        EXPECT_EQ(output[0].back(), aim);
        for (size_t i = 1; i < output[0].size(); ++i)
            ASSERT_LE(std::abs(output[0][i] - output[0][i - 1]), 16000000 / 32768 + 1);
    }
    mixer.SetTarget(CSeamlessMixer::kUnity / 2);
    process();
    process();
    EXPECT_EQ(output[0][0], 0);
}

TEST(SeamlessMgr, GrantsOneSwitchAtATime) {
    platform::StopTicksForTest(true);
    CSeamlessClient a, b;
    EXPECT_TRUE(CSeamlessMgr::Grant(a));
    EXPECT_TRUE(CSeamlessMgr::Grant(a));
    EXPECT_FALSE(CSeamlessMgr::Grant(b));
    CSeamlessMgr::Release(b);
    CSeamlessMgr::Release(a);
    EXPECT_FALSE(CSeamlessMgr::Grant(b));
    CSeamlessMgr::Release(a);
    EXPECT_TRUE(CSeamlessMgr::Grant(b));

    platform::SetTickOffsetForTest(10500);
    EXPECT_TRUE(CSeamlessMgr::Grant(a));  // b had it for too long
    CSeamlessMgr::Release(b);
    EXPECT_FALSE(CSeamlessMgr::Grant(b));
    CSeamlessMgr::Release(a);
    EXPECT_TRUE(CSeamlessMgr::Grant(b));
    CSeamlessMgr::Release(b);
    platform::SetTickOffsetForTest(0);
    platform::StopTicksForTest(false);
}

TEST(SeamlessMgr, NeverGrantsTwoThreadsAtOnce) {
    int grants = 0;  // only the grant protects it
    const auto work = [&grants] {
        CSeamlessClient client;
        for (int done = 0; done < 20000;) {
            if (!CSeamlessMgr::Grant(client)) continue;
            ++grants;
            ++done;
            CSeamlessMgr::Release(client);
        }
    };
    { std::jthread first(work), second(work); }
    EXPECT_EQ(grants, 40000);
}
