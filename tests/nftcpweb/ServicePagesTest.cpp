#include <filesystem>

#include <gmock/gmock.h>

#include "WebTools.h"
#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/audio/NfAudioSet.h"
#include "newframeworklib/params/NfRights.h"
#include "newframeworklib/presets/NfPresetFileManager.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nftcpweb/pages/DevTweak.h"
#include "platform/threads/Clock.h"
#include "support/TempFolder.h"

using testing::HasSubstr;
using testing::Not;

namespace {

constexpr char kNasty[] = "<x\"&'>";

// Every title is one that breaks a page which does not escape it.
class ServicePages : public CTempFolderTest {
protected:
    ServicePages() {
        const CStringAbbr title = MakeTitle(kNasty, "key");
        tree_.SetProductInfo({.productName = title});
        tree_.SetContext(
            {.instanceTitle = title, .coreTitle = title, .listTitle = title, .instance = 0, .core = 0, .audioList = 0});
        static constexpr NfChoiceRow kChoices[] = {{"A", 0}, {"B", 1}};
        constexpr NfRow kRows[] = {
            NfPresetName("First"),
            NfGroup("one", kNasty),
            {.key = "gain", .title = "Gain: %.0f", .value = 7},
            {.key = "pick", .title = "Pick", .control = nfmultistring, .choices = kChoices, .set = NfFlag::BreakBefore},
            NfGroup("two", "Access"),
            {.key = "security_password",
             .title = "PW",
             .control = nfedit,
             .type = nfstring,
             .text = "sesame",
             .editStyle = kNfEditPassword}};
        CNfTableDeclarer(tree_, nullptr).Declare(kRows);
        tree_.GetCurrentAudioList()->CreateAudioSet({.title = title});
        Write("presets/Works.amx", "[p]\npresetname=Works\nFactoryPreset=1\n");
        Write("presets/Secret.amx", "[p]\npresetname=Secret\nEncryptedSection=1\n");
        tree_.AddPresetManager(
            std::make_unique<CNfPresetFileManager>(title, "amx", "p", (folder_ + "/presets/").c_str()));
        tree_.usesVisualisation = false;
        tree_.Finalize();
        Write("log/Event logs/a 1.log.txt", "old");
        Write("log/Event logs/a 2&#.log.txt", "new");
        Write("dump/crash.txt", "crash");
        EXPECT_TRUE(http.Init({.port = 0,
                               .objectMgr = &tree_,
                               .logFolder = folder_ + "/log/",
                               .dumpFolder = folder_ + "/dump/",
                               .getAdminPassword = [] { return "abc"; }}));
    }

