#include "corvexlib/rds/ReadMetadataNf.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/net/RawPeer.h"
#include "stereogen/rds/text/RdsCharset.h"
#include "support/TempFolder.h"

namespace {

using ReadMetadata = CTempFolderTest;

TEST_F(ReadMetadata, PutsTheFirstLineOfAFileIntoTheTemplate) {
    struct Case {
        const char *pattern, *content, *text;
    };
    const Case cases[] = {
        {"Now\\: %title%", "AC/DC: Back", "Now\\: AC\\/DC\\: Back"},
        {"Now\\: %title%!", "AC/DC: Back", "Now\\: AC\\/DC\\: Back!"},  // at once, not with the next title
        {"%title%",
         "\xEF\xBB\xBF"
         "Caf\xC3\xA9\r\nsecond line",
         "Caf\xE9"},
        {"%title%", "\\R\"secret\"", "\\\\R\"secret\""},
        {"", "5s:One/5s:Two", "5s:One/5s:Two"},
        {"", "One \\R\"secret\"", "One "},  // a script from outside opens no files
    };
    ASSERT_TRUE(platform::MakeFolders("c:\\automation"));
    const std::string file = "c:\\automation\\now_playing.txt";
    CReadMetadataNf reader;  // stays until the tree's thread has ended
    CNfBuilder builder;
    CNfParameter* const target = builder.AddParameter(NfMakeParameter({.key = "target", .type = nfstring}));
    reader.Init(
        {.builder = &builder, .target = target, .sourceOnByDefault = true, .withTemplate = true, .filePeriod = 10});
    builder.usesVisualisation = false;
    builder.Finalize();
    for (const Case& c : cases) {
        ASSERT_TRUE(platform::WriteWholeFile(file, c.content));
        builder.FindParameterByName("md_template")->SetValueText(nullptr, c.pattern);
        EXPECT_TRUE(WaitUntil([&] { return target->GetValueText() == c.text; })) << target->GetValueText();
    }

    ASSERT_TRUE(platform::WriteWholeFile(file, "Dvo\xC5\x99\xC3\xA1k: \xD0\x96 \xC4\x8C!"));
    builder.FindParameterByName("md_template")->SetValueText(nullptr, "%title%");
    EXPECT_TRUE(WaitUntil([&] { return TextToRds(target->GetValueText()) == "Dvo\xDA\x80k\\: ? \xCB!"; }))
        << target->GetValueText();
    ASSERT_TRUE(platform::WriteWholeFile(file, "KL\u00CD\u010C"));
    EXPECT_TRUE(WaitUntil([&] { return TextToRds(target->GetValueText()) == "KL\xC4\xCB"; })) << target->GetValueText();

    // Written twice within one tick of the file system's clock.
    const std::string next = "c:\\automation\\next.txt";
    ASSERT_TRUE(platform::WriteWholeFile(next, "The whole title") &&
                platform::SetFileTimes(next, platform::GetFileInfo(file)->writeTime) &&
                platform::RenameFile(next, file, true));
    EXPECT_TRUE(WaitUntil([&] { return target->GetValueText() == "The whole title"; })) << target->GetValueText();

    builder.FindParameterByName("read_md_file_enable")->SetValue(nullptr, 0);
    target->SetValueText(nullptr, "typed");
    ASSERT_TRUE(platform::WriteWholeFile(file, "another"));
    platform::SleepMs(50);
    EXPECT_EQ(target->GetValueText(), "typed");
    reader.Stop();
}

TEST_F(ReadMetadata, LogsOnceThatAnAddressIsDead) {
    platform::CSocket deaf;  // holds a port on which nobody listens
    ASSERT_TRUE(deaf.Open(platform::CSocket::Kind::Tcp) && deaf.Bind({kLoopback, 0}));
    CLogMgr logs;
    logs.Configure({.logs = {{.name = "Event"}}, .programName = "Corvex", .folder = folder_});
    SetGlobalLogMgr(&logs);
    CReadMetadataNf reader;  // stays until the tree's thread has ended
    CNfBuilder builder;
    reader.Init({.builder = &builder,
                 .target = builder.AddParameter(NfMakeParameter({.key = "target", .type = nfstring})),
                 .defaultLocation = "http://me:secret@127.0.0.1:" + std::to_string(deaf.GetLocalAddress().port),
                 .sourceOnByDefault = true,
                 .urlPeriod = 10});
    builder.usesVisualisation = false;
    builder.Finalize();

    const auto readLog = [&] {
        logs.Flush();
        std::string text;
        for (const auto& file : platform::ListFolder(folder_ + "/Event logs")) {
            text += platform::ReadWholeFile(folder_ + "/Event logs/" + file.name).value_or("");
        }
        return text;
    };
    constexpr std::string_view kWarning = "read_md_file_name: Error connecting to host";
    EXPECT_TRUE(WaitUntil([&] { return readLog().find(kWarning) != std::string::npos; })) << readLog();
    platform::SleepMs(100);  // for more failures
    reader.Stop();
    const std::string text = readLog();
    EXPECT_EQ(text.find(kWarning), text.rfind(kWarning)) << text;
    EXPECT_EQ(text.find("secret"), std::string::npos) << text;
    SetGlobalLogMgr(nullptr);
}

}  // namespace
