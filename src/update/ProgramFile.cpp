#include "update/ProgramFile.h"

#include <array>
#include <cstdlib>
#include <vector>

#include "nfcommonlib/system/files/FileVersion.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"

namespace update {
namespace {

constexpr int kCopies = 10;
const std::vector<long> kOldestVersion = {3, 19, 31};  // the first that can tell its identity

// Part by part: 3.100.1 is later than 3.19.31.
std::vector<long> ParseVersion(const std::string& text) {
    std::vector<long> numbers;
    for (const std::string& piece : SplitString(text, '.', {.keepEmpty = true})) {
        numbers.push_back(std::strtol(piece.c_str(), nullptr, 10));
    }
    return numbers;
}

// Of an ELF file: its mark, word size, byte order and processor.
std::array<uint8_t, 8> ReadMachineKind(const std::string& path) {
    std::array<uint8_t, 20> header{};
    if (platform::CFile file; file.Open(path, platform::CFile::Mode::Read)) file.Read(header);
    return {header[0], header[1], header[2], header[3], header[4], header[5], header[18], header[19]};
}

}  // namespace

std::optional<Refusal> CompareProgramFiles(const std::string& newPath, const std::string& presentPath) {
    CGetFileVersion offered, present;
    if (!offered.Load(newPath)) return Refusal{"Wrong File (Code 1)"};
    if (offered.GetString("FileVersion").empty()) return Refusal{"Wrong File (Code 2)"};
    if (offered.GetString("ProductVersion").empty()) return Refusal{"Wrong File (Code 3)"};
    const std::string description = offered.GetString("FileDescription");
    if (description.empty()) return Refusal{"Wrong File (Code 5)"};
    if (!present.Load(presentPath)) return Refusal{"Server Error (Code 6)"};
    if (present.GetString("FileDescription").empty()) return Refusal{"Server Error (Code 7)"};
    if (present.GetString("FileDescription") != description) return Refusal{"Wrong File (Code 8)"};
    if (ReadMachineKind(newPath) != ReadMachineKind(presentPath) ||
        ParseVersion(offered.GetString("ProductVersion")) < kOldestVersion) {
        return Refusal{"Wrong File (Code 9)", 409};
    }
    return std::nullopt;
}

bool ReplaceProgramFile(const std::string& path, std::string_view content) {
    const auto copyPath = [&path](int number) { return FormatString("%s.%03i", path.c_str(), number); };
    for (int number = kCopies - 1; number > 0; --number) {
        (void)platform::RenameFile(copyPath(number), copyPath(number + 1), true);  // there may be none yet
    }
    return platform::CopyFile(path, copyPath(1)) && platform::WriteWholeFile(path, content);
}

}  // namespace update
