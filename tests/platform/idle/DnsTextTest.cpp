#include <gtest/gtest.h>

#include "platform/idle/DnsText.h"

TEST(DnsText, ReadsEveryStringOfTheTextRecordsAndRefusesOneThatOverrunsItsRecord) {
    // clang-format off
    std::vector<uint8_t> answer = {
        0, 1, 0x81, 0x80, 0, 1, 0, 2, 0, 0, 0, 0,
        1, 'a', 0, 0, 16, 0, 1,                                     // the question
        0xC0, 12, 0, 5, 0, 1, 0, 0, 0, 9, 0, 3, 1, 'b', 0,          // an alias
        0xC0, 12, 0, 16, 0, 1, 0, 0, 0, 9, 0, 5, 2, 'h', 'i', 1, '!'};
    // clang-format on
    std::vector<std::string> strings;
    EXPECT_EQ(platform::ReadDnsTextAnswer(answer, strings), platform::kDnsOk);
    EXPECT_EQ(strings, (std::vector<std::string>{"hi", "!"}));
    answer[answer.size() - 2] = 2;
    EXPECT_EQ(platform::ReadDnsTextAnswer(answer, strings), platform::kDnsBadAnswer);
}