    static void Write(const std::string& name, const std::string& content) {
        ASSERT_TRUE(platform::MakeFolders(name.substr(0, name.rfind('/'))) && platform::WriteWholeFile(name, content));
    }
    WebAnswer Open(const std::string& address, const std::string& headers = "") {
        return Get(http.GetPort(), address, headers);
    }
    WebAnswer Upload(const std::string& fileName, const std::string& content, const std::string& headers = "") {
        const std::string body = "--b0\r\nContent-Disposition: form-data; name=\"uploaded_file\"; filename=\"" +
                                 fileName + "\"\r\n\r\n" + content + "\r\n--b0--\r\n";
        return Exchange(http.GetPort(),
                        "POST /preset_manager/key?simple_upload_preset HTTP/1.1\r\nHost: 127.0.0.1\r\n" + headers +
                            "Content-Type: multipart/form-data; boundary=b0\r\nContent-Length: " +
                            std::to_string(body.size()) + "\r\n\r\n" + body);
    }
    void DemandPassword() { NfDemandLogin(*tree_.FindParameterByName("security_password"), true); }
    // Where the last link with this text leads.
    std::string FindLink(const std::string& address, const std::string& text) {
        const std::string page = Open(address).body;
        const size_t end = page.rfind("\">" + text + "</a>"), start = page.rfind("127.0.0.1", end) + 9;
        return page.substr(start, end - start);
    }

private:
    CNfBuilder tree_;

protected:
    CNfHttp http;
};

TEST_F(ServicePages, AreSoundWhateverTheTitlesHold) {
    for (const char* const address :
         {"/preset_manager", "/preset_manager/KEY", "/preset_manager/key?simple_upload_form", "/threads", "/mutexes",
          "/consoles", "/utilitytimers", "/log", "/log/history/", "/log/history/Event%20logs", "/dump/", "/listvis",
          "/listaudiosets", "/menutree"}) {
        const WebAnswer answer = Open(address);
        EXPECT_EQ(answer.status, 200) << address;
        EXPECT_THAT(answer.body, Not(HasSubstr("<x"))) << address;
        EXPECT_EQ(FindPageErrors(answer.body), "") << address;
    }
    EXPECT_THAT(Open("/listaudiosets").body, HasSubstr("<td>48000</td>"));
    EXPECT_THAT(Open("/threads").body, HasSubstr("<b>CNfObjectServer::maintenancethread</b>"));
}

TEST_F(ServicePages, PresetGoesUpComesDownAndIsDeletedByItsOwnButton) {
    const std::string preset = "[p]\npresetname=Zoo & <Roll> 50% K\u00F6ln\ngain=9\n",
                      foreign = "Origin: http://elsewhere\r\n";
    const std::string refusals[][3] = {{"a.txt", preset, "Not .AMX extension"},
                                       {"a.amx", "[q]\na=1", "no p section"},
                                       {"a.amx", "[p]\ngain=1", "presetname missing"},
                                       {"a.amx", "[p]\npresetname=works", "overwrite factory preset"},
                                       {"a.amx", preset + std::string(131072, ';'), "Maximum size (128 KB) exceeded"}};
    for (const auto& [name, content, text] : refusals) {
        const WebAnswer answer = Upload(name, content);
        EXPECT_EQ(answer.status, 400);
        EXPECT_THAT(answer.body, HasSubstr(text));
    }
    EXPECT_EQ(Upload("a.amx", preset, foreign).status, 403);
    EXPECT_EQ(platform::ListFolder("presets").size(), 2U);

    EXPECT_THAT(Upload("a.AMX", preset).body, HasSubstr("successfully uploaded (new)"));
    EXPECT_THAT(Open(FindLink("/preset_manager/key", "Download")).body, HasSubstr("gain=9"));
    EXPECT_EQ(Open("/preset_manager/key/files/Secret.amx").status, 403);

    const std::string address = "/preset_manager/key", page = Open(address).body;
    const size_t start = page.find("?delete=");
    const std::string deletion = address + page.substr(start, page.find('"', start) - start);
    EXPECT_EQ(Open(deletion, foreign).status, 403);
    EXPECT_EQ(Open(deletion).status, 405) << "a link in a letter";
    EXPECT_THAT(Open(deletion, "Accept: text/html\r\n").body, HasSubstr("value=\"Delete\""));
    EXPECT_EQ(platform::ListFolder("presets").size(), 3U);
    EXPECT_THAT(Post(http.GetPort(), deletion).body, HasSubstr("\" deleted"));
    EXPECT_THAT(Post(http.GetPort(), "/preset_manager/key?delete=Works").body, HasSubstr("couldn't delete"));
    EXPECT_EQ(platform::ListFolder("presets").size(), 2U);
}

TEST_F(ServicePages, ServeLogsAndDumpsAndNothingBeside) {
    const int64_t now = platform::FileTimeNow(), day = 24 * 3600 * platform::kFileTimePerSecond;
    Write("log/Event logs/a 3.log.txt", "from a clock that was ahead");
    EXPECT_TRUE(platform::SetFileTimes("log/Event logs/a 3.log.txt", now + day) &&
                platform::SetFileTimes("log/Event logs/a 1.log.txt", now) &&  // one flush at midnight writes both
                platform::SetFileTimes("log/Event logs/a 2&#.log.txt", now));
    EXPECT_EQ(Open(FindLink("/log/", "a 2&amp;#.log.txt")).body, "new");
    EXPECT_EQ(Open("/dump/crash.txt").body, "crash");
    std::filesystem::create_directory_symlink("../presets", folder_ + "/dump/link");
    for (const char* const address :
         {"/dump/link/Works.amx", "/dump/link/", "/dump/../presets/Works.amx", "/dump/..%5Cpresets%5CWorks.amx",
          "/log/history/%2e%2e/presets/Works.amx", "/log/other", "/logfoo", "/dump/missing"}) {
        EXPECT_EQ(Open(address).status, 404) << address;
    }
}

TEST_F(ServicePages, MemoryDumpsAndLoginsAreForThoseWhoMaySetThePassword) {
    Write("dump/crash.dmp", "sesame");
    Upload("a.amx", "[p]\npresetname=Live\nurl=http://me:sesame@host/\n");
    const char* const files[] = {"/dump/crash.dmp", "/preset_manager/key/files/Live.amx"};
    for (const char* const file : files) EXPECT_THAT(Open(file).body, HasSubstr("sesame"));
    DemandPassword();
    for (const char* const file : files) {
        EXPECT_EQ(Open(file).status, 401);
        EXPECT_THAT(Open(file, "Authorization: Basic OmFiYw==\r\n").body, HasSubstr("sesame"));
    }
    EXPECT_EQ(Open("/dump/crash.txt").body, "crash");
    EXPECT_EQ(Open("/preset_manager/key/files/Works.amx").status, 200);
}

TEST_F(ServicePages, MenuTreeIsATableWithoutPasswords) {
    const std::string table = Open("/menutree.csv").body, field = ",\"<x\"\"&'>\"";
    EXPECT_THAT(table, HasSubstr("Home" + field + field + field + "\n,,,,\"Gain: 7\",\"Slider\"\n\n,,,,\"Pick"));
    EXPECT_THAT(table, HasSubstr("\"Drop down: A, B\"\n\nHome" + field + field + ",\"Access\"\n"));
    EXPECT_THAT(table, Not(HasSubstr("sesame")));
}

TEST_F(ServicePages, TweakedValueIsKeptAndSurvivesItsOwnLink) {
    CDevTweak tweak("tweak.ini");
    CNfHttpRegistration page;
    page.Enter(&http, tweak);
    int gain = tweak.GetInt("gain", 3);
    tweak.GetText("word", "a b&c");
    EXPECT_THAT(Open("/devtweak?unknown=1").body, HasSubstr("unknown NOT FOUND"));
    Open("/devtweak?gain=7");
    Open("/devtweak?gain=8", "Origin: http://elsewhere\r\n");
    Open(FindLink("/devtweak", "word: a b&amp;c"));
    EXPECT_TRUE(tweak.Update("gain", gain));
    EXPECT_EQ(gain, 7);
    EXPECT_EQ(CDevTweak("tweak.ini").GetText("word", ""), "a b&c");
}

}  // namespace
