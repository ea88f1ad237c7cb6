#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "newframeworklib/TestTools.h"
#include "newframeworklib/presets/NfPresetManager.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/wire/NfItems.h"
#include "newframeworklib/wire/NfSerialize.h"
#include "nfcommonlib/data/encodings/Serialize.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using Bytes = std::vector<uint8_t>;

template <class... Arguments>
Bytes Write(const Arguments&... arguments) {
    CSerialize out;
    NfWrite(out, arguments...);
    return Bytes(out.GetWritten().begin(), out.GetWritten().end());
}

Bytes Describe(const CNfParameter& parameter) {
    CSerialize out;
    NfWriteParameter(out, parameter, 0);
    return Bytes(out.GetWritten().begin(), out.GetWritten().end());
}

int Size(const Bytes& bytes) {
    return static_cast<int>(bytes.size());
}

std::string Hex(const Bytes& bytes) {
    std::string out;
    for (const uint8_t byte : bytes) out += "0123456789abcdef"[byte >> 4], out += "0123456789abcdef"[byte & 15];
    return out;
}

// A client's copy of an engine's tree.
class CMirror : public CNfObjectServer {
public:
    ~CMirror() override { StopMaintenanceThread(); }
    bool IsMirror() override { return true; }
    bool IsLocalTree() override { return false; }

    void Rebuild(CNfBuilder& engine) {
        for (int i = 0; i < engine.GetInstanceCount(); ++i) {
            for (int c = 0; c < engine.GetCoreCount(i); ++c) NeedCoreDescriptor(i, c);
            *GetInstanceTitle(i) = *engine.GetInstanceTitle(i);
        }
        for (int i = 0; i < engine.GetParameterCount(); ++i) {
            auto parameter = CNfParameter::Create(&owner);
            const Bytes bytes = Describe(*engine.GetParameter(i));
            EXPECT_TRUE(NfReadParameter(bytes.data(), Size(bytes), *parameter, nullptr));
            AppendMirroredParameter(std::move(parameter));
        }
        for (int i = 0; i < GetParameterCount(); ++i) NfResolveReferences(*GetParameter(i), *this);
        for (int i = 0; i < engine.GetInstanceCount(); ++i) {
            for (int c = 0; c < engine.GetCoreCount(i); ++c) {
                const Bytes bytes = Write(*engine.FindCoreDescriptor(i, c));
                EXPECT_NE(NfReadCore(bytes.data(), Size(bytes), *this), nullptr);
            }
        }
        CompleteMirror();
        owner.Take();
    }

    CRecorder owner;
};

// A tree with everything that a descriptor can hold.
void DeclareAll(CNfBuilder& builder) {
    builder.usesVisualisation = false;
    CNfBuilderContext context;
    context.instance = context.core = 0;
    context.instanceTitle.first = "Inst 1";
    context.coreTitle.first = "FM";
    builder.SetContext(context);
    builder.SetGroupTitle(MakeTitle("Group|Grp"), "group");
    builder.SetSectionTitle(MakeTitle("Section"), "section");
    builder.SetParameterFlagBit(1, 0);

    const auto add = [&](const char* key) {
        auto p = CNfParameter::Create(nullptr);
        p->key = key;
        p->title = MakeTitle(key);
        return p;
    };
    auto gainOwner = add("gain");
    CNfParameter* const gain = gainOwner.get();
    gain->title = MakeTitle("Gain: %.01f dB|G: %.0f");
    gain->title.second = "Gn";
    gain->curve = 1;
    gain->SetQuiet(40);
    gain->auxBytes[0] = 9;
    gain->auxCount = 1;
    gain->colour = 0x112233;
    gain->AddValueTitle(0, MakeTitle("Gain: Off"));
    builder.AddParameter(std::move(gainOwner));

    auto modeOwner = add("mode");
    CNfParameter* const mode = modeOwner.get();
    mode->controlType = nfmultistring;
    mode->Set(NfFlag::StoreByIdentifier);
    CNfParameterMultistringItem alarm(MakeTitle("Bad"), -5, "bad");
    alarm.alarm = true;
    alarm.grayList.AddCondition(NfGray::Greater, gain, 30);
    mode->AddMultistringItem(MakeTitle("Good"), 0, "good");
    mode->AddMultistringItem(alarm);
    mode->AddAutoGrayCondition(NfGray::Equal, gain, 40);
    builder.AddParameter(std::move(modeOwner));
    builder.AddParameter(CNfParameter::ConstructLinked(nullptr, gain));

    auto coupler = add("coupler");
    coupler->title = MakeTitle("Target (coupled): %+.0f");
    coupler->InitAsCoupler(-50);
    coupler->AddGroupedParameter(gain);
    coupler->AddSecondGroupedParameter(mode);
    builder.AddParameter(std::move(coupler));

    auto name = add("name");
    name->controlType = nfedit;
    name->dataType = nfstring;
    name->SetQuiet(std::string("Studio \xE4"));
    name->optionText = "wide x=1";
    name->confirmText = "Sure?";
    name->helpId = "help";
    name->accessBits = 4;
    name->userMask = 2;
    builder.AddParameter(std::move(name));

    auto level = add("level");
    level->dataType = nffloat;
    level->scale = 10;
    level->offset = -3.5F;
    level->translation = "x .. '!'";
    builder.AddParameter(std::move(level));
    builder.Finalize();
    builder.StopMaintenanceThread();
}

