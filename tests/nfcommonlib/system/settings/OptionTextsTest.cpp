#include <gtest/gtest.h>

#include "nfcommonlib/system/settings/OptionTexts.h"

TEST(OptionTexts, NamesValuesAndDefaults) {
    constexpr char kText[] = "  wait=5 -FORCE name=\"two words\" x= =7 last";
    struct Case {
        const char* name;
        bool isPresent;
        const char* value;
    };
    for (const auto& [name, isPresent, value] : std::initializer_list<Case>{{"wait", true, "5"},
                                                                            {"-force", true, ""},
                                                                            {"name", true, "two words"},
                                                                            {"x", true, ""},
                                                                            {"words\"", false, ""},
                                                                            {"las", false, ""},
                                                                            {"last", true, ""}}) {
        std::string found = "old";
        EXPECT_EQ(FindOption("= ", kText, name, &found), isPresent) << name;
        EXPECT_EQ(found, value) << name;
    }
    EXPECT_EQ(GetOptionInt(kText, "wait", 9), 5);
    EXPECT_EQ(GetOptionInt(kText, "x", 9), 9);
    EXPECT_EQ(GetOptionIntSep("=&", "refresh=2&bs=64", "bs", 0), 64);

    unsigned number = 3;
    EXPECT_FALSE(GetOptionIntIfPresent("wait", "wait", number));
    EXPECT_EQ(number, 3u);
    EXPECT_FALSE(GetOptionIntIfPresent("", "wait", number));
    EXPECT_EQ(number, 0u);
    std::string text = "kept";
    EXPECT_FALSE(GetOptionStringIfPresent(kText, "none", text));
    EXPECT_EQ(text, "kept");
}

TEST(OptionTexts, Removing) {
    struct Case {
        const char *text, *left;
        bool isRemoved;
    };
    for (const auto& [text, left, isRemoved] :
         std::initializer_list<Case>{{"a=1 wait=5 b", "a=1 b", true},
                                     {"wait=5 b", "b", true},
                                     {"a wait", "a", true},
                                     {"  WAIT a   wait=\"1 2\"  wait b", "a b", true},
                                     {"a=\"x wait=5 y\" await", "a=\"x wait=5 y\" await", false}}) {
        std::string changed = text;
        EXPECT_EQ(RemoveOption(changed, "wait", false), isRemoved) << text;
        EXPECT_EQ(changed, left);
    }
    std::string text = "WAIT";
    EXPECT_FALSE(RemoveOption(text, "wait", true));
    EXPECT_EQ(StripFirstOption("\"C:\\My Files\\x.exe\" a=1 b"), "a=1 b");
    EXPECT_EQ(StripFirstOption("alone"), "");
    EXPECT_EQ(StripFirstOption(" x a"), "a");
}

// The examples that Microsoft's C run time is documented with, and paths that end in a backslash.
TEST(OptionTexts, CommandLinesFollowTheWindowsRules) {
    using List = std::vector<std::string>;
    const std::initializer_list<std::pair<const char*, List>> cases = {
        {R"("a b c" d e)", {"a b c", "d", "e"}},
        {R"("ab\"c" "\\" d)", {"ab\"c", "\\", "d"}},
        {R"(a\\\b d"e f"g h)", {R"(a\\\b)", "de fg", "h"}},
        {R"(a\\\"b c d)", {R"(a\"b)", "c", "d"}},
        {R"(a\\\\"b c" d e)", {R"(a\\b c)", "d", "e"}},
        {R"(a"b"" c d)", {"ab\" c d"}},
        {R"(  "" $HOME;`id` *)", {"", "$HOME;`id`", "*"}},
    };
    for (const auto& [text, arguments] : cases) EXPECT_EQ(SplitParameters(text), arguments) << text;
    EXPECT_EQ(SplitCommandLine(R"( "C:\My Files\" /S "x y")"), (List{"C:\\My Files\\", "/S", "x y"}));

    const List arguments = {"/opt/x y/corvex", "name=two words", "a\"b\\", "\\\\", "", "end \\"};
    const std::string line = JoinCommandLine(arguments);
    EXPECT_EQ(SplitCommandLine(line), arguments) << line;
    EXPECT_EQ(GetOptionString(line, "name"), "two words");
}
