#include <random>

#include <gmock/gmock.h>

#include "nfguilib/bench/GuiBench.h"
#include "nfguilib/controls/UiControlBase.h"

using namespace nfgui;

namespace {

// Trees of controls whose handlers add, delete, hide and move each other, and now and then the whole window. It is the
// address sanitizer that finds most faults here.
class RandomTrees : public CGuiBench {
protected:
    struct CNode : CUiControlBase {
        explicit CNode(RandomTrees& bench) : test(bench) { ++test.liveNodes; }
        ~CNode() override { --test.liveNodes; }
        bool OnMessage(const WindowMessage& message) override {
            EXPECT_TRUE(IsCreated());
            if (message.code == GM_RBUTTONDOWN) test.lastPressed = {this, message.GetPosition()};
            if (message.code == GM_LBUTTONUP) SetCapture(false);
            Notify({CN_CLICKED});
            history.push_back(message.code);
            if (Redraw()) Present();
            return false;
        }
        RandomTrees& test;
        std::vector<int> history;
    };
    struct Frame {
        CPhysicalWindow window;
        CVirtualWindowManager manager;
    };

    int Random(int count) { return static_cast<int>(random() % count); }
    Rect RandomRect() { return {Random(90) - 10, Random(90) - 10, Random(120), Random(120)}; }
    CNode* RandomNode() { return nodes.empty() ? nullptr : nodes[Random(static_cast<int>(nodes.size()))].get(); }

    void OpenFrame() {
        frame = std::make_unique<Frame>();
        frame->manager.Create(
            {.size = {200, 200}, .physicalWindow = &frame->window, .owner = &owner, .redrawOnSize = true});
        frame->window.Create({.rect = {0, 0, 200, 200}});
    }

    void AddNode() {
        if (!frame) return;
        CNode* const parent = Random(3) ? RandomNode() : nullptr;
        auto node = std::make_unique<CNode>(*this);
        node->Create({{.manager = &frame->manager, .parent = parent, .rect = RandomRect()}, ControlKind::Other});
        if (node->IsCreated()) nodes.push_back(std::move(node));
    }

    void DeleteNode(size_t index) {
        const std::unique_ptr<CNode> doomed = std::move(nodes[index]);
        nodes.erase(nodes.begin() + static_cast<ptrdiff_t>(index));
    }

    void MakeMischief() {
        CNode* const node = RandomNode();
        if (isCalm || depth > 3 || !node) return;
        Rect rect = RandomRect();
        const std::function<void()> acts[] = {
            [&] { AddNode(); },
            [&] { DeleteNode(Random(static_cast<int>(nodes.size()))); },
            [&] { node->Destroy(); },
            [&] {
                node->Send({GM_SHOW, Random(4)});
            },
            [&] {
                node->Send({GM_DISABLE, Random(8) == 0});
            },
            [&] {
                node->Send({GM_SETRECT, 0, &rect});
            },
            [&] { node->Send({GM_REDRAW}); },
            [&] { node->SetFocus(); },
            [&] { node->SetCapture(Random(2)); },
            [&] { node->SetTimer(Random(3), 40 + Random(200)); },
            [&] { Advance(1); },  // an inner loop
            [&] { Random(60) == 0 ? (void)std::exchange(frame, nullptr) : AddNode(); },
        };
        ++depth;
        acts[Random(std::size(acts))]();
        --depth;
    }

    void UseAtRandom() {
        const std::function<void()> acts[] = {
            [&] {
                desktop.MoveMouse({Random(240), Random(240)});
            },
            [&] { GetMouseButtons() ? desktop.ReleaseMouse() : desktop.PressMouse(); },
            [&] { TurnWheel(1); },
            [&] { HitKey(kKeyTab); },
            [&] { Advance(Random(120)); },
            [&] {
                frame->window.SetRect({0, 0, 200 + Random(2), 200});
            },
        };
        acts[Random(std::size(acts))]();
    }

    // Without the lists: `nodes` is in the order of creation too.
    std::pair<CNode*, Point> SearchNaively(Point point) {
        CNode* found = nullptr;
        for (const auto& node : nodes) {
            if (node->GetParams().parent != found || !node->IsVisible() || !node->GetRect().Contains(point)) continue;
            if (node->IsDisabled()) return {};
            found = node.get();
            point = point - node->GetRect().Origin();
        }
        return {found, found ? point : Point{}};
    }

    std::minstd_rand random;
    bool isCalm = false;
    int depth = 0;
    int liveNodes = 0;
    std::pair<CNode*, Point> lastPressed;
    std::unique_ptr<Frame> frame;
    std::vector<std::unique_ptr<CNode>> nodes;
};

TEST_F(RandomTrees, SurviveTheirHandlersAndRouteLikeANaiveSearch) {
    random.seed(1 + GTEST_FLAG_GET(random_seed));
    owner.onNotify = [&](CControlNotify&) { return Random(3) == 0 && (MakeMischief(), true); };
    owner.onMessage = [&](const WindowMessage& message) {
        return message.code == GM_FOCUSCHANGED && (MakeMischief(), true);
    };
    int hits = 0;
    for (int round = 0; round < 400; ++round) {
        isCalm = true;
        if (!frame) OpenFrame();
        std::erase_if(nodes, [](const auto& node) { return !node->IsCreated(); });
        while (nodes.size() < 12) AddNode();
        while (nodes.size() > 30) DeleteNode(0);
        isCalm = false;
        for (int i = 0; i < 10 && frame; ++i) UseAtRandom();

        isCalm = true;
        if (!frame) continue;
        frame->manager.CancelCapture();
        if (GetMouseButtons()) desktop.ReleaseMouse();
        const Point point = {Random(200), Random(200)};
        lastPressed = {};
        desktop.MoveMouse(point);
        desktop.PressMouse(kRightButton);
        desktop.ReleaseMouse(kRightButton);
        ASSERT_EQ(lastPressed, SearchNaively(point)) << "round " << round;
        ASSERT_EQ(liveNodes, std::ssize(nodes));
        hits += lastPressed.first != nullptr;
        owner.messages.clear();
        owner.notifications.clear();
    }
    EXPECT_GT(hits, 50);
    owner.onMessage = nullptr;
}

}  // namespace