TEST(Serialize, GoldenBytes) {
    CStringAbbr text = MakeTitle("In|I", "in", 7);
    const std::string plain =
        "59a207000000"
        "5aa200000000"
        "5b020300000069"
        "6e00"
        "580203000000496e00"
        "5802020000004900";
    EXPECT_EQ(Hex(Write(text)), plain);
    CNfTitle title = text;
    title.second = "2";
    EXPECT_EQ(Hex(Write(title)), plain +
                                     "5ce214000000"
                                     "59a200000000"
                                     "5aa200000000"
                                     "5802020000003200");

    CNfParameter p(nullptr);
    p.key = "a";
    p.dataType = nfi16;
    p.minValue = 100;
    p.maxValue = -1;
    p.scale = 2;
    p.SetQuiet(5);
    EXPECT_EQ(Hex(Describe(p)),
              "02a0ffffffff"
              "1700020000006100"
              "032000"
              "062003"
              "07a064000000"
              "08a0ffffffff"
              "0fa010000000"
              "0be00400000000000040"
              "0da005000000");

    CNfPresetManager manager(MakeTitle("M"));
    manager.id = 1;
    manager.extension = "amx";
    manager.sectionName = "core";
    manager.folder = "d:\\home\\core_presets\\";
    CNfPresetEntry entry;
    entry.name = "A";
    entry.isFactory = entry.accessDenied = true;
    manager.SetEntries({entry});
    EXPECT_EQ(Hex(Write(manager)),
              "c8a001000000"
              "1ae014000000"
              "59a200000000"
              "5aa200000000"
              "5802020000004d00"
              "cf0004000000616d7800"
              "d00005000000636f726500"
              "d1000d000000636f72655f7072657365747300"
              "dce02a000000"
              "ce00020000004100"
              "d3000100000000"
              "d4000100000000"
              "d5000100000000"
              "d7000100000000"
              "0fa005000000");

    CNfBuilder builder;
    builder.usesVisualisation = false;
    CNfCoreDescriptor core(builder, 1, 2);
    core.title.first = "FM";
    EXPECT_EQ(Hex(Write(core)),
              "04a001000000"
              "05a002000000"
              "1ae015000000"
              "59a200000000"
              "5aa200000000"
              "580203000000464d00"
              "c8a0ffffffff"
              "0fa032000000"
              "15a0ffffffff"
              "01a0ffffffff"
              "02a0ffffffff");

    CSerialize values;
    CNfParameterList list;
    list.Add(&p);
    values.Clear();
    NfWriteParameterValues(values, list);
    EXPECT_EQ(Hex(Bytes(values.GetWritten().begin(), values.GetWritten().end())),
              "cde00c000000"
              "02a0ffffffff"
              "0da005000000");

    CNfProductInfo info;
    info.version = "1.0";
    info.userNames = {MakeTitle("DJ")};
    EXPECT_EQ(Hex(Write(info)),
              "5de20c000000"
              "59a200000000"
              "5aa200000000"
              "5e020a000000486f7374204e616d6500"
              "5f0204000000312e3000"
              "64020100000000"
              "65020100000000"
              "69020100000000"
              "6a020400000078363400"
              "66e20c000000"
              "59a200000000"
              "5aa200000000"
              "67e215000000"
              "59a200000000"
              "5aa200000000"
              "580203000000444a00"
              "64a000000000"
              "65a000000000"
              "66a000000000"
              "bda200000000"
              "6ba00a000000"
              "6ca201000000"
              "6da200000000"
              "72a203000000"
              "73a208000000"
              "74a201000000"
              "75a208000000"
              "76a201000000"
              "77a21e000000"
              "79a203000000"
              "0fa000000000"
              "6ea2ffffffff"
              "6fa2ffffffff"
              "78a200000000"
              "70a200000000"
              "71a200000000");
}

