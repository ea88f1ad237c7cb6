#include <cmath>
#include <random>
#include <stdexcept>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "newframeworklib/vis/graph/NfVisGraph.h"
#include "newframeworklib/vis/graph/NfVisGraphMgr.h"
#include "nfcommonlib/data/encodings/Serialize.h"

using testing::ElementsAre;
using testing::IsEmpty;
using Request = CNfVisGraph_DataRequest;

namespace {

constexpr int kLength = 4096;
constexpr int16_t kGap = GraphRenderRequest::kGap;
constexpr double kFault = -1e9;  // a value for which the source throws

// One trace with a ring of 4096 seconds. Codes are the values, and code 30000 is the top of a view.
class Graph : public testing::Test, CNfVisGraphSource, CNfVisGraph_DataRequest_Handler {
protected:
    Graph() {
        tree.usesVisualisation = false;
        tree.SetContext({MakeTitle("Unit"), MakeTitle("Input/Output|I/O"), {}, 0, 0});
        enable =
            tree.AddParameter(NfMakeParameter({.key = "log", .title = "Logging", .control = nftoggle, .value = 1}));
        graph.SetTimeBase(clock.GetIndex());
        graph.SetHistory(kLength, 4);
        graph.SetRanges(0, 30000, 0, 65535);
        graph.AddLabelRow({0, 1000, 30000, "fine"});
        graph.AddLabelRow({0, 10000, 40000, "%.0f%% %s%n"});
        graph.SetEnableKey("/i0/c0/log");
        graph.AddTrace("level", MakeTitle("Level"), this);
        tree.Finalize();
    }
    ~Graph() override { platform::SetTickOffsetForTest(0); }

