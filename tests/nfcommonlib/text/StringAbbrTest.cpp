#include <gmock/gmock.h>

#include "nfcommonlib/text/StringAbbr.h"
#include "nfcommonlib/threads/SimpleMutex.h"

using testing::ElementsAre;

namespace {

CStringAbbr Text(std::initializer_list<const char*> variants) {
    CStringAbbr text;
    for (const char* variant : variants) text.Add(variant);
    return text;
}

}  // namespace

TEST(StringAbbr, GivesTheLongestLineThatFits) {
    const CStringAbbr channel = Text({"Right Surround", "Right Sur", "Rght Sur", "RS"});
    const CStringAbbr brokenTitle = Text({"Right\nSurround", "Right Sur", "R\nS"});
    const struct {
        const CStringAbbr& text;
        int width;
        const char* expected;
    } cases[] = {
        {channel, 100, "Right Surround"},
        {channel, 14, "Right Surround"},
        {channel, 10, "Right Sur"},
        {channel, 8, "Rght Sur"},
        {channel, 1, "RS"},
        {channel, -1, "RS"},
        {brokenTitle, 100, "Right Sur"},
        {brokenTitle, 3, "Right Sur"},
        {Text({"a\nb", "c\nd"}), 9, "c\nd"},
        {CStringAbbr(), 10, ""},
    };
    for (const auto& each : cases) EXPECT_EQ(each.text.GetByLength(each.width), each.expected) << each.width;
}

TEST(StringAbbr, JoinsAllVariantsLongestFirst) {
    const CStringAbbr first = Text({"Input", "In"}), second = Text({"Left", "L"}), empty;
    EXPECT_THAT(CStringAbbr::StringAbbrCat(first, &second, ": ").Variants,
                ElementsAre("Input: Left", "In: Left", "Input: L", "In: L", "In:L"));
    EXPECT_THAT(CStringAbbr::StringAbbrCat(first, &empty, " ").Variants, ElementsAre("Input ", "In "));
    EXPECT_THAT(CStringAbbr::StringAbbrCat(Text({"Gain\n"}), &second, ": ").Variants,
                ElementsAre("Gain:\nLeft", "Gain:\nL", "Gain\n:L"));

    // The description of an audio format, as the status pages build it.
    CStringAbbr bits, channels, rate, packet;
    bits.sprintf("%i-bit", 24);
    bits.sprintf_add("%ib", 24);
    channels.SetN(2, "Stereo", "St");
    rate.sprintf("%ik", 48);
    packet.sprintf("%i/p", 64);
    const CStringAbbr format(bits, channels, rate, packet, " ");
    EXPECT_EQ(format.Get(0), "24-bit Stereo 48k 64/p");
    EXPECT_EQ(format.GetShortest(), "24b St 48k 64/p");
}

TEST(StringAbbr, TakesItsOwnTextsAsArguments) {
    CStringAbbr text = Text({"Left", "L"});
    text.sprintf("%s (%s)", text.Variants[0].c_str(), text.Variants[1].c_str());
    EXPECT_THAT(text.Variants, ElementsAre("Left (L)"));
    text.SetN(-1, "a long text that does not fit into the object", text.Variants[0].c_str(), nullptr, "not this");
    EXPECT_THAT(text.Variants, ElementsAre("a long text that does not fit into the object", "Left (L)"));
    text = text.Variants[0].c_str();
    text += text;
    text.PrependToAll(text.Variants[0].substr(0, 2));
    EXPECT_THAT(text.Variants, ElementsAre("a a long text that does not fit into the object",
                                           "a a long text that does not fit into the object"));
}

TEST(StringAbbr, ComparesAndCopiesTheOwnersValues) {
    CStringAbbr text = Text({"On"});
    text.Value1 = 5;
    text.Identifier = "switch";
    CStringAbbr copy = text;
    EXPECT_EQ(copy.GetIdentifier(), "switch");
    copy.Identifier = "other";
    EXPECT_TRUE(copy == text);
    copy.Value1 = 6;
    EXPECT_TRUE(copy != text);
    copy = "";
    EXPECT_EQ(copy.Value1, 6);
    copy = "Off";
    EXPECT_EQ(copy.Value1, 0);
    EXPECT_EQ(copy.GetIdentifier(), "Off");
}

TEST(StringAbbr, FindsVariantsWithoutRegardToCase) {
    const CStringAbbr text = Text({"Automatic", "Off", "O"});
    const struct {
        const char* wanted;
        int n, expected;
    } cases[] = {{"of", -1, 1}, {"o", -1, 1}, {"o", -2, 2}, {"offset", 3, 1}, {"offset", -1, -1}, {"", -2, -1}};
    for (const auto& each : cases) EXPECT_EQ(text.FindIndexByText(each.wanted, each.n), each.expected) << each.wanted;
}

TEST(StringAbbr, HoldsTheLockOfItsOwner) {
    CSimpleCritSec lock("title");
    CStringAbbr text = Text({"a"});
    text.Lock = &lock;
    const CStringAbbr copy = text;
    EXPECT_EQ(copy.Lock, nullptr);
    text.sprintf("%i", 1);  // nested operations lock again
    EXPECT_STREQ(lock.GetOwnerWhere(), "");
    EXPECT_EQ(text.Get(0), "1");
}

TEST(StringAbbr, SurvivesAsOneText) {
    CStringAbbr title, read;
    title.TextFromCommaSeparatedString("\"K\xF6ln, FM\", K\xF6ln FM, K\nFM, FM");
    title.Identifier = "id";
    title.Value2 = -2;
    EXPECT_EQ(title.GetMiddle(), "FM");
    const std::string stored = title.SerializeOutAsString();
    EXPECT_EQ(stored,
              "K\xF6ln, FMa\xB6K\xF6ln FMa\xB6K\nFMa\xB6"
              "FMa\xB6idb\xB6"
              "FFFFFFFEd\xB6");
    read.SerializeInFromString("\xB6newz\xB6" + stored + "cut");
    EXPECT_EQ(read, title);
    EXPECT_EQ(read.Identifier, "id");
}
