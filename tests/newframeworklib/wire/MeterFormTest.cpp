#include <climits>

#include <gtest/gtest.h>

#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/vis/NfGradient.h"
#include "newframeworklib/vis/meters/NfMeterData.h"
#include "newframeworklib/wire/NfMeterForm.h"
#include "nfcommonlib/data/encodings/Serialize.h"

namespace {

using Bytes = std::vector<uint8_t>;

Bytes StartOf(const CNfMeterData& data) {
    CSerialize out;
    WriteMeterStart(out, data);
    return {out.GetWritten().begin(), out.GetWritten().end()};
}

Bytes UpdateOf(const CNfMeterData& now, const CNfMeterData& previous) {
    CSerialize out;
    WriteMeterUpdate(out, now, previous);
    return {out.GetWritten().begin(), out.GetWritten().end()};
}

template <class Extension>
Extension& ExtensionOf(CNfMeterDataItem& item) {
    return dynamic_cast<Extension&>(*item.GetOrCreateExt());
}

CNfMeterData MakeFrame() {
    CNfMeterData frame{.time = 20, .order = {1, 0}};
    frame.sources.resize(2);
    frame.sources[0].title = MakeTitle("Input|In");
    frame.sources[0].plusSign = true;
    for (const uint16_t kind : {uint16_t{kNfMeterLevel}, uint16_t{kNfMeterText}, uint16_t{0x4100}}) {
        frame.sources[1].items.emplace_back().kind = kind;
    }
    ExtensionOf<CNfMeterDataItemExt_StringAbbr>(frame.sources[1].items[1]).text = MakeTitle("OK");
    ExtensionOf<CNfMeterDataItemExt_DWORD>(frame.sources[1].items[2]).value = 0xA0FFA0;
    return frame;
}

TEST(MeterForm, UpdatesRebuildEveryFrame) {
    const std::function<void(CNfMeterData&)> kChanges[] = {
        [](CNfMeterData& f) { f.sources[1].items[0].value = 64000; },
        [](CNfMeterData& f) { ExtensionOf<CNfMeterDataItemExt_StringAbbr>(f.sources[1].items[1]).text = "Silence"; },
        [](CNfMeterData& f) { ExtensionOf<CNfMeterDataItemExt_DWORD>(f.sources[1].items[2]).value = 1; },
        [](CNfMeterData& f) { f.order = {0}; },
        [](CNfMeterData& f) { f.sources[0].name = "renamed"; },
        [](CNfMeterData& f) { f.sources.pop_back(); },
    };
    CNfMeterData frame = MakeFrame(), copy;
    const Bytes start = StartOf(frame);
    ASSERT_TRUE(ReadMeterStart(start.data(), static_cast<int>(start.size()), copy));
    EXPECT_EQ(UpdateOf(frame, copy), (Bytes{0x95, 0xA1, 20, 0, 0, 0}));
    for (const auto& change : kChanges) {
        const CNfMeterData previous = frame;
        change(frame);
        const Bytes update = UpdateOf(frame, previous);
        ASSERT_TRUE(ReadMeterUpdate(update.data(), static_cast<int>(update.size()), copy));
        EXPECT_EQ(StartOf(copy), StartOf(frame)) << &change - kChanges;
    }
}

// Shares that cancel out would make one meter wider than any screen, and the others overflow when they are drawn.
TEST(MeterForm, AbsurdSharesAndColourLevelsAreLimited) {
    CNfMeterData frame = MakeFrame(), copy;
    frame.sources[0].sizeShare = frame.sources[1].gapShare = INT_MAX;
    frame.sources[1].sizeShare = frame.sources[0].gapShare = 1 - INT_MAX;
    const Bytes start = StartOf(frame);
    ASSERT_TRUE(ReadMeterStart(start.data(), static_cast<int>(start.size()), copy));
    for (const CNfMeterSource& source : copy.sources) {
        for (const int share : {source.sizeShare, source.gapShare}) EXPECT_TRUE(share >= 0 && share <= 10000) << share;
    }

    CNfGradient gradient{{.quantisationLevels = INT_MAX}, {}};
    CSerialize form;
    NfWrite(form, gradient);
    ASSERT_TRUE(NfRead(form.GetWritten().data(), static_cast<int>(form.GetWritten().size()), gradient));
    EXPECT_EQ(gradient.quantisationLevels, 256);
}

TEST(MeterForm, IndexesOutsideTheFrameAreRefused) {
    const CNfMeterData before = MakeFrame();
    CNfMeterData louder = before, reordered = before, empty;
    louder.sources[1].items[0].value = 1;
    reordered.order = {1};
    for (const Bytes& update : {UpdateOf(louder, before), UpdateOf(reordered, before)}) {
        EXPECT_FALSE(ReadMeterUpdate(update.data(), static_cast<int>(update.size()), empty));
    }
}

}  // namespace