TEST(Serialize, ProductInformationComesBack) {
    CNfProductInfo info, read;
    info.productName = MakeTitle("Corvex|Cx");
    info.hostName = "host";
    info.userNames = {MakeTitle("DJ"), MakeTitle("Guest")};
    info.flags = NfProduct::Service | NfProduct::HasMpxSet;
    info.displayOption2 = 3;
    info.headerOption = 250;
    info.audioOutBits = 0x80000001;
    const Bytes bytes = Write(info);
    ASSERT_TRUE(NfRead(bytes.data(), Size(bytes), read));
    EXPECT_EQ(Write(read), bytes);
    EXPECT_EQ(read.headerOption, 250);
    EXPECT_EQ(read.audioOutBits, 0x80000001);
}

// The client's tree is the engine's: each descriptor that it would write is the one that it was given.
TEST(Serialize, MirrorIsTheSameTree) {
    CNfBuilder engine;
    DeclareAll(engine);
    CMirror mirror;
    mirror.Rebuild(engine);
    for (int i = 0; i < engine.GetParameterCount(); ++i) {
        EXPECT_EQ(Hex(Describe(*mirror.GetParameter(i))), Hex(Describe(*engine.GetParameter(i))))
            << engine.GetParameter(i)->key;
    }
    CNfParameter* const gain = mirror.FindParameterByPath("/i0/c0/gain");
    CNfParameter* const mode = mirror.FindParameterByLookupName("/inst 1/fm/mode");
    ASSERT_TRUE(gain && mode);
    EXPECT_EQ(mirror.GetParameter(2)->GetLinkMaster(), gain);
    EXPECT_THAT(mirror.GetParameter(3)->members, ElementsAre(gain));
    EXPECT_THAT(mirror.GetParameter(3)->members2, ElementsAre(mode));
    EXPECT_TRUE(mode->IsGrayed());
    EXPECT_TRUE(mode->GetMultistringItem(1)->grayed);
    EXPECT_TRUE(mode->GetMultistringItem(1)->alarm);
    gain->SetValue(nullptr, 10);
    EXPECT_FALSE(mode->IsGrayed());
    EXPECT_FALSE(mode->GetMultistringItem(1)->grayed);
    EXPECT_EQ(mirror.GetParameter(5)->GetDisplayText().Get(0), "0!");
}

// A client offers the tags of the presets that the engine lists.
TEST(Serialize, PresetListsReachTheTagFilter) {
    CNfPresetManager onEngine(MakeTitle("Presets"));
    onEngine.id = 0;
    CNfPresetEntry rock, jazz;
    rock.name = "A";
    rock.tags = "Hard Rock, Loud";
    jazz.name = "B";
    jazz.tags = "Jazz";
    jazz.isFactory = true;
    onEngine.SetEntries({rock, jazz});

    struct CClientTree : CMirror {
        CClientTree() {
            CNfPresetManager* const manager = presetManagers_.Add(std::make_unique<CNfPresetManager>());
            manager->tree = this;
            CNfCoreDescriptor& core = NeedCoreDescriptor(0, 0);
            core.manager = manager;
            core.flags |= CNfCoreDescriptor::TagFilter;
            auto name = CNfParameter::Create(&owner);
            name->key = "presetname";
            name->instance = name->core = 0;
            AppendMirroredParameter(std::move(name));
            CompleteMirror();
        }
    } client;
    CNfPresetManager& manager = *client.GetPresetManagers().GetItem(0);
    const Bytes bytes = Write(onEngine);
    ASSERT_TRUE(NfRead(bytes.data(), Size(bytes), manager));
    EXPECT_EQ(Write(manager), bytes);
    manager.Notify(nullptr, CNfPresetManagerCallback::ListChanged);
    CNfCoreDescriptor& core = *client.FindCoreDescriptor(0, 0);
    EXPECT_EQ(core.tagFilter->GetMultistringItemCount(), 7);
    EXPECT_TRUE(core.PresetMatchesTagFilter(jazz));
    for (const auto& [tag, matchesRock] :
         {std::pair("hard_rock", true), {"jazz", false}, {"user", true}, {"factory", false}}) {
        core.tagFilter->SetValueText(nullptr, tag);
        EXPECT_EQ(core.PresetMatchesTagFilter(rock), matchesRock) << tag;
        EXPECT_EQ(core.PresetMatchesTagFilter(jazz), !matchesRock) << tag;
    }
}

