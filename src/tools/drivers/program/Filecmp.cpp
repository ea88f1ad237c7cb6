// Filecmp FIRST SECOND tells an installer by its exit code whether a file must be replaced.

#include <algorithm>
#include <array>
#include <vector>

#include "drivers/DriverTools.h"
#include "platform/files/File.h"
#include "platform/text/Console.h"

namespace {

enum ExitCode { kIdentical = 0, kDifferent = 1, kError = 2, kUsage = 10 };
constexpr size_t kBlockBytes = 0x40000;

int Say(ExitCode code, const std::string& text) {
    platform::WriteStandardOutput(text + "\n");
    return code;
}

int Compare(platform::CFile& first, platform::CFile& second) {
    if (first.GetSize() != second.GetSize()) return Say(kDifferent, "Files are different sizes");
    std::vector<uint8_t> firstBlock(kBlockBytes), secondBlock(kBlockBytes);
    for (;;) {
        const int64_t count = first.Read(firstBlock);
        if (count < 0 || second.Read(secondBlock) != count) return Say(kError, "Error reading");
        if (count == 0) return Say(kIdentical, "Files are identical!");
        if (!std::equal(firstBlock.begin(), firstBlock.begin() + count, secondBlock.begin())) {
            return Say(kDifferent, "Files are different");
        }
    }
}

}  // namespace

int main(int count, char** arguments) {
    if (count != 3) return Say(kUsage, "Specify two files to compare. Returns 0 if identical, 1 if not, 2 if error.");
    std::array<platform::CFile, 2> files;
    for (size_t i = 0; i < files.size(); ++i) {
        // For writing too: a file that could not be replaced is an error.
        const std::string path = drivers::TextOf(arguments[1 + i]);
        if (!platform::FileExists(path) || !files[i].Open(path, platform::CFile::Mode::ReadWrite)) {
            return Say(kError, "Couldn't open " + path);
        }
    }
    return Compare(files[0], files[1]);
}
