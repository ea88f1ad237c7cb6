#include <gmock/gmock.h>

#include "nfcommonlib/text/StringHelpers.h"

using testing::ElementsAre;

namespace {

template <class In, class Out>
struct Case {
    In in;
    Out out;
};
using TextCase = Case<const char*, const char*>;

}  // namespace

TEST(StringHelpers, TrimAndQuotes) {
    std::string text = "  ";
    EXPECT_TRUE(TrimSpaces(text));
    EXPECT_EQ(text, "");
    EXPECT_FALSE(TrimSpaces(text));
    text = "..a.b;";
    EXPECT_TRUE(TrimChars(text, ".;"));
    EXPECT_EQ(text, "a.b");
    EXPECT_FALSE(TrimChars(text, ""));

    for (const auto& [in, out] : {TextCase{"\"abc", "abc"},
                                  {"abc\"", "abc"},
                                  {"a\"b\"c", "b"},
                                  {"a\"bc", "bc"},
                                  {"abc\"d", "abc"},
                                  {"plain", "plain"}}) {
        EXPECT_EQ(Unquote(in), out) << in;
    }
}

TEST(StringHelpers, SplitsOutsideQuotes) {
    EXPECT_THAT(SplitString("a, ,b,", ',', {.keepEmpty = true}), ElementsAre("a", "", "b", ""));
    EXPECT_THAT(SplitString("a, ,\"b\",", ','), ElementsAre("a", "\"b\""));
    EXPECT_THAT(SplitCommaList("x=\"1,2\",,y"), ElementsAre("1,2", "", "y"));
    EXPECT_THAT(SplitCommaList(""), ElementsAre());
}

TEST(StringHelpers, SearchAndReplace) {
    std::string text = "aa";
    EXPECT_TRUE(SearchReplace(text, "a", "aa"));
    EXPECT_EQ(text, "aaaa");
    EXPECT_TRUE(SearchReplace(text, "a", "", 2, 1));
    EXPECT_EQ(text, "aa");
    EXPECT_FALSE(SearchReplace(text, "", "x"));

    EXPECT_EQ(FindNoCase("Z\xFCrich", "Z\xDCR"), 0);
    EXPECT_EQ(FindNoCase("abab", "AB", 1), 2);
    EXPECT_EQ(FindNoCase("ab", "", 2), 2);
    EXPECT_EQ(FindNoCase("ab", "abc"), -1);
}

TEST(StringHelpers, WordsStandBetweenNonLetters) {
    const struct {
        const char* text;
        const char* word;
        int at;
    } kCases[] = {
        {"Intel(R) Wireless-AC 9560", "wireless", 9},
        {"Wirelessly", "wireless", -1},
        {"x usb-c hub", "usb-c", 2},
        {"TAP-Windows Adapter", "tap", 0},
        {"ISATAP Adapter", "tap", -1},
        {"Tapir tap", "tap", 6},
        {"2tap3", "tap", 1},
        {"", "tap", -1},
        {"tap", "", -1},
    };
    for (const auto& entry : kCases) EXPECT_EQ(FindWordNoCase(entry.text, entry.word), entry.at) << entry.text;
}

TEST(StringHelpers, Wildcards) {
    const struct {
        const char* pattern;
        const char* text;
        bool matches;
    } kCases[] = {
        {"*.INI", "settings.ini", true},
        {"a?c", "ac", false},
        {"*", "", true},
        {"", "a", false},
        {"a*b*c", "aXbXbc", true},
        {"*ab", "aab", true},
        {"a*", "b", false},
        {"a*b", "abx", false},
        {"?", "", false},
        {"a**", "a", true},
        {"*.*", "name", false},
    };
    for (const auto& entry : kCases) {
        EXPECT_EQ(WildcardMatchNoCase(entry.pattern, entry.text), entry.matches) << entry.pattern << " " << entry.text;
    }
}

TEST(StringHelpers, UrlTexts) {
    EXPECT_EQ(UrlEncode("a b/\xFC\x7F~"), "a%20b%2F%fc\x7F%7E");
    EXPECT_EQ(UrlDecode("%41%4g+%"), "A%4g+%");
    std::string every;
    for (int c = 0; c < 256; ++c) every += static_cast<char>(c);
    EXPECT_EQ(UrlDecode(UrlEncode(every)), every);
}

