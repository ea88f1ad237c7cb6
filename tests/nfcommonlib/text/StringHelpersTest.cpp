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

std::vector<std::string> Split(const char* text, bool unquote, bool keepEmpty) {
    std::vector<std::string> out;
    SplitString(text, out, ',', unquote, keepEmpty);
    return out;
}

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
    EXPECT_THAT(Split("a, ,b,", false, true), ElementsAre("a", "", "b", ""));
    EXPECT_THAT(Split("a, ,b,", false, false), ElementsAre("a", "b"));
    EXPECT_THAT(Split("x=\"1,2\",y", true, true), ElementsAre("1,2", "y"));
    EXPECT_THAT(Split("", true, true), ElementsAre());

    char text[] = ",,a;b,";
    char* context = nullptr;
    EXPECT_STREQ(StrTok(text, ",;", context), "a");
    EXPECT_STREQ(StrTok(nullptr, ",;", context), "b");
    EXPECT_EQ(StrTok(nullptr, ",;", context), nullptr);
    EXPECT_EQ(StrTok(nullptr, ",;", context), nullptr);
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

    char buffer[4];
    EXPECT_EQ(UrlDecodeBuffer("%41+%42%43", 10, buffer, sizeof buffer, true), 3);
    EXPECT_STREQ(buffer, "A B");
    EXPECT_EQ(UrlDecodeBuffer("%41", 2, buffer, sizeof buffer, true), 2);
    EXPECT_STREQ(buffer, "%4");
}

TEST(StringHelpers, SafeNamesAndKeys) {
    const char* name = "A:/?\" b,c.d_\xE9\xDF\xD7\xFE\x80\n";
    EXPECT_EQ(MakeSafeFileName(name), "A--_'_b,c.d_eSx___");
    EXPECT_EQ(MakeSafeIdentifier(name), "A--_' b,c.d_eSx___");
    EXPECT_EQ(MakeSafeDashNameLower(name), "a---'-b-c-d-esx---");
    char token[32];
    SafeTokenChars(name, token);
    EXPECT_STREQ(token, "A--_'_b_c_d_eSx___");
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
    char text[] = "Preset 012";
    unsigned number = 9;
    EXPECT_TRUE(SplitTrailingNumber(text, number));
    EXPECT_EQ(number, 12u);
    EXPECT_STREQ(text, "Preset ");
    EXPECT_FALSE(SplitTrailingNumber(text, number));
    EXPECT_EQ(number, 0u);
    EXPECT_DOUBLE_EQ(ParseVersionNumber("1.2.3"), 1.23);
    EXPECT_EQ(HexToInt("0x1F"), 31);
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
    EXPECT_STREQ(SafeStrncat(buffer, "d", 4), "abc");
    EXPECT_EQ(SafeSnprintf(buffer, 4, "%s", "vwxyz"), -1);
    EXPECT_STREQ(buffer, "vwx");
    EXPECT_EQ(SafeSnprintf(buffer, 4, "%s", "1234"), 4);
    EXPECT_STREQ(buffer, "123");
    EXPECT_EQ(SafeSnprintf(buffer, 4, "%s", "12"), 2);
    EXPECT_STREQ(SafeStrncpy(buffer, "abcdef", 4), "abc");
    EXPECT_EQ(SafeStrncpy(buffer, "x", 0), nullptr);
    EXPECT_EQ(CopyWithoutCR("a\r\nbc", buffer, 4), 4);
    EXPECT_EQ(std::string(buffer, 5), "a\nbc#");
}

TEST(StringHelpers, Conversions) {
    char text[8];
    EXPECT_EQ(Utf8ToAnsi("\u20AC1", text, sizeof text), 1);
    EXPECT_STREQ(text,
                 "\x80"
                 "1");
    EXPECT_EQ(Utf8ToAnsi("\xE9t\xE9", text, sizeof text), 0);
    EXPECT_STREQ(text, "\xE9t\xE9");
    EXPECT_EQ(ConvertCodePage("Bj\u00F6rk \u266B", kCodePageUtf8, kCodePageWindows1252), "Bj\xF6rk ?");
    EXPECT_EQ(ConvertCodePage("x", 932, kCodePageUtf8), "");

    char16_t wide[3];
    CopyNarrowToWide(
        "\xE9"
        "ab",
        wide, 3);
    EXPECT_EQ(std::u16string(wide), u"\u00E9a");

    std::string typed =
        "\b\bab\bc\x7F"
        "d";
    ApplyBackspaces(typed);
    EXPECT_EQ(typed, "ad");
    std::vector<std::string> list = {"b", "A", "_", "C"};
    SortStringList(list);
    EXPECT_THAT(list, ElementsAre("_", "A", "b", "C"));
}
