#include <algorithm>
#include <memory>
#include <random>
#include <vector>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "newframeworklib/texts/NfTitle.h"
#include "newframeworklib/vis/meters/NfVisMeters.h"

namespace {

using testing::ElementsAre;

// An engine block with a level, its colour and a text.
struct CBlock : CNfMeterSourceCallback {
    void OnMeterRefresh(CNfVisMeters*, int phase) override {
        ++refreshes;
        if (phase != 0) level = 0;
    }
    void OnMeterItem(CNfMeterDataItemSource* item) override {
        if (item->kind == kNfMeterGradient + 1) item->value = isGrey ? kNfMeterGrey | 3 : 3;
    }
    void OnMeterVisibility(std::vector<CNfMeterVisibility>& list) override {
        ++questions;
        for (CNfMeterVisibility& entry : list) entry.shown = entry.desc->id != hiddenId;
    }
    uint16_t level = 0, colour = 0;
    CStringAbbr text;
    bool isGrey = false;
    int hiddenId = -1, refreshes = 0, questions = 0;
};

class MetersTest : public testing::Test {
protected:
    MetersTest() {
        for (int id = 0; id < 2; ++id) {
            auto meter = std::make_unique<CNfMeterSourceDesc>(&block_);
            meter->name = "meter" + std::to_string(id);
            meter->id = id;
            meter->AddDataItemSource(kNfMeterLevel, &block_.level);
            meter->AddDataItemSource(kNfMeterGradient, &block_.colour);
            meter->AddDataItemSource(720899);
            meter->AddDataItemSource(kNfMeterText, &block_.text);
            meters_.AddMeterItem(std::move(meter));
        }
    }
    void Tick(uint32_t time, uint16_t level) {
        block_.level = level;
        block_.colour = static_cast<uint16_t>(time % 7);
        meters_.OnVisTick(time);
    }
    uint16_t Shown(int item) const { return client_.data.sources[0].items[static_cast<size_t>(item)].value; }

