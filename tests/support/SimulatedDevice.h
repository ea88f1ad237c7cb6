#pragma once

#include <sstream>
#include <string>
#include <vector>

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/system/Process.h"
#include "support/WaitUntil.h"

// A simulator of devtools/appliance, whose port appears as this file.
class CSimulatedDevice {
public:
    CSimulatedDevice(const char* script, const std::string& port, const std::vector<std::string>& options = {})
        : port_(port) {
        const std::string orders = port + ".orders";
        EXPECT_EQ(mkfifo(orders.c_str(), 0600), 0);
        orders_ = open(orders.c_str(), O_RDWR | O_CLOEXEC);
        std::vector<std::string> arguments{"/bin/sh", "-c", R"(exec python3 -B "$@" < "$0")", orders, script, port};
        arguments.insert(arguments.end(), options.begin(), options.end());
        EXPECT_TRUE(process_.Start({.arguments = arguments, .captureOutput = true}));
        EXPECT_TRUE(AwaitLine("ready")) << output_;
        unlink(orders.c_str());
    }
    ~CSimulatedDevice() {
        process_.Terminate(false);
        process_.Wait();
        close(orders_);
        EXPECT_EQ(output_.find("PROTOCOL"), std::string::npos) << output_;
    }

    const std::string& GetPort() const { return port_; }
    void Order(const std::string& order) { EXPECT_GT(write(orders_, (order + "\n").c_str(), order.size() + 1), 0); }

    // What the device has reported since Forget, as far as it begins so.
    std::vector<std::string> GetLines(const std::string& beginning) {
        for (std::string more; process_.ReadOutput(more, 0) && !more.empty(); more.clear()) output_ += more;
        std::vector<std::string> lines;
        std::istringstream text(output_.substr(known_));
        for (std::string line; std::getline(text, line) && !text.eof();) {
            if (line.starts_with(beginning)) lines.push_back(line.substr(0, line.find_last_not_of(' ') + 1));
        }
        return lines;
    }
    bool AwaitLine(const std::string& beginning, size_t count = 1) {
        return WaitUntil([&] { return GetLines(beginning).size() >= count; }, 60000);
    }
    void Forget() {
        GetLines("");
        known_ = output_.rfind('\n') + 1;
    }

private:
    const std::string port_;
    platform::CProcess process_;
    int orders_ = -1;
    std::string output_;
    size_t known_ = 0;
};