TEST(Serialize, DamagedDescriptorsChangeNothing) {
    CNfBuilder engine;
    DeclareAll(engine);
    CMirror mirror;
    mirror.Rebuild(engine);
    for (int i = 0; i < mirror.GetParameterCount(); ++i) {
        CNfParameter& p = *mirror.GetParameter(i);
        const Bytes bytes = Describe(p);
        for (int cut = 1; cut < Size(bytes); ++cut) {
            CNfParameter fresh(nullptr);
            // Cut between two items it is whole, only shorter.
            (void)NfReadParameter(bytes.data(), cut, fresh, nullptr);
            Bytes changed = bytes;
            changed[static_cast<size_t>(cut)] ^= 0xFF;
            (void)NfReadParameter(changed.data(), Size(changed), fresh, nullptr);
            fresh.Finalize();
            CStringAbbr title;
            fresh.GetTitleWithValue(title);
            (void)Describe(fresh);
        }
        Bytes half(bytes.begin(), bytes.end() - 1);
        EXPECT_FALSE(NfReadParameter(half.data(), Size(half), p, nullptr));
        const Bytes other = Describe(*mirror.GetParameter((i + 1) % mirror.GetParameterCount()));
        EXPECT_FALSE(NfReadParameter(other.data(), Size(other), p, nullptr));  // of another index
        EXPECT_EQ(Describe(p), bytes);
        EXPECT_THAT(mirror.owner.Take(), IsEmpty());
    }
}

// When the engine shows a hidden value again, a client still has what it was shown instead. Nobody must hear of that as
// a change, or it would go back to the engine and be set there.
TEST(Serialize, ShownAgainIsNoChange) {
    CNfBuilder engine;
    DeclareAll(engine);
    CMirror mirror;
    mirror.Rebuild(engine);
    CNfParameter& gain = *mirror.GetParameter(0);
    CRecorder link;
    gain.AddCallback(&link);
    gain.SetProtected(true, &link);
    gain.SetProtected(false, &link);
    EXPECT_THAT(link.Take(), IsEmpty());
    EXPECT_THAT(mirror.owner.Take(), ElementsAre("12:gain", "12:gain_link", "12:gain", "12:gain_link"));
    gain.RemoveCallback(&link);
}

// Changes of a whole descriptor reach a client's watchers; an engine takes nothing but the value from a client.
TEST(Serialize, DescriptorsOfParametersThatExist) {
    CNfBuilder engine;
    DeclareAll(engine);
    CMirror mirror;
    mirror.Rebuild(engine);
    CNfParameter& gain = *engine.GetParameter(0);
    gain.maxValue = 500;
    gain.SetValue(nullptr, 450);
    const Bytes bytes = Describe(gain);
    ASSERT_TRUE(NfReadParameter(bytes.data(), Size(bytes), *mirror.GetParameter(0), nullptr));
    EXPECT_EQ(mirror.GetParameter(0)->GetValue(), 450);
    EXPECT_EQ(mirror.GetParameter(2)->maxValue, 500);  // the link too
    EXPECT_THAT(mirror.owner.Take(), ElementsAre("6:gain", "6:gain_link"));

    CNfParameter& mode = *engine.GetParameter(1);
    const std::vector<CNfParameterMultistringItem> others = {{MakeTitle("Fine"), 0, "fine"}};
    mode.UpdateMultiStringListTo(&others, nullptr);
    const Bytes modeBytes = Describe(mode);
    ASSERT_TRUE(NfReadParameter(modeBytes.data(), Size(modeBytes), *mirror.GetParameter(1), nullptr));
    EXPECT_EQ(mirror.GetParameter(1)->GetValueText(), "fine") << "the same number means another choice";

    CNfParameter& mirrored = *mirror.GetParameter(0);
    mirrored.maxValue = 1000;
    mirrored.key = "other";
    mirrored.SetValue(nullptr, 900);
    const Bytes back = Describe(mirrored);
    ASSERT_TRUE(NfReadParameter(back.data(), Size(back), gain, nullptr));
    EXPECT_EQ(gain.GetValue(), 500);
    EXPECT_EQ(gain.key, "gain");
    EXPECT_EQ(gain.maxValue, 500);
}

TEST(Serialize, ParametersOfAPreset) {
    CNfBuilder engine;
    DeclareAll(engine);
    CNfParameterList sent, read;
    for (const int index : {0, 1}) sent.Add(engine.GetParameter(index));
    CSerialize values;
    NfWriteParameterValues(values, sent);
    const auto readAll = [&] {
        return NfForEachItem(values.GetWritten(), [&](const CSerialize& in) {
            const auto entry = in.GetBlob();
            return NfReadParameterValues(entry.data(), static_cast<int>(entry.size()), &engine, read);
        });
    };
    EXPECT_TRUE(readAll());
    EXPECT_EQ(read.GetItem(1), engine.GetParameter(1));
    engine.GetParameter(1)->index = 4711;
    values.Clear();
    NfWriteParameterValues(values, sent);
    EXPECT_FALSE(readAll());
}

}  // namespace
