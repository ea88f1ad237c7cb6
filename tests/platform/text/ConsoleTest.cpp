#include <array>
#include <string>

#include <fcntl.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <pty.h>
#include <unistd.h>

#include "platform/text/Console.h"
#include "platform/threads/Clock.h"

namespace platform {
namespace {

// The standard error output leads to a terminal that nobody reads.
class Console : public testing::Test {
protected:
    void SetUp() override {
        if (openpty(&reader_, &terminal_, nullptr, nullptr, nullptr) != 0) GTEST_SKIP() << "No terminals here";
        before_ = dup(STDERR_FILENO);
        dup2(terminal_, STDERR_FILENO);
    }
    void TearDown() override {
        if (before_ >= 0) dup2(before_, STDERR_FILENO);
        for (const int fd : {reader_, terminal_, before_}) {
            if (fd >= 0) close(fd);
        }
    }
    std::string ReadAll() {
        std::string text;
        std::array<char, 4096> piece;
        for (pollfd request = {reader_, POLLIN, 0}; poll(&request, 1, 50) > 0;) {
            const ssize_t count = read(reader_, piece.data(), piece.size());
            if (count <= 0) break;
            text.append(piece.data(), static_cast<size_t>(count));
        }
        return text;
    }

    int reader_ = -1, terminal_ = -1, before_ = -1;
};

// A terminal takes some of a text and then holds up whoever brings the rest, so it must be full here.
TEST_F(Console, AReaderWhoHangsHoldsUpNobodyAndLearnsWhatHeMissed) {
    const int64_t startUs = MonotonicUs();
    for (int i = 0; i < 300; ++i) WriteConsole(std::string(299, 'x') + "\n");
    EXPECT_LT(MonotonicUs() - startUs, 10'000'000);  // 30 s when each text waited
    EXPECT_EQ(ReadAll().find("lost"), std::string::npos);
    WriteConsole("again\n");
    const std::string text = ReadAll();
    EXPECT_NE(text.find("texts lost\r\nagain\r\n"), std::string::npos) << text;
}

}  // namespace
}  // namespace platform