    void Store(int64_t tick, uint16_t code, int64_t utc = 0) {
        clock.SetStamps(tick, utc, utc + 36'000'000'000);
        graph.StoreTick(&code, &clock);
    }
    GraphRenderRequest View(GraphRenderRequest view) {
        columns.assign(static_cast<size_t>(view.plotWidth), 7);
        view.columns = columns.data();
        graph.PrepareView(view);
        return view;
    }
    std::vector<Request> RequestsFor(const GraphRenderRequest& view) {
        graph.SetRequestHandler(this);
        requests_.clear();
        View(view);
        return requests_;
    }

    CNfBuilder tree;
    CNfVisGraph_TimeBase& clock = *tree.GetVisGraphMgr().AddTimeBase(1000);
    CNfVisGraph& graph = static_cast<CNfVisGraph&>(*tree.AddVis(std::make_unique<CNfVisGraph>(MakeTitle("Graph"))));
    CNfParameter* enable = nullptr;
    double value = 0;
    std::vector<int16_t> columns;

private:
    double GetGraphValue(CNfVisGraph*, int) override {
        return value != kFault ? value : throw std::runtime_error("no reading");
    }
    void RequestData(const Request& request) override { requests_.push_back(request); }
    std::vector<Request> requests_;
};

TEST_F(Graph, CollectsOnTimeAndMakesUpOnlyForShortPauses) {
    const uint32_t start = 0xFFFFF000;  // the object time wraps meanwhile
    const struct {
        uint32_t atMs;
        double value;
        int counter;
        uint16_t code;
    } kSteps[] = {{0, 1, 0, kNfGraphMissing},
                  {999, 1, 0, kNfGraphMissing},
                  {1090, 12.6, 1, 13},
                  {2000, -5, 2, 0},
                  {7500, 1e9, 7, kNfGraphMaxValue},
                  {60000, NAN, 8, kNfGraphNoValue},
                  {60999, 1, 8, kNfGraphNoValue},
                  {61000, 1, 9, 1},
                  {62000, kFault, 10, kNfGraphNoValue},
                  {63000, 2, 11, 2}};
    for (const auto& step : kSteps) {
        value = step.value;
        clock.Advance(start + step.atMs);
        EXPECT_EQ(clock.GetCounter(), step.counter) << step.atMs;
        EXPECT_THAT(graph.GetCurrentValues(), ElementsAre(step.code)) << step.atMs;
    }
    std::vector<uint16_t> codes;
    EXPECT_TRUE(graph.ReadHistory({.first = 9, .end = 12}, codes));
    EXPECT_THAT(codes, ElementsAre(1, kNfGraphNoValue, 2)) << "a fault costs its own tick alone";
    enable->SetRaw(0);
    clock.Advance(start + 64000);
    EXPECT_THAT(graph.GetCurrentValues(), ElementsAre(kNfGraphNoValue));
    EXPECT_EQ(graph.GetDisabledText().GetLongestText(), "Data collection disabled.\nEnable Input/Output - Logging");
    EXPECT_EQ(graph.GetDisabledText().GetShortest(), "Data collection disabled.\nI/O - Logging");
}

// Against a plain list of everything that was stored, before and after the rings have wrapped.
TEST_F(Graph, EveryColumnShowsTheLargestValueOfItsSpan) {
    std::minstd_rand random(1);
    const auto below = [&](int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); };
    std::vector<int> all = {0};
    int drawn = 0;
    for (int newest = 1; newest < 3 * kLength; ++newest) {
        all.push_back(below(2000) == 0 ? kNfGraphNoValue : below(30000));
        Store(newest, static_cast<uint16_t>(all.back()));
        if (below(4) > 0) continue;
        const int width = 1 + below(60), samples = width + below(below(2) ? 500 : 5000);
        const float history = below(2) ? 0.0F : static_cast<float>(below(5)) / 4;
        View({.plotWidth = width, .samples = samples, .plotHeight = 30000, .history = history});

        const int first =
            newest - samples - static_cast<int>(std::floor((std::min(newest, kLength) - samples - 1.0) * history));
        int group = 512;
        while (group > samples / width) group /= 8;
        for (int column = 0; column < width; ++column) {
            const int from = first + column * samples / width,
                      end = (first + (column + 1) * samples / width) / group * group;
            const int begin = from / group * group,
                      oldest = std::max((newest + 1) / group * group - kLength, group > 1 ? 0 : 1);
            const bool isStored = from >= 0 && begin >= oldest && end <= newest + 1;
            const int largest = isStored ? *std::max_element(&all[0] + begin, &all[0] + end) : kNfGraphNoValue;
            ASSERT_EQ(columns[static_cast<size_t>(column)], largest == kNfGraphNoValue ? kGap : 30000 - largest)
                << newest << " " << width << " " << samples << " " << history << " " << column;
            drawn += largest != kNfGraphNoValue;
        }
    }
    EXPECT_GT(drawn, 50000);
    View({.plotWidth = 3, .samples = 2, .plotHeight = 100});
    EXPECT_THAT(columns, ElementsAre(kGap, kGap, kGap));
}

TEST_F(Graph, AsksOnceForWhatItMissedAndAgainWhenNoAnswerComes) {
    for (int tick = kLength + 100; tick <= kLength + 200; ++tick) Store(tick, 15000);
    const GraphRenderRequest view{.plotWidth = 300, .samples = 300, .plotHeight = 100};
    const Request beforeWrap{0, 0, kLength - 132, kLength}, afterWrap{0, 0, 0, 132};
    EXPECT_THAT(RequestsFor(view), ElementsAre(beforeWrap, afterWrap));
    EXPECT_THAT(RequestsFor(view), IsEmpty());
    EXPECT_EQ(columns[199], kGap);
    EXPECT_EQ(columns[200], 50) << "values inside the margin stay";

    std::vector<uint16_t> codes(132, 30000);
    codes[0] = kNfGraphMissing;
    EXPECT_FALSE(graph.DeliverHistory({0, 0, 0, 131}, codes));
    EXPECT_FALSE(graph.DeliverHistory({0, 0, kLength - 131, kLength + 1}, codes));
    EXPECT_FALSE(graph.DeliverHistory({0, 4, 0, 132}, codes));
    EXPECT_TRUE(graph.DeliverHistory(afterWrap, codes));
    platform::SetTickOffsetForTest(20000);
    EXPECT_THAT(RequestsFor(view), ElementsAre(Request{0, 0, kLength - 132, kLength}, Request{0, 0, 0, 32}));
    EXPECT_EQ(columns[100], kGap);
    EXPECT_EQ(columns[199], 0);

    // The group in which it joined is not known whole.
    EXPECT_THAT(RequestsFor({.plotWidth = 12, .samples = 100}),
                ElementsAre(Request{0, 1, 492, 512}, Request{0, 1, 0, 25}));
}

TEST_F(Graph, LabelsAndGradientFollowTheView) {
    graph.SetGradient({{}, {{0x00C000, 0}, {0xFFC020, 1000}}});
    const GraphRenderRequest view = View({.plotHeight = 300, .zoom = 1.2F, .center = 0.75F});
    EXPECT_THAT(view.rows, ElementsAre(NfGraphLabel{300, "10000% %s%n"}, NfGraphLabel{180, "20000% %s%n"},
                                       NfGraphLabel{60, "30000% %s%n"}));
    EXPECT_EQ(view.gradient.stopCount, 2);
    EXPECT_EQ(view.gradient.stops[0], (NfGradientStop{0x00C000, -400}));
    EXPECT_EQ(view.gradient.stops[1], (NfGradientStop{0xFFC020, 800}));
}

TEST_F(Graph, TimeLabelsFallOnWholeSteps) {
    Store(1, 0, platform::SystemTimeToFileTime({.year = 2024, .month = 3, .day = 5, .hour = 0, .minute = 10}));
    const struct {
        int mode, seconds, maxLabels;
        std::vector<NfGraphLabel> labels;
    } kCases[] = {
        {kNfGraphRelativeTime, 750, 3, {{100, "0:00"}, {60, "-0:05"}, {20, "-0:10"}}},
        {kNfGraphRelativeTime, 200'000, 2, {{100, ""}, {57, "-1d "}, {14, "-2d "}}},
        {kNfGraphUtc, 2000, 2, {{70, "00:00\nTue\n"}, {25, "23:45\nMon\n"}}},
        {kNfGraphRemoteTime, 2000, 2, {{70, "01:00\n"}, {25, "00:45\n"}}},
        {kNfGraphUtc, 600 + 6 * 86400 + 1, 1, {{83, "03-04\n"}, {50, "03-02\n"}, {17, "02-29\n"}}},
    };
    for (const auto& c : kCases) {
        EXPECT_EQ(
            View({.plotWidth = 100, .samples = c.seconds, .maxTimeLabels = c.maxLabels, .timeMode = c.mode}).times,
            c.labels)
            << c.seconds;
    }
}

TEST(GraphDescriptor, RingsThatCannotBeAreRefused) {
    const struct {
        int length, levels, traces;
        bool isSound;
    } kCases[] = {{512, 4, 2, true}, {256, 4, 1, false}, {0, 1, 1, false}, {512, 0, 1, false}, {1 << 20, 2, 32, false}};
    for (const auto& c : kCases) {
        CNfVisGraph graph, copy;
        graph.SetHistory(c.length, c.levels);
        for (int i = 0; i < c.traces; ++i) graph.AddTrace("t", MakeTitle("T"), nullptr);
        CSerialize form;
        graph.WriteDescriptor(form);
        EXPECT_EQ(copy.ReadDescriptor(form.GetWritten().data(), static_cast<int>(form.GetWritten().size())), c.isSound)
            << c.length;
    }
}

}  // namespace

void PrintTo(const NfGraphLabel& label, std::ostream* out) {
    *out << label.position << " " << label.text;
}
