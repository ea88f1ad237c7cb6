#include <random>

#include <gtest/gtest.h>

#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/settings/VirtualPresetManager.h"
#include "support/TempFolder.h"

namespace {

using Item = CVirtualPreset_item;
using VirtualPreset = CTempFolderTest;

bool Read(CVirtualPreset_file& file, const std::string& text) {
    return file.LoadFromMemory(text.data(), static_cast<int>(text.size()));
}

// What an operator or another version wrote stays as it is, around the values that change.
TEST_F(VirtualPreset, KeepsWhatItDoesNotKnow) {
    const std::string text =
        "\xEF\xBB\xBF; by hand\n"
        "loose = 1\r\n"
        "[Inst 1: Settings]\r\n"
        "post_boot_delay=5\r\n"
        "what is this\r\n"
        "Post_Boot_Delay=6\r\n"
        "\r\n"
        "[ItemList][Item0]\r\n"
        "path=c:\\new\\=x \r\n"
        "[inst 1: settings]\r\n"
        "future=\xC3\xBC\r\n";  // UTF-8, as the first bytes say
    CVirtualPreset_file file;
    ASSERT_TRUE(Read(file, text));
    EXPECT_EQ(Item::GetInt(file.FindItem("INST 1: settings", "post_boot_delay")), 5);
    EXPECT_EQ(Item::GetValueText(file.FindSection("ItemList")->FindSection("Item0")->FindItem("path")), "c:\\new\\=x ");
    Item::SetInt(file.FindItem("Inst 1: Settings", "post_boot_delay"), 7);
    Item::SetValue(file.FindOrAddItem("Inst 1: Settings", "added"), "two\r\nlines\\");
    EXPECT_EQ(file.GetText(),
              "; by hand\r\n"
              "loose= 1\r\n"
              "[Inst 1: Settings]\r\n"
              "post_boot_delay=7\r\n"
              "what is this\r\n"
              "Post_Boot_Delay=6\r\n"
              "\r\n"
              "future=\xFC\r\n"
              "added*=two\\r\\nlines\\\\\r\n"
              "[ItemList][Item0]\r\n"
              "path=c:\\new\\=x \r\n");
    EXPECT_EQ(Item::GetValueText(nullptr), "");
}

TEST_F(VirtualPreset, EveryNameAndValueComesBack) {
    const std::string texts[] = {" a=b ",           "[x]", ";",    "%41",        "a*",      "\n", "a\\nb", "\xE4\xF6",
                                 "ng_threshold[0]", "=",   "a]b[", "KL\xC4\x85", "\2200142"};
    CVirtualPreset_file file, again;
    for (const std::string& section : texts) {
        for (const std::string& key : texts) {
            Item::SetValue(file.FindOrAddSection(section.c_str())->FindOrAddItem(key.c_str()), key + "|" + section);
        }
    }
    ASSERT_TRUE(Read(again, file.GetText()));
    for (const std::string& section : texts) {
        for (const std::string& key : texts) {
            EXPECT_EQ(Item::GetValueText(again.FindItem(section.c_str(), key.c_str())), key + "|" + section);
        }
    }
    EXPECT_EQ(again.GetText(), file.GetText());
    EXPECT_NE(file.GetText().find("\r\n\2200142="), std::string::npos) << "as it is";

    const uint8_t bytes[] = {0, 0x7F, 0xAB};
    uint8_t back[3] = {};
    Item* const item = file.FindOrAddItem("b", "c");
    Item::SetBinary(item, bytes, 3);
    EXPECT_EQ(Item::GetValueText(item), "007FAB");
    EXPECT_TRUE(Item::GetBinary(item, back, 3));
    EXPECT_EQ(back[2], 0xAB);
    EXPECT_FALSE(Item::GetBinary(item, back, 2));
    EXPECT_FALSE(Item::GetBinary(nullptr, back, 0));
}

// Whatever is in a file: it is refused, or what was understood of it comes back the same.
TEST_F(VirtualPreset, DamagedTexts) {
    const std::string text = "a=1\r\n[S][T]\r\nb*=x\\n%41\r\n;c\r\n%5Bq%2A=\xE4\r\n[S]\r\n\r\nd";
    const std::string_view pieces = "[]=%*;\\\r\n\0A2 ";
    std::minstd_rand random(7);
    int readable = 0;
    for (int i = 0; i < 5000; ++i) {
        std::string damaged = text;
        for (unsigned changes = random() % 6; changes > 0; --changes) {
            const size_t at = random() % damaged.size();
            damaged.replace(at, random() % 3, 1, pieces[random() % pieces.size()]);
        }
        CVirtualPreset_file file, again;
        if (!Read(file, damaged)) continue;
        ++readable;
        const std::string written = file.GetText();
        ASSERT_TRUE(Read(again, written)) << damaged;
        ASSERT_EQ(again.GetText(), written) << damaged;
    }
    EXPECT_GT(readable, 1000);

    // So many sections inside each other would exhaust the stack.
    std::string nested;
    while (nested.size() < 1024 * 1024) nested += "[]";
    CVirtualPreset_file file;
    EXPECT_FALSE(Read(file, nested));
}

// No damaged file costs the operator anything: it is put aside, never overwritten.
TEST_F(VirtualPreset, UnreadableFilesAreKeptAside) {
    const std::string path = folder_ + "/settings.txt";
    for (const std::string& damaged : {std::string("[Inst 1\r\na=1"), std::string("a=1\0\0\0", 6)}) {
        ASSERT_TRUE(platform::WriteWholeFile(path, damaged));
        CVirtualPreset_file file;
        file.ConstructFromPath(path.c_str());
        EXPECT_FALSE(file.Load());
        EXPECT_TRUE(file.Save());  // nothing to save
        EXPECT_EQ(platform::ReadWholeFile(path), damaged);
        Item::SetValue(file.FindOrAddItem("S", "k"), "v");
        EXPECT_TRUE(file.IsDirty());
        EXPECT_TRUE(file.Save());
        EXPECT_EQ(platform::ReadWholeFile(path), "[S]\r\nk=v\r\n");
    }
    EXPECT_EQ(platform::ReadWholeFile(path + ".bad"), "[Inst 1\r\na=1");
    EXPECT_EQ(platform::ReadWholeFile(path + ".bad2")->size(), 6U);
}

TEST_F(VirtualPreset, IsDirtyOnlyAfterAChange) {
    const std::string path = folder_ + "/a.txt";
    CVirtualPreset_file file;
    file.ConstructFromPath(path.c_str());
    EXPECT_FALSE(file.Load());
    int32_t* const bound = file.FindOrAddItemWith("count", 4)->BindInt();
    EXPECT_TRUE(file.Save());
    Item::SetInt(file.FindItem("count"), 4);
    EXPECT_FALSE(file.IsDirty());
    *bound = 5;
    EXPECT_TRUE(file.IsDirty());
    EXPECT_TRUE(file.Save());
    EXPECT_EQ(platform::ReadWholeFile(path), "count=5\r\n");

    CVirtualPreset_item* const removed = file.FindItem("count");
    file.RemoveAll();
    EXPECT_EQ(file.FindItem("count"), nullptr);
    Item::SetInt(removed, 6);  // still there for whoever kept it
    EXPECT_EQ(file.GetText(), "");
    ASSERT_TRUE(platform::MakeFolders(folder_ + "/b.txt"));  // cannot be written
    EXPECT_FALSE(file.SaveCopy((folder_ + "/b.txt").c_str()));
}

TEST_F(VirtualPreset, ManagerOfAFolder) {
    CVirtualPresetManager files(folder_.c_str());
    for (const char* const bad : {"../a", "a/b", "a\\b", "c:a", "..", ""})
        EXPECT_EQ(files.OpenFile(bad), nullptr) << bad;
    CVirtualPreset_file* const file = files.OpenFile("Main.txt");
    EXPECT_EQ(files.FindFile("MAIN.TXT"), file);
    EXPECT_FALSE(files.SaveAll());
    file->FindOrAddItem("a");
    EXPECT_NE(files.GetChangeTime(), 0U);
    EXPECT_TRUE(files.SaveAll());
    EXPECT_EQ(files.GetChangeTime(), 0U);
    files.DeleteFile("main.txt");
    EXPECT_EQ(files.FindFile("Main.txt"), nullptr);
    EXPECT_FALSE(platform::FileExists(folder_ + "/Main.txt"));
    EXPECT_EQ(files.OpenFile("main.txt"), file);
    EXPECT_NE(files.NewFile("main.txt"), file);
    EXPECT_EQ(files.AddFile("other.txt"), nullptr);
}

}  // namespace