    CBlock block_;
    CNfVisMeters meters_;
    CNfVisClientMeters client_;
};

TEST_F(MetersTest, WithoutAudioBarsAreEmptyAndGrey) {
    meters_.Finalize();
    for (const bool isAtRest : {true, false}) {
        meters_.SetAtRest(isAtRest);
        for (int i = 0; i < 2; ++i) Tick(7, 500);  // of which one is skipped
        ASSERT_TRUE(meters_.GetMeterData(&client_, 7));
        EXPECT_EQ(Shown(0), isAtRest ? 0 : 500);
        EXPECT_EQ(Shown(1), isAtRest ? kNfMeterGrey : 0);
    }
}

// However seldom and at whatever delay a reader comes, its readings together hold the peak of every frame, each once.
TEST_F(MetersTest, LateReaderGetsThePeaksOfWhatItSkipped) {
    meters_.fastSet = true;
    meters_.Finalize();
    constexpr int kFrames = 9000;            // more than twice round the ring
    constexpr uint32_t kFirst = 0xFFFFA000;  // object time wraps on the way
    std::minstd_rand random(1);
    std::vector<uint16_t> levels;
    int lastRead = -1, readings = 0;
    for (int i = 0; i < kFrames; ++i) {
        levels.push_back(static_cast<uint16_t>(random() % 64000));
        Tick(kFirst + static_cast<uint32_t>(i) * 10, levels.back());
        const int delay = 300 + i / 100;  // frames
        if (random() % 40 != 0 || i < delay) continue;
        const int wanted = i - delay;
        const bool isNew = meters_.GetMeterData(&client_, kFirst + static_cast<uint32_t>(wanted) * 10 + 5);
        ASSERT_EQ(isNew, wanted > lastRead) << i;
        if (!isNew) continue;
        const auto begin = levels.begin() + (lastRead < 0 ? wanted : lastRead + 1);
        ASSERT_EQ(Shown(0), *std::max_element(begin, levels.begin() + wanted + 1)) << i;
        ASSERT_EQ(Shown(1), (kFirst + static_cast<uint32_t>(wanted) * 10) % 7) << i;  // a colour is of that moment
        lastRead = wanted;
        ++readings;
    }
    EXPECT_GT(readings, 100);
}

TEST_F(MetersTest, EarlierTimeStartsAfresh) {
    meters_.Finalize();
    const std::vector<uint16_t> levels{100, 900, 200, 300};
    EXPECT_FALSE(meters_.GetMeterData(&client_, 1000));
    for (size_t i = 0; i < levels.size(); ++i) {
        Tick(static_cast<uint32_t>(1000 + 20 * i), levels[i]);
        meters_.OnVisTick(static_cast<uint32_t>(1010 + 20 * i));  // in between: skipped
    }
    EXPECT_EQ(block_.refreshes, 4);
    EXPECT_FALSE(meters_.GetMeterData(&client_, 999));
    EXPECT_TRUE(meters_.GetMeterData(&client_, 1060));
    EXPECT_EQ(Shown(0), 300);
    EXPECT_TRUE(meters_.GetMeterData(&client_, 1000));
    EXPECT_EQ(Shown(0), 100);
    EXPECT_TRUE(meters_.GetMeterData(&client_, 1060));
    EXPECT_EQ(Shown(0), 900);
    client_.ResetData();
    EXPECT_TRUE(meters_.GetMeterData(&client_, 1060));
    EXPECT_EQ(Shown(0), 300);
}

TEST_F(MetersTest, VisibilityGreyAndTextFollowTheirSource) {
    meters_.Finalize();
    Tick(1000, 1);
    ASSERT_TRUE(meters_.GetMeterData(&client_, 1000));
    EXPECT_TRUE(std::exchange(client_.sourcesChanged, false));
    EXPECT_THAT(client_.data.order, ElementsAre(0, 1));
    EXPECT_EQ(client_.data.sources[1].name, "meter1");
    EXPECT_EQ(Shown(2), 3);

    block_.hiddenId = 0;
    block_.isGrey = true;
    block_.text = MakeTitle("Rock|Rk");
    meters_.OnVisTick(1010);
    Tick(1020, 1);
    ASSERT_TRUE(meters_.GetMeterData(&client_, 1020));
    EXPECT_FALSE(client_.sourcesChanged);  // not published yet
    EXPECT_EQ(Shown(2), kNfMeterGrey | 3);
    const auto* const text =
        dynamic_cast<const CNfMeterDataItemExt_StringAbbr*>(client_.data.sources[0].items[3].GetExt());
    ASSERT_TRUE(text);
    EXPECT_EQ(text->text.Get(0), "Rock");

    meters_.PublishMeterData(&block_);
    for (const uint32_t time : {1030U, 1040U, 1050U, 1060U}) meters_.OnVisTick(time);
    EXPECT_EQ(block_.questions, 2);
    ASSERT_TRUE(meters_.GetMeterData(&client_, 1060));
    EXPECT_TRUE(std::exchange(client_.sourcesChanged, false));
    EXPECT_THAT(client_.data.order, ElementsAre(1));

    // The other end of the link rebuilds the same frames.
    CNfVisMeters mirror;
    mirror.Finalize();
    CNfMeterData frame;
    for (int i = 0; i < meters_.GetWritePosition(); ++i) {
        ASSERT_TRUE(meters_.CopyFrame(i, frame));
        mirror.AppendFrame(frame);
    }
    EXPECT_FALSE(meters_.CopyFrame(meters_.GetWritePosition(), frame));
    CNfVisClientMeters far;
    ASSERT_TRUE(mirror.GetMeterData(&far, 1030));
    EXPECT_THAT(far.data.order, ElementsAre(0, 1));
    EXPECT_EQ(far.data.sources[0].items[2].value, kNfMeterGrey | 3);
}

TEST(MeterItem, ShowsItsVariable) {
    int8_t small = -5;
    int16_t loudness = -640;
    uint8_t band = 200;
    int32_t large = 100000;
    float real = 12.9F;
    CNfMeterSourceDesc meter(nullptr);
    const auto read = [](CNfMeterDataItemSource* item) {
        item->ReadValue();
        return item->value;
    };
    EXPECT_EQ(read(meter.AddDataItemSource(1, &small)), 0xFFFB);
    EXPECT_EQ(read(meter.AddDataItemSource(1, &band)), 200);
    EXPECT_EQ(read(meter.AddDataItemSource(1, &large)), 32767);
    EXPECT_EQ(read(meter.AddDataItemSource(1, &real)), 12);
    const CNfMeterDataItemSource* const bottom = meter.AddDataItemSource(584424);
    EXPECT_EQ(bottom->kind, kNfMeterScaleBottom);
    EXPECT_EQ(static_cast<int16_t>(bottom->value), -5400);

    CNfMeterDataItemSource* const limiter = meter.AddDataItemSource(1, &loudness);
    limiter->SetScaling(640, -102.4F, 65536);
    EXPECT_EQ(read(limiter), 65535);
    loudness = 0;
    EXPECT_EQ(read(limiter), 0);

    uint16_t level = 1000;
    CNfMeterDataItemSource* const falling = meter.AddDataItemSource(1, &level);
    falling->decay = 0.975F;
    EXPECT_EQ(read(falling), 1000);
    level = 0;
    EXPECT_EQ(read(falling), 975);
}

TEST(MeterLayout, FirstGridThatFits) {
    CNfMeterLayoutGridManager manager;
    manager.grids.resize(3);
    manager.grids[0].maxRatio = 2.5F;
    manager.grids[0].minHeight = 90;
    manager.grids[1].displayUse = false;
    const auto find = [&](int width, int height, bool frontPanel) {
        return manager.FindGrid(width, height, frontPanel) - manager.grids.data();
    };
    EXPECT_EQ(find(200, 100, false), 0);
    EXPECT_EQ(find(200, 80, false), 2);
    EXPECT_EQ(find(400, 100, true), 1);
}

}  // namespace
