#include <string>

#include <gtest/gtest.h>

#include "snmp/items/MibwrightItemList.h"
#include "snmp/items/XMLFile.h"
#include "support/TempFolder.h"

namespace snmp {
namespace {

// Elements as name(children), attributes as name=value, texts in quotes.
std::string Outline(const CXMLElement& parent) {
    std::string text;
    for (const CXMLElement& node : parent.children) {
        if (!text.empty()) text += ' ';
        if (node.type == CXMLElement::Type::Element) text += node.name + "(" + Outline(node) + ")";
        if (node.type == CXMLElement::Type::Attribute) text += node.name + "=" + node.value;
        if (node.type == CXMLElement::Type::Text) text += "'" + node.name + "'";
    }
    return text;
}

void Read(CMibwright_ItemList& items, const std::string& text) {
    CXMLFile file;
    ASSERT_TRUE(file.LoadFromMemory(text));
    items.Read(file.GetRoot());
}

TEST(XMLFile, ReadsWhatItemFilesHoldAndRefusesWhatIsBroken) {
    const std::pair<const char*, const char*> cases[] = {
        {"<?xml version=\"1.0\"?>\n<a>1</a>\n<b>\n\t<c></c>\n</b>", "version=1.0 a('1') b(c(''))"},
        {"<a x=\"1\"\ty='2 3'> p=\"q\" &amp; </a>", "a(x=1 y=2 3 ' p=\"q\" &amp; ')"},
        {"<!-- <a>0</a> --><a><!-- </a> --><b>1</b></a>", "a(b('1'))"},
        {"no tags", "'no tags'"},
        {"<a>1</a><b/>", "a('1')"},
        {"<a>1</a><b/><c>2</c>", "refused"},
        {"<a><a>1</a></a>", "refused"},
        {"<a>1</a><b><c>2</c>", "refused"},
        {"<a>1</a", "refused"},
        {"", "refused"},
    };
    for (const auto& [text, outline] : cases) {
        CXMLFile file;
        EXPECT_EQ(file.LoadFromMemory(text) ? Outline(file.GetRoot()) : "refused", outline) << text;
    }
}

using XMLFileOnDisk = CTempFolderTest;

TEST_F(XMLFileOnDisk, LoadsEitherLineEndAndSaves) {
    CXMLFile file;
    EXPECT_FALSE(file.Load(folder_ + "/in.xml"));
    EXPECT_FALSE(file.Save(folder_ + "/out.xml"));
    ASSERT_TRUE(platform::WriteWholeFile(folder_ + "/in.xml", "<a x='1'>\r\n<b>t\r\nu</b></a>"));
    ASSERT_TRUE(file.Load(folder_ + "/in.xml"));
    ASSERT_TRUE(file.Save(folder_ + "/out.xml"));
    EXPECT_EQ(platform::ReadWholeFile(folder_ + "/out.xml"),
              "<?xml version=\"1.0\"?>\n<a x=\"1\" >\n<b>\nt\nu\n</b>\n</a>\n");
}

TEST(Oid, EveryPieceIsAComponent) {
    const std::pair<const char*, Oid> cases[] = {
        {"", {0}}, {".1.3", {0, 1, 3}}, {"1.3.", {1, 3, 0}}, {" 7x.y.4294967295", {7, 0, 4294967295}}};
    for (const auto& [text, oid] : cases) EXPECT_EQ(ParseOid(text), oid) << text;
}

TEST(ItemList, ItemsAreCompletedFromGlobalsThatMayFollowThem) {
    const std::string text =
        "<ITEM><HumanPath>/b</HumanPath><type>STRING</type><oid>10</oid><trap><value>x</value></trap></ITEM>"
        "<item><internal>heartbeat</internal><oid>3000000000</oid></item>"
        "<item><internal>HeartBeat</internal><type>text</type><oid>9.1</oid></item>"
        "<global><oid>1.2</oid></global><global><oid>1.3</oid><trap_oid>1.4</trap_oid></global>";
    CMibwright_ItemList items;
    Read(items, text);
    ASSERT_EQ(items.GetItems().size(), 3u);
    const CMibwright_Item& first = *items.GetItems()[0];
    EXPECT_EQ(first.fullOid, (Oid{1, 3, 9, 1}));
    EXPECT_EQ(first.humanPath, "snmp_internal/HeartBeat");
    EXPECT_EQ(first.GetValue(), Value(-1));
    EXPECT_EQ(items.GetLinkItems().heartbeat, &first);

    const CMibwright_Item& second = *items.GetItems()[1];
    EXPECT_EQ(items.FindByHumanPath("/B"), &second);
    EXPECT_TRUE(second.isText);
    ASSERT_EQ(second.traps.size(), 1u);
    EXPECT_EQ(second.traps[0].enterprise, (Oid{1, 4, 10}));
    EXPECT_EQ(second.traps[0].deviceTitle, "/b");
    EXPECT_EQ(second.traps[0].specificId, 1);

    CMibwright_ItemList flat;
    Read(flat, "<global><trap_model>Flat</trap_model></global>" + text);
    EXPECT_EQ(flat.FindByHumanPath("/b")->traps[0].enterprise, (Oid{1, 4}));
}

TEST(Item, EveryMatchingTrapFiresAtEveryUpdate) {
    struct Receiver : CTrapReceiver {
        void OnTrap(const CMibwright_Item_Trap& trap) override { fired += std::to_string(trap.specificId); }
        std::string fired;
    };
    const std::string traps =
        "<trap><value>5</value><id>1</id></trap><trap><value>**any**</value><id>2</id></trap>"
        "<trap><value>On</value><id>3</id></trap>";
    CMibwright_ItemList items;
    Read(items, "<item><humanpath>n</humanpath>" + traps + "</item><item><humanpath>t</humanpath><type>string</type>" +
                    traps + "</item>");
    for (const auto& [path, expected] : {std::pair{"n", "12 12 23 | "}, std::pair{"t", "   |23 2"}}) {
        CMibwright_Item& item = *items.FindByHumanPath(path);
        Receiver receiver;
        for (const int value : {5, 5, 0}) {
            item.SetValue(value, receiver);
            receiver.fired += ' ';
        }
        receiver.fired += '|';
        item.SetText("On", receiver);
        receiver.fired += ' ';
        item.SetText("on", receiver);
        EXPECT_EQ(receiver.fired, expected) << path;
    }
}

}  // namespace
}  // namespace snmp
