#pragma once

#include <algorithm>
#include <functional>
#include <list>
#include <string>
#include <string_view>
#include <vector>

#include <gtest/gtest.h>

#include "platform/files/File.h"
#include "platform/system/CpuTimes.h"
#include "platform/system/Process.h"
#include "platform/threads/Clock.h"
#include "support/TempFolder.h"

// A program on the process host, started in a folder and under a name of its own.
class CRunningHostTest : public CTempFolderTest {
protected:
    static constexpr uint32_t kPatienceMs = 300000;

    CRunningHostTest() : name_("unit-" + std::to_string(platform::CurrentProcessId())) {}
    ~CRunningHostTest() override {
        for (platform::CProcess& process : started_) {
            if (process.IsRunning()) process.Terminate(true);  // a test has failed
        }
    }

    platform::CProcess& Start(const std::string& program, std::vector<std::string> options) {
        options.insert(options.begin(), program);
        options.push_back("ini_base=" + folder_ + "/" + name_);
        const auto limitsStop = [](const std::string& option) { return option.starts_with("stop_limit="); };
        if (std::ranges::none_of(options, limitsStop)) options.push_back("stop_limit=120000");  // for a busy machine
        platform::CProcess& process = started_.emplace_back();
        EXPECT_TRUE(
            process.Start({.arguments = options, .environment = {"XDG_DATA_HOME=" + folder_}, .captureOutput = true}));
        return process;
    }

    std::string ReadFile(const std::string& name) const {
        return platform::ReadWholeFile(folder_ + "/" + name).value_or("");
    }
    std::string GetLog(const std::string& name = "Startup") const {
        std::string text;
        const std::string folder = folder_ + "/log/" + name + " logs/";
        for (const platform::FileInfo& file : platform::ListFolder(folder)) {
            text += platform::ReadWholeFile(folder + file.name).value_or("");
        }
        return text;
    }

    // The limit counts the time that the processors had to spare. A busy machine needs longer than anybody would guess.
    static bool Await(const std::function<bool()>& condition) {
        constexpr double kSpareMs = 60000;
        const uint32_t start = platform::TickCount();
        const platform::CpuTimes before = platform::ReadCpuTimes().value_or(platform::CpuTimes());
        while (!condition()) {
            const uint32_t waitedMs = platform::TickCount() - start;
            const double load = platform::CpuLoadBetween(before, platform::ReadCpuTimes().value_or(before));
            if (waitedMs > kPatienceMs || waitedMs * (1 - load) > kSpareMs) return false;
            platform::SleepMs(10);
        }
        return true;
    }
    // The states that it has been in, a word each.
    std::string GetStates() const {
        constexpr std::string_view kMark = "State: ";
        const std::string log = GetLog();
        std::string states;
        for (size_t at = log.find(kMark); at != std::string::npos; at = log.find(kMark, at)) {
            at += kMark.size();
            states += log.substr(at, log.find_first_of("\r\n", at) - at) + " ";
        }
        return states;
    }
    // The step that a program writes when everything runs.
    bool AwaitStart(int starts = 1) const {
        return Await([&] { return Count(ReadFile(name_ + " - startup.log"), "PBI: done") == starts; });
    }

    static int Count(const std::string& text, const std::string& part) {
        int count = 0;
        for (size_t at = text.find(part); at != std::string::npos; at = text.find(part, at + 1)) ++count;
        return count;
    }

    const std::string name_;

private:
    std::list<platform::CProcess> started_;
};
