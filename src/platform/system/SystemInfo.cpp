#include "platform/system/SystemInfo.h"

#include <algorithm>
#include <string_view>

#include <sys/utsname.h>

#include "platform/files/File.h"
#include "platform/text/TextCodec.h"

namespace platform {
namespace {

// What follows the start of a line in one of the system's small text files.
std::string FindLine(const std::string& file, const std::string& start) {
    const std::string text = '\n' + ReadWholeFile(file).value_or("");
    const size_t at = text.find('\n' + start);
    if (at == text.npos) return "";
    const size_t from = at + 1 + start.size();
    return text.substr(from, text.find('\n', from) - from);
}

std::string Unquoted(std::string text) {
    std::erase(text, '"');
    return text;
}

uint64_t MemoryBytes(const std::string& name) {
    return std::strtoull(FindLine("/proc/meminfo", name + ":").c_str(), nullptr, 10) * 1024;
}

}  // namespace

SystemVersion ReadSystemVersion() {
    utsname kernel = {};
    uname(&kernel);
    const std::string release = kernel.release;
    return {TextFromUtf8(Unquoted(FindLine("/etc/os-release", "PRETTY_NAME="))),
            release.substr(0, release.find_first_not_of("0123456789."))};
}

std::string ReadProcessorName() {
    return TextFromUtf8(FindLine("/proc/cpuinfo", "model name\t: "));
}

MemoryInfo ReadMemoryInfo() {
    return {MemoryBytes("MemTotal"), MemoryBytes("MemAvailable")};
}

WriteFilterState ReadWriteFilterState() {
    // Merely installed it protects nothing, which is no state of maintenance.
    const std::string setting = Unquoted(FindLine("/etc/overlayroot.conf", "overlayroot="));
    if (setting.empty() || setting == "disabled") return WriteFilterState::Absent;
    const bool isRootProtected = !FindLine("/proc/mounts", "overlayroot / ").empty();
    return isRootProtected ? WriteFilterState::Enabled : WriteFilterState::Disabled;
}

}  // namespace platform
