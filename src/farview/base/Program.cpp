#include "farview/base/Program.h"

#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace farview {

std::string Program::GetOwnFolder() const {
    std::string folder;
    SplitPath(fileBase, &folder, nullptr);
    return folder;
}

std::string Program::GetCrashReportBase() const {
    return GetOwnFolder() + "dump/" + GetFileNamePart(fileBase);
}

std::string Program::GetChosenSettingsFile() const {
    std::string path, folder, name;
    if (!GetOptionStringIfPresent(options, "ini_file", path)) return "";
    if (path.empty()) return fileBase + ".ini";
    SplitPath(BackslashesToSlashes(path), &folder, &name);
    return (folder.empty() || folder == "./" ? GetOwnFolder() : folder) + name;
}

float Program::GetWidthScale() const {
    constexpr float kDrawnAspect = 4.0f / 3;
    const int height = GetOptionInt(options, "AspectRatio_16by", 0);
    return height > 0 ? kDrawnAspect * static_cast<float>(height) / 16 : 1;
}

}  // namespace farview