TEST(StringHelpers, SafeNamesAndKeys) {
    const char* name = "A:/?\" b,c.d_\xE9\xDF\xD7\xFE\x80\n";
    EXPECT_EQ(MakeSafeFileName(name), "A--_'_b,c.d_eSx___");
    EXPECT_EQ(MakeSafeDashNameLower(name), "a---'-b-c-d-esx---");
    EXPECT_EQ(MakeKeyText("Left-Front 2 \xC5\xE9"), "leftfront2\xE5");
}

TEST(StringHelpers, Numbers) {
    for (const auto& [n, text] : {Case<int, const char*>{0, "0th"},
                                  {1, "1st"},
                                  {2, "2nd"},
                                  {3, "3rd"},
                                  {11, "11th"},
                                  {13, "13th"},
                                  {22, "22nd"},
                                  {111, "111th"},
                                  {-1, "-1th"}}) {
        EXPECT_EQ(OrdinalString(n), text);
    }
    EXPECT_EQ(HexToInt("0x1F"), 31);
    const uint8_t bytes[] = {0x0A, 0xFF};
    EXPECT_EQ(BytesToHex(bytes, true), "0A FF ");
}

TEST(StringHelpers, Paths) {
    const struct {
        const char* path;
        const char* folder;
        const char* name;
    } kSplits[] = {{"file.txt", "", "file.txt"},
                   {"C:\\a\\b.txt", "C:\\a\\", "b.txt"},
                   {"/home/x/b", "/home/x/", "b"},
                   {"a/", "a/", ""}};
    for (const auto& split : kSplits) {
        std::string folder, name;
        SplitPath(split.path, &folder, &name);
        EXPECT_EQ(folder, split.folder);
        EXPECT_EQ(name, split.name);
    }
    for (const auto& [path, root] : {TextCase{" C: ", "C:\\"},
                                     {"C:\\x", "C:\\"},
                                     {"c:x", ""},
                                     {"x\\y", ""},
                                     {"\\\\srv\\share\\dir", "\\\\srv\\share"},
                                     {"\\\\srv", "\\\\srv"},
                                     {"/a", "/"}}) {
        EXPECT_EQ(GetPathRoot(path), root) << path;
    }
    EXPECT_EQ(GetExtensionPart("a.tar.gz", 1), "gz");
    EXPECT_EQ(GetExtensionPart("a.tar.gz", 3), "tar.gz");
    EXPECT_EQ(GetExtensionPart("a.tar.gz", 0), "");
    EXPECT_EQ(GetExtensionPart("README", 1), "");
    std::string base, extension;
    SplitExtension("README", &base, &extension);
    EXPECT_EQ(base + "|" + extension, "README|");

    for (const auto& [in, out] : {TextCase{"", ""}, {"d:", "d:\\"}, {"d:\\", "d:\\"}, {"/a", "/a/"}, {"a/", "a/"}}) {
        std::string path = in;
        AddTrailingBackslash(path);
        EXPECT_EQ(path, out);
    }
}

TEST(StringHelpers, FixedBuffersAreNeverOverrun) {
    char buffer[5] = "abc";
    buffer[4] = '#';
    EXPECT_EQ(SafeSnprintf(buffer, 4, "%s", "vwxyz"), -1);
    EXPECT_STREQ(buffer, "vwx");
    EXPECT_EQ(SafeSnprintf(buffer, 4, "%s", "1234"), 4);
    EXPECT_STREQ(buffer, "123");
    EXPECT_EQ(SafeSnprintf(buffer, 4, "%s", "12"), 2);
    EXPECT_STREQ(SafeStrncpy(buffer, "abcdef", 4), "abc");
    EXPECT_EQ(SafeStrncpy(buffer, "x", 0), nullptr);
    EXPECT_EQ(buffer[4], '#');
}

TEST(StringHelpers, TypedTextsAndLists) {
    std::string typed =
        "\b\bab\bc\x7F"
        "d";
    ApplyBackspaces(typed);
    EXPECT_EQ(typed, "ad");
    std::vector<std::string> list = {"b", "A", "_", "C"};
    SortStringList(list);
    EXPECT_THAT(list, ElementsAre("_", "A", "b", "C"));
}
