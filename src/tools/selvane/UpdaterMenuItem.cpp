#include "selvane/UpdaterMenuItem.h"

#include "nfcommonlib/system/settings/ProfileFile.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/text/Console.h"

namespace selvane {
namespace {

constexpr int kMostItems = 20;
constexpr size_t kMaxTextLength = 1023;
constexpr int kHighestExitCode = 255;

std::string SectionOf(int itemNumber) {
    return FormatString("Item%i", itemNumber);
}

void Warn(const std::string& text) {
    platform::WriteConsole(text + "\n");
}

CUpdaterMenuItem ReadItem(const std::string& menuPath, int itemNumber) {
    const std::string section = SectionOf(itemNumber);
    const auto text = [&](const char* key) {
        return WithLineBreaks(ReadProfileString(menuPath, section, key, "").substr(0, kMaxTextLength));
    };
    const auto number = [&](const char* key) { return ReadProfileInt(menuPath, section, key, 0); };
    const std::string verifyTitle = text("VerifyTitle");
    return {.text = text("Text"),
            .textEwf = text("TextEwf"),
            .verify = text("Verify"),
            .verifyTitle = verifyTitle.empty() ? "Please Confirm" : verifyTitle,
            .code = number("Code"),
            .saveState = number("SaveState") != 0,
            .noReturn = number("NoReturn") != 0,
            .itemNumber = itemNumber};
}

}  // namespace

void CUpdaterMenuItem::SaveAsDone(const std::string& statePath) const {
    if (!saveState || statePath.empty()) return;
    if (!WriteProfileString(statePath, SectionOf(itemNumber), "Done", "1")) Warn(statePath + " cannot be written");
}

std::vector<CUpdaterMenuItem> ReadMenuItems(const std::string& menuPath, const std::string& statePath) {
    std::vector<CUpdaterMenuItem> items;
    for (int number = 0; number < kMostItems; ++number) {
        CUpdaterMenuItem item = ReadItem(menuPath, number);
        if (item.text.empty()) continue;
        if (item.code < 0 || item.code > kHighestExitCode) {
            Warn(
                FormatString("Item%i: the code %i will arrive as %i", number, item.code, item.code & kHighestExitCode));
        }
        item.done =
            item.saveState && !statePath.empty() && ReadProfileInt(statePath, SectionOf(number), "Done", 0) != 0;
        items.push_back(item);
    }
    if (items.empty()) items.push_back({.text = "Exit"});
    return items;
}

std::string WithLineBreaks(std::string text) {
    SearchReplace(text, "\\n", "\n");
    return text;
}

}  // namespace selvane
