#include <gmock/gmock.h>

#include "ProgramBench.h"
#include "farview/install/FarviewInstall.h"
#include "platform/files/File.h"

namespace farview {
namespace {

using namespace nfgui;
using Next = CFarviewInstall::Next;
using testing::ElementsAre;
using testing::HasSubstr;

class Install : public CProgramBench {
protected:
    Install() { WriteProgram(setup, FARVIEW_VERSION); }

    // No more of a program file than its version note.
    static void WriteProgram(const std::string& path, const std::string& version) {
        const std::string text = "ProductVersion=" + version;
        std::string file(1024, '\0');
        const auto put = [&](size_t at, const std::string& bytes) { file.replace(at, bytes.size(), bytes); };
        const auto word = [&](size_t at, size_t value) { put(at, {char(value & 255), char(value >> 8)}); };
        put(0, "\177ELF");
        word(0x28, 64), word(0x3A, 64), word(0x3C, 2), word(0x3E, 1);  // two sections; the second has the names
        word(64 + 0x18, 512), word(64 + 0x20, 256), word(128 + 0x18, 256), word(128 + 0x20, 256);
        put(256, ".note.corvex.version");
        word(512 + 4, text.size() + 1);
        put(512 + 12, text);
        ASSERT_TRUE(platform::WriteWholeFile(path, file));
    }

    // Its questions are answered with the buttons of these captions, and noted.
    CFarviewInstall Make(const std::string& options, std::deque<std::string> answers = {}) {
        return {setup, options,
                [this, answers](CGlMessageBoxParams& box) mutable {
                    asked += box.text + "\n";
                    const std::string caption = answers.empty() ? "" : answers.front();
                    if (!answers.empty()) answers.pop_front();
                    const auto button = std::ranges::find(box.buttons, caption, &CGlMessageBoxParams::Button::caption);
                    return button != box.buttons.end() ? button->id : kResultClosed;
                },
                [this](const std::string&, const std::string& text) { asked += text; }};
    }
    static std::vector<std::string> NamesIn(const std::string& folder) {
        std::vector<std::string> names;
        for (const platform::FileInfo& file : platform::ListFolder(folder)) names.push_back(file.name);
        return names;
    }
    std::string Read(const std::string& path) const { return platform::ReadWholeFile(home + path).value_or(""); }

    const std::string setup = home + "Farview Setup (2).exe";
    const std::string installed = home + ".local/share/Farview/Farview";
    std::string asked;
};

TEST_F(Install, AsksAccordingToTheVersionThatIsThere) {
    EXPECT_EQ(Make("", {"Cmd Line Help", "Just Run"}).InstallIfNeeded(), Next::RunHere);
    EXPECT_THAT(asked, HasSubstr("host=xx"));
    EXPECT_FALSE(platform::FileExists(installed));
    EXPECT_EQ(Make("", {"Install"}).InstallIfNeeded(), Next::RunInstalled);
    EXPECT_TRUE(CFarviewInstall(installed, "", {}).IsRunningInstalled());
    EXPECT_THAT(Read(".local/share/Farview/Farview.txt"), HasSubstr("defaults to 7300"));

    const struct {
        const char *version, *options, *answer, *question;
        Next next;
        bool isReplaced;
    } cases[] = {
        {FARVIEW_VERSION ".0", "", "", "", Next::RunHere, false},
        {"3.4.0", "", "Upgrade", "Upgrade Installed Farview?\n\nExisting version: 3.4.0", Next::RunInstalled, true},
        {"3.4.0", "silent_unless_downgrade", "", "", Next::End, true},
        {"99.0", "silent_unless_downgrade", "Cancel", "Downgrade Installed", Next::End, false},
        {"99.0", "silent", "", "", Next::End, true},
    };
    for (const auto& each : cases) {
        WriteProgram(installed, each.version);
        asked.clear();
        EXPECT_EQ(Make(each.options, {each.answer}).InstallIfNeeded(), each.next) << each.options;
        EXPECT_TRUE(*each.question ? asked.starts_with(each.question) : asked.empty()) << asked;
        EXPECT_EQ(platform::ReadWholeFile(installed) == platform::ReadWholeFile(setup), each.isReplaced);
    }
    EXPECT_EQ(Make("silent install=\"" + setup + "/below a file\"").InstallIfNeeded(), Next::Failed);
}

TEST_F(Install, RemovesItsOwnFilesAndNoOthers) {
    const std::string folder = home + "My $files/", defaults = "[Default Applications]\ntext/plain=editor.desktop\n";
    ASSERT_TRUE(platform::MakeFolders(folder + "sub") && platform::MakeFolders(folder + "local_mic_presets") &&
                platform::MakeFolders(home + ".config") && platform::MakeFolders(home + "Desktop") &&
                platform::WriteWholeFile(home + ".config/mimeapps.list", defaults));
    for (const char* name : {"foreign.ini", "sub/other.ini", "MainWindow.ini", "Corvex - tx - Remote (2).ini"}) {
        ASSERT_TRUE(platform::WriteWholeFile(folder + name, "x"));
    }
    ASSERT_EQ(Make("silent install=\"" + folder + "\"").InstallIfNeeded(), Next::End);
    EXPECT_THAT(Read(".config/mimeapps.list"), HasSubstr("]\nx-scheme-handler/farview=Farview.desktop\ntext/plain"));
    EXPECT_THAT(Read("Desktop/Farview.desktop"), HasSubstr(R"(My \\$files/Farview" run %u)"));

    Make("", {"Remove Settings", "No"}).Uninstall();
    EXPECT_TRUE(platform::FileExists(folder + "Farview"));
    Make("silent").Uninstall();
    EXPECT_THAT(NamesIn(folder), ElementsAre("Corvex - tx - Remote (2).ini", "foreign.ini", "MainWindow.ini", "sub"));
    Make("", {"Remove Settings", "Yes"}).Uninstall();
    EXPECT_THAT(NamesIn(folder), ElementsAre("foreign.ini", "sub"));
    EXPECT_THAT(NamesIn(folder + "sub"), ElementsAre("other.ini"));
    EXPECT_EQ(Read(".config/mimeapps.list"), defaults);
    EXPECT_EQ(Read("Desktop/Farview.desktop") + Read(".local/share/applications/Farview.desktop"), "");
    EXPECT_FALSE(platform::RegistryKeyExists({.path = "SOFTWARE\\Farview"}));
}

}  // namespace
}  // namespace farview
