#include <gtest/gtest.h>

#include "newframeworklib/TestTools.h"
#include "newframeworklib/params/NfRights.h"
#include "newframeworklib/presets/NfPresetFileManager.h"
#include "newframeworklib/texts/TypedTexts.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nftcpweb/WebTools.h"
#include "platform/text/TextCodec.h"
#include "support/TempFolder.h"

namespace {

constexpr const char* kForeignSite = "Referer: http://evil.example/page\r\n";

class ParameterPages : public testing::Test {
protected:
    ParameterPages() {
        CNfHttpOptions options;
        options.port = 0;
        options.objectMgr = &tree_.builder;
        options.getAdminPassword = [] { return "abc"; };
        EXPECT_TRUE(http_.Init(options));
    }

    WebAnswer Ask(const std::string& address, const std::string& headers = "") {
        return Get(http_.GetPort(), address, headers);
    }

    CRecorder owner_;
    CWebTree tree_{&owner_};
    CNfHttp http_;
};

TEST_F(ParameterPages, SetAndReadAsTheAddressSays) {
    const struct {
        const char* address;
        int status;
        const char* answer;  // part of it
        const char* state;   // gain, mute, source, name
    } cases[] = {
        {"/parameter/CVX/io/gain%3f", 200, "9", "9 0 0 A"},
        {"/parameter/cvx/IO/gain?get", 200, "9", "9 0 0 A"},
        {"/parameter/CVX/io/gain%3finfo", 200, "p->GetData()=9\n", "9 0 0 A"},
        {"/parameter/CVX/io/gain=loud", 200, "<body>\n/CVX/io/gain==<b>\"9\"</b>", "9 0 0 A"},
        {"/parameter/CVX/io/gain%3e=", 200, "<body>\n/CVX/io/gain==<b>\"9\"</b>", "9 0 0 A"},
        {"/parameter/CVX/io/gain<=7", 200, "gain==<b>\"9\"</b>", "9 0 0 A"},
        {"/parameter/CVX/io/gain<=12", 200, "gain==<b>\"12\"</b>", "12 0 0 A"},
        {"/parameter/CVX/io/gain%3e=7", 200, "gain==<b>\"7\"</b>", "7 0 0 A"},
        {"/parameter/CVX/io/gain+=200", 200, "gain==<b>\"100\"</b>", "100 0 0 A"},
        {"/parameter/CVX/io/gain-=5", 200, "gain==<b>\"95\"</b>", "95 0 0 A"},
        {"/parameter/CVX/io/mute+=1", 200, "Success", "95 1 0 A"},
        {"/parameter/CVX/io/mute+=1", 200, "Success", "95 0 0 A"},
        {"/parameter/CVX/io/source+=1", 405, "Delta can only be used on", "95 0 0 A"},
        {"/parameter/CVX/io/source=1", 200, "Value 1 (Network)", "95 0 1 A"},
        {"/parameter/CVX/io/name?reset=1", 200, "name==<b>\"A\"</b>", "95 0 1 A"},
        {"/parameter/CVX/io/name?set=a+b%21", 200, "name==<b>\"a b!\"</b>", "95 0 1 a b!"},
        {"/parameter/CVX/io/name?set=a+\"b\"", 200, "Success", "95 0 1 a \"b\""},
        {"/parameter/CVX/io/name?set=\"\"a\"+b\"", 200, "Success", "95 0 1 \"a\" b"},
        {"/parameter/CVX/io/name=a=b%3f//..", 200, "Success", "95 0 1 a=b?//.."},
        {"/parameter/CVX/io/name?set=M%C3%BCnchen", 200, "Success", "95 0 1 M\xFCnchen"},
        {"/parameter/CVX/io/name?set=P%C5%99%C3%AD", 200, "name==<b>\"P&#345;\xED\"</b>",
         "95 0 1 P\x90"
         "0159\xED"},
        {"/parameter/CVX/io/name?get", 200, "P\u0159\u00ED",
         "95 0 1 P\x90"
         "0159\xED"},
        {"/parameter/CVX/io/name?set=M%FCnchen%3Cb%3E", 200, "M\xFCnchen&#60;b&#62;", "95 0 1 M\xFCnchen<b>"},
        {"/parameter/CVX/io/calibration%3f", 404, "Parameter \"/CVX/io/calibration\" Does Not Exist",
         "95 0 1 M\xFCnchen<b>"},
        {"/parameter/CVX/io/state=Off", 200, "state==<b>\"On\"</b>", "95 0 1 M\xFCnchen<b>"},
        {"/parameter/CVX/io/level%3e=3.5", 200, "level==<b>\"3.5\"</b>", "95 0 1 M\xFCnchen<b>"},
        {"/parameter/CVX/io/level+=1", 200, "level==<b>\"3.6\"</b>", "95 0 1 M\xFCnchen<b>"},
        {"/nothing", 404, "Unknown Resource (/nothing)", "95 0 1 M\xFCnchen<b>"},
    };
    tree_.name->SetValueText(nullptr, "A");
    for (const auto& c : cases) {
        const WebAnswer answer = Ask(c.address);
        EXPECT_EQ(answer.status, c.status) << c.address;
        EXPECT_NE(answer.body.find(c.answer), std::string::npos) << c.address << "\n" << answer.body;
        EXPECT_EQ(tree_.gain->GetValueText() + " " + tree_.mute->GetValueText() + " " + tree_.source->GetValueText() +
                      " " + tree_.name->GetValueText(),
                  c.state)
            << c.address;
    }
    Ask("/parameter/CVX/io/restart=");
    Ask("/parameter/CVX/io/restart=go");
    std::vector<std::string> commands = owner_.Take();
    std::erase_if(commands, [](const std::string& note) { return !note.starts_with("7:"); });
    EXPECT_EQ(commands, (std::vector<std::string>{"7:restart=", "7:restart=go"}));
}

TEST_F(ParameterPages, PagesOfOtherSitesChangeNothing) {
    const char* const foreign[] = {
        kForeignSite,
        "Origin: null\r\n",
        "Sec-Fetch-Site: cross-site\r\n",
        // Media players, for a playlist.
        "Range: bytes=0-\r\n",
        "Icy-MetaData: 1\r\n",
    };
    for (const char* const headers : foreign) {
        EXPECT_EQ(Ask("/parameter/CVX/io/gain=1", headers).status, 403) << headers;
        EXPECT_EQ(Ask("/parameter/CVX/io/gain%3f", headers).body, "9") << headers;
    }
    // Chromium asks while somebody types the beginning of an address that was typed before.
    EXPECT_EQ(Ask("/parameter/CVX/io/gain=1", "Sec-Purpose: prefetch;prerender\r\n").status, 403);
    EXPECT_EQ(tree_.gain->GetValue(), 9);
    const std::string own[] = {
        "Host: studio-1:7380\r\nReferer: http://studio-1:7380/listparams\r\nSec-Fetch-Site: same-origin\r\n",
        "Host: Studio-1.local.\r\n",
        "Host: " + platform::HostName() + "\r\n",  // renamed since the tree was told its name
        "Host: 192.168.1.5:7380\r\nOrigin: http://192.168.1.5:7380\r\n",
    };
    for (const std::string& headers : own) {
        tree_.gain->SetValue(nullptr, 9);
        EXPECT_EQ(Ask("/parameter/CVX/io/gain=1", headers).status, 200) << headers;
        EXPECT_EQ(tree_.gain->GetValue(), 1) << headers;
    }
}

TEST_F(ParameterPages, AskForThePasswordWhereOneIsDemanded) {
    NfDemandLogin(*tree_.password, true);
    const std::string change = "/parameter/CVX/io/security_password=new";
    const WebAnswer refusal = Ask(change);
    EXPECT_EQ(refusal.status, 401);
    EXPECT_NE(refusal.headers.find("WWW-Authenticate: Basic"), std::string::npos);
    EXPECT_EQ(Ask(change, "Authorization: Basic OmFiZA==\r\n").status, 401);
    EXPECT_EQ(tree_.password->GetValueText(), "sesame7");
    EXPECT_EQ(Ask("/parameter/CVX/io/gain=1").status, 200);
    EXPECT_EQ(Ask(change, "Authorization: Basic OmFiYw==\r\n").status, 200);
    EXPECT_EQ(tree_.password->GetValueText(), "new");
}

TEST_F(ParameterPages, LoginsInAddressesAreForThoseWhoGaveTheDemandedPassword) {
    const std::string url = "http://me:word9@host/live", password = "Authorization: Basic OmFiYw==\r\n";
    NfMarkSecret(*tree_.name, NfSecret::Login);
    tree_.name->SetQuiet(url);
    EXPECT_EQ(Ask("/parameter/CVX/io/name%3f").body, url);
    NfDemandLogin(*tree_.password, true);
    for (const char* const page : {"/listparams", "/url-list", "/listtitles", "/menutree.csv", "/parameter/CVX/io/name",
                                   "/parameter/CVX/io/name%3f", "/parameter/CVX/io/name%3finfo"}) {
        EXPECT_EQ(Ask(page).body.find("word9"), std::string::npos) << page;
    }
    EXPECT_EQ(Ask("/parameter/CVX/io/name%3f", password).body, url);

    const std::string masked = Ask("/parameter/CVX/io/name%3f").body;
    EXPECT_EQ(masked, "http://***@host/live");
    EXPECT_EQ(Ask("/parameter/CVX/io/name=" + masked).body.find("word9"), std::string::npos);
    EXPECT_EQ(tree_.name->GetValueText(), url) << "a masked address that comes back keeps its login";
    Ask("/parameter/CVX/io/name=" + masked, password);
    EXPECT_EQ(tree_.name->GetValueText(), url) << "also from somebody who may see it now";
    Ask("/parameter/CVX/io/name=http://***@elsewhere/live");
    EXPECT_EQ(tree_.name->GetValueText(), "http://***@elsewhere/live") << "and takes it nowhere else";
}

// Links, pictures and playlists hold addresses.
TEST_F(ParameterPages, WhatOpensTheMachineTakesMoreThanAnAddress) {
    tree_.name->userMask = 0;
    tree_.level->isValidText = IsPortText;
    const std::string host = "Host: studio-1:7380\r\n", browser = host + "Accept: text/html,*/*\r\n";
    constexpr const char* kKnowingBrowser =
        "User-Agent: Mozilla/5.0 (X11; Linux x86_64)\r\nAccept-Language: en\r\n"
        "Cookie: corvex_visitor=1\r\nAuthorization: Basic OmFiYw==\r\n";
    const auto stateWithout = [this] {
        tree_.name->SetQuiet(std::string("A"));
        tree_.level->SetQuiet(35);
        tree_.password->SetQuiet(std::string("sesame7"));
        return tree_.GetState();
    };
    for (const std::string address :
         {"/parameter/CVX/io/name=<b>", "/parameter/CVX/io/name?set=%3Cb%3E", "/direct_parameter/CVX/io/name=<b>",
          "/parameter/CVX/io/level=8", "/parameter/CVX/io/level+=45", "/parameter/CVX/io/security_password=new"}) {
        const std::string before = stateWithout();
        const WebAnswer refusal = Ask(address), page = Ask(address, browser);
        for (const WebAnswer& answer : {refusal, page}) {  // Java and lynx accept pages too
            EXPECT_EQ(answer.status, 405) << address;
            EXPECT_NE(answer.headers.find("Allow: POST\r\n"), std::string::npos) << answer.headers;
        }
        EXPECT_NE(refusal.body.find("\"wget --post-data=\" or \"curl -d ''\""), std::string::npos) << refusal.body;
        EXPECT_NE(page.body.find("<form method=\"post\">"), std::string::npos) << page.body;
        EXPECT_NE(page.headers.find("X-Frame-Options: SAMEORIGIN"), std::string::npos);
        EXPECT_EQ(FindPageErrors(page.body), "");
        EXPECT_EQ(Ask(address, browser + kForeignSite).status, 403) << "nobody else's page leads to the button";
        EXPECT_EQ(Ask(address, kKnowingBrowser).status, 405) << "a link in a letter";
        EXPECT_EQ(Post(http_.GetPort(), address, host + kForeignSite).status, 403);
        EXPECT_EQ(tree_.GetState(), before) << address;

        EXPECT_EQ(Post(http_.GetPort(), address, host + "Origin: http://studio-1:7380\r\n").status, 200);
        EXPECT_NE(tree_.GetState(), before) << address;
        (void)stateWithout();
        EXPECT_EQ(Ask(address, "Authorization: Basic OmFiYw==\r\n").status, 200);
        EXPECT_NE(tree_.GetState(), before) << address;
    }
}

// The name of a foreign site that has been made to lead here.
TEST_F(ParameterPages, ForeignNamesLearnNothing) {
    for (const std::string host : {"rebound.evil.example:7380", "studio-1.evil.example", "127.0.0.1.evil.example"}) {
        for (const char* const page : {"/", "/ip", "/parameter/CVX/io/gain%3f", "/parameter/CVX/io/gain=1"}) {
            const WebAnswer answer = Ask(page, "Host: " + host + "\r\n");
            EXPECT_EQ(answer.status, 403) << host << page;
            EXPECT_EQ(answer.body.find("studio-1"), std::string::npos) << answer.body;
        }
    }
    EXPECT_EQ(tree_.gain->GetValue(), 9);
}

// A DNS alias, and a proxy that passes its own name on or tells it only as the page's.
TEST_F(ParameterPages, FurtherNamesAreOurs) {
    const std::string asked[] = {
        "Host: fm.radio.example:7380\r\n",
        "Host: Proxy\r\nOrigin: https://proxy\r\n",
        "Host: 127.0.0.1:7380\r\nReferer: https://proxy/parameter\r\n",
    };
    for (const char* const names : {"", "FM.radio.example,  proxy"}) {
        http_.SetFurtherNames(names);
        for (const std::string& headers : asked) {
            EXPECT_EQ(Ask("/parameter/CVX/io/gain=1", headers).status, *names == '\0' ? 403 : 200) << headers;
        }
    }
    EXPECT_EQ(Ask("/parameter/CVX/io/gain=2", "Host: other.radio.example\r\n").status, 403);
    EXPECT_NE(Ask("/", "Host: proxy\r\nX-Forwarded-Proto: https\r\n").body.find("\"https://proxy/parameter\""),
              std::string::npos);
}

TEST_F(ParameterPages, APasswordIsTakenWholeOrNotAtAll) {
    const std::string address = "/parameter/CVX/io/security_password";
    for (const char* const end : {"=open?sesame", "=open?", "=open?again&sesame"}) {
        const WebAnswer answer = Post(http_.GetPort(), address + end);
        EXPECT_EQ(answer.status, 400);
        EXPECT_NE(answer.body.find("?set="), std::string::npos) << answer.body;
    }
    EXPECT_EQ(tree_.password->GetValueText(), "sesame7");
    const std::pair<const char*, const char*> cases[] = {{"?set=a?b&c=d%23%25%2B", "a?b&c=d#%+"},
                                                         {"=plain", "plain"},
                                                         {"=plain2?again", "plain2"},
                                                         {"=%C5%99%C3%AD", "?\xED"}};  // as it is typed into Farview
    for (const auto& [end, password] : cases) {
        EXPECT_EQ(Post(http_.GetPort(), address + end).status, 200);
        EXPECT_EQ(tree_.password->GetValueText(), password);
    }
}

TEST_F(ParameterPages, WhatCannotBeSetIsNoSuccess) {
    const std::string before = tree_.GetState();
    for (const std::string change : {"source=3", "level=8,5", "level=1e1", "level+=0,5", "silence=1"}) {
        EXPECT_EQ(Ask("/parameter/CVX/io/" + change).body.find("Success"), std::string::npos) << change;
    }
    for (const std::string method : {"HEAD", "OPTIONS"}) {
        EXPECT_EQ(Exchange(http_.GetPort(), method + " /parameter/CVX/io/gain=1 HTTP/1.0\r\n\r\n").status, 405);
    }
    const std::string form = "POST /parameter/CVX/io/gain HTTP/1.0\r\nContent-Length: 5\r\n\r\nset=1";
    EXPECT_EQ(Exchange(http_.GetPort(), form).status, 400);
    EXPECT_EQ(tree_.GetState(), before);
    EXPECT_NE(Ask("/parameter/CVX/io/level=8.5%20dB").body.find("Success"), std::string::npos);
    const std::string bare = "POST /parameter/CVX/io/level=3 HTTP/1.1\r\nHost: 127.0.0.1\r\n\r\n";  // "curl -X POST"
    EXPECT_NE(Exchange(http_.GetPort(), bare).body.find("Success"), std::string::npos);
    EXPECT_NE(Ask("/parameter/CVX/io/restart=").body.find("Success"), std::string::npos);
    tree_.gain->SetValue(nullptr, 0);  // greys the command
    EXPECT_EQ(Ask("/parameter/CVX/io/restart=").body.find("Success"), std::string::npos);
}

// A page can have the browser hide where it stood. The address line of the operator differs by its cookie.
TEST_F(ParameterPages, BrowsersThatHideTheirPageNeedTheCookie) {
    const std::string browser = "User-Agent: Mozilla/5.0 (X11; Linux x86_64)\r\nAccept-Language: en\r\n";
    const std::string before = tree_.name->GetValueText();
    const WebAnswer first = Ask("/parameter/CVX/io/name?set=a+b%21", browser);
    EXPECT_EQ(first.status, 307);
    const std::string again = "/parameter/CVX/io/name?again&set=a+b%21";
    EXPECT_NE(first.headers.find("Location: " + again + "\r\n"), std::string::npos) << first.headers;
    EXPECT_EQ(Ask(again, browser).status, 403);
    EXPECT_EQ(tree_.name->GetValueText(), before);
    EXPECT_EQ(Ask(again, browser + "Cookie: other=2; corvex_visitor=1\r\n").status, 200);
    EXPECT_EQ(tree_.name->GetValueText(), "a b!");
}

TEST_F(ParameterPages, PasswordsStandNowhereAndPagesAreSound) {
    const char* const pages[] = {
        "/",
        "/ip",
        "/upload",
        "/listparams",
        "/listalarms",
        "/parameter/CVX/io/gain",
        "/parameter/CVX/io/mute",
        "/parameter/CVX/io/source",
        "/parameter/CVX/io/name",
        "/parameter/CVX/io/restart",
        "/parameter/CVX/io/silence",
        "/parameter/CVX/io/security_password",
        "/parameter/CVX/io/security_password?set=sesame7",
    };
    for (const char* const page : pages) {
        const WebAnswer answer = Post(http_.GetPort(), page);
        EXPECT_EQ(answer.status, 200) << page;
        EXPECT_EQ(answer.body.find("sesame7"), std::string::npos) << page;
        EXPECT_NE(answer.headers.find("charset=windows-1252"), std::string::npos) << page;
        EXPECT_EQ(FindPageErrors(answer.body), "") << page;
    }
    for (const char* const text : {"/url-list", "/listtitles", "/parameter/CVX/io/security_password%3f",
                                   "/parameter/CVX/io/security_password%3finfo"}) {
        EXPECT_EQ(Ask(text).body.find("sesame7"), std::string::npos) << text;
    }
    EXPECT_EQ(Ask("/parameter/CVX/io/security_password%3f").body, "*******");
}

// Sent back, each line of the list brings its setting back.
TEST_F(ParameterPages, UrlListRestoresSettings) {
    tree_.name->SetValueText(nullptr, "KL\xC4\x85");  // looks like UTF-8
    const std::string list = Ask("/url-list").body;
    const std::string before = tree_.GetState();
    tree_.gain->SetValue(nullptr, 50);
    tree_.name->SetValueText(nullptr, "Other");
    const std::vector<std::string> lines = SplitString(list, '\n');
    EXPECT_EQ(lines.size(), 6U) << list;
    for (const std::string& line : lines) {
        EXPECT_EQ(Ask(line.substr(std::string("http://127.0.0.1").size())).status, 200) << line;
    }
    EXPECT_EQ(tree_.GetState(), before);
}

class PresetPages : public CTempFolderTest {};

TEST_F(PresetPages, LoadPresetsByTheirNames) {
    constexpr NfRow kRows[] = {
        {.key = "presetname", .title = "Current Preset", .control = nftext, .type = nfstring, .set = NfFlag::xPreset},
        {.key = "gain", .title = "Gain: %.0f", .value = 10},
    };
    CNfBuilder tree;
    tree.usesVisualisation = false;
    CNfTableDeclarer(tree, nullptr).Declare(kRows);
    tree.AddPresetManager(std::make_unique<CNfPresetFileManager>(MakeTitle("Core Presets"), "amx", "core",
                                                                 (folder_ + "/presets").c_str()));
    tree.Finalize();
    CNfParameter& gain = *tree.FindParameterByName("gain");
    ASSERT_TRUE(tree.FindCoreDescriptor(0, 0)->SavePresetWithFlag("Rock & Roll", false));
    gain.SetValue(nullptr, 50);

    CNfHttp http;
    CNfHttpOptions options;
    options.port = 0;
    options.objectMgr = &tree;
    ASSERT_TRUE(http.Init(options));
    const std::string name = "/parameter" + tree.FindParameterByName("presetname")->GetLookupName();
    const auto ask = [&](const std::string& address) { return Get(http.GetPort(), address).body; };
    EXPECT_EQ(ask(name + "?plain_list"), "Current Preset: \"Rock & Roll\"\n\"Rock & Roll\",Rock%20%26%20Roll\n");
    const std::string page = ask(name + "?set=Rock+%26+Roll");
    EXPECT_EQ(gain.GetValue(), 50);
    EXPECT_EQ(FindPageErrors(page), "");
    EXPECT_NE(page.find(name + "=Rock%20%26%20Roll\">Rock &amp; Roll</a></td>\n<td bgcolor=\"#FFFF80\"> User</td>"),
              std::string::npos)
        << page;
    EXPECT_NE(ask(name + "=Jazz").find("Error loading \"Jazz\""), std::string::npos);
    EXPECT_NE(ask(name + "=Rock%20%26%20Roll").find("loaded successfully"), std::string::npos);
    EXPECT_EQ(gain.GetValue(), 10);
    tree.FindParameterByName("presetname")->confirmMode = kNfConfirmAlways;
    EXPECT_NE(ask(name).find("Roll\" onclick=\"return confirm("), std::string::npos);

    const std::string stored = platform::TextFromName("P\u0159\u00ED");
    gain.SetValue(nullptr, 50);
    ASSERT_TRUE(tree.FindCoreDescriptor(0, 0)->SavePresetWithFlag(stored, false));
    gain.SetValue(nullptr, 10);
    EXPECT_NE(ask(name + "=P%C5%99%C3%AD").find("\"P&#345;\xED\" loaded"), std::string::npos);
    EXPECT_EQ(gain.GetValue(), 50);
    EXPECT_NE(ask(name + "?plain_list").find("\"P\u0159\u00ED\",P%c5%99%c3%ad\n"), std::string::npos);
    EXPECT_TRUE(tree.FindCoreDescriptor(0, 0)->manager->DeletePreset(stored, false));
    // An editor gave it another name, in UTF-8.
    const std::string file = folder_ + "/presets/" + platform::ListFolder(folder_ + "/presets").at(0).name;
    std::string edited = platform::ReadWholeFile(file).value_or("");
    SearchReplace(edited, "=Rock & Roll", "=K\u00F6ln");
    ASSERT_TRUE(platform::WriteWholeFile(file, edited));
    tree.FindCoreDescriptor(0, 0)->manager->Refresh();
    EXPECT_NE(ask(name + "=K%C3%B6ln").find("\"K\xF6ln\" loaded"), std::string::npos);
    EXPECT_EQ(gain.GetValue(), 10);
}

}  // namespace
