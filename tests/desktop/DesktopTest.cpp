#include <string>
#include <vector>

#include <gmock/gmock.h>

#include "desktop/idle/SimulatedDesktop.h"

using namespace platform;
using testing::ElementsAre;

TEST(EventLoop, RunsPostedTasksThenInputThenTimers) {
    CSimulatedDesktop desktop;
    std::string order;
    const auto window = desktop.CreateWindow({.rect = {0, 0, 10, 10}, .onEvent = [&](auto&) { order += "input "; }});
    desktop.StartTimer(5, [&] { order += "timer "; });
    desktop.Post([&] { order += "first "; });
    desktop.Post([&] { order += "second "; });
    SetTickOffsetForTest(17);  // three ticks late, of which one is made up for
    desktop.GetWindow(window->GetId())->RequestClose();
    EXPECT_EQ(order, "first second input timer ");
}

TEST(EventLoop, TimersKeepTheirBeatAndNeverTickOnceStopped) {
    CSimulatedDesktop desktop;
    const TickMs start = TickCount();
    std::vector<uint32_t> ticks;
    CEventLoop::TimerId doomed = 0;
    desktop.StartTimer(30, [&] {
        ticks.push_back(TickCount() - start);
        desktop.StopTimer(doomed);
    });
    doomed = desktop.StartTimer(30, [] { ADD_FAILURE() << "due in the same pass, but stopped"; });
    desktop.Advance(119);
    EXPECT_THAT(ticks, ElementsAre(30, 60, 90));
    EXPECT_EQ(TickCount() - start, 119u);
}

TEST(EventLoop, AnInnerLoopGoesOnInOrderAndQuitEndsAll) {
    CSimulatedDesktop desktop;
    std::string order;
    desktop.Post([&] {
        order += "box ";
        EXPECT_FALSE(desktop.RunUntil([] { return false; }));
        order += "closed";
    });
    desktop.Post([&] { order += "next "; });
    desktop.After(1000, [&] { desktop.Quit(7); });
    EXPECT_EQ(desktop.Run(), 7);
    EXPECT_EQ(order, "box next closed");
}

TEST(DesktopWindow, ShowsOnlyWhatWasPresentedAndEachPixelOnce) {
    CSimulatedDesktop desktop;
    const auto window = desktop.CreateWindow({.rect = {100, 100, 20, 10}});
    window->Show(true);
    desktop.RunPending();
    CSimulatedWindow& shown = *desktop.GetWindow(window->GetId());
    shown.flushedPixels = 0;

    const std::vector<uint32_t> picture(8 * 8, 0x123456);
    window->Present(picture, {8, 8}, {0, 0, 2, 2}, {17, 1});
    window->Present(picture, {8, 8}, {0, 0, 50, 50}, {16, -4});  // over the edges of both, and around the first
    EXPECT_EQ(shown.flushedPixels, 0);
    desktop.RunPending();
    EXPECT_EQ(shown.flushedPixels, 4 * 4);
    EXPECT_THAT(desktop.TakeScreenshot({115, 103, 2, 2}).pixels,
                ElementsAre(0xFF000000, 0xFF123456, 0xFF000000, 0xFF000000));
}

TEST(Desktop, FindsTheNearestMonitor) {
    CSimulatedDesktop desktop;
    const Rect left = {0, 0, 1000, 800}, right = {1000, 100, 600, 400};
    desktop.SetMonitors({{left, left}, {right, right}});
    EXPECT_EQ(desktop.GetNearestMonitor(Rect{900, 200, 150, 100})->area, left);
    EXPECT_EQ(desktop.GetNearestMonitor(Rect{950, 200, 150, 100})->area, right);
    EXPECT_EQ(desktop.GetNearestMonitor(Point{1100, 790})->area, left);
    EXPECT_EQ(desktop.GetNearestMonitor(Point{5000, 790})->area, right);
    desktop.SetMonitors({});
    EXPECT_FALSE(desktop.GetNearestMonitor(Point{}));
}

TEST(Desktop, ConvertsTextsAtTheBorder) {
    CSimulatedDesktop desktop;
    EXPECT_TRUE(desktop.SetClipboardText("K\xF6ln\r\n\x80"));
    EXPECT_EQ(desktop.clipboardUtf8, "Köln\n€");
    desktop.clipboardUtf8 = "ö\na\r\nb";
    EXPECT_EQ(desktop.GetClipboardText(), "\xF6\r\na\r\nb");

    std::string typed;
    const auto onEvent = [&](const DesktopEvent& event) {
        if (event.kind == DesktopEvent::Kind::Character) typed += event.character;
    };
    const auto window = desktop.CreateWindow({.rect = {0, 0, 10, 10}, .onEvent = onEvent});
    window->Show(true);
    desktop.TypeText("ö");
    for (const int key : {int{kKeyReturn}, int{kKeyLeft}, int{kKeyControl}, int{'C'}}) desktop.PressKey(key);
    EXPECT_EQ(typed, "\xF6\r\x03");
    EXPECT_EQ(desktop.GetModifiers(), kControlBit);
    desktop.TypeText("1");  // with Ctrl still down
    desktop.ReleaseKey(kKeyControl);
    desktop.PressKey(kKeyAlt);
    desktop.TypeText("x");
    EXPECT_EQ(typed, "\xF6\r\x03");
    desktop.SwitchToOtherProgram();
    EXPECT_EQ(desktop.GetModifiers(), 0u);
}
