#pragma once

#include <gmock/gmock.h>

#include "nfguilib/bench/GuiBench.h"

// A physical window whose codes go straight to the owner.
class CWindowBench : public nfgui::CGuiBench {
protected:
    void Open(nfgui::CPhysicalWindowParams params = {}) {
        if (params.rect.IsEmpty()) params.rect = kWindowRect;
        window.SetMessageCallback(&owner);
        ASSERT_TRUE(window.Create(params));
        desktop.RunPending();
        owner.messages.clear();
    }

    // With a panel of 30 pixels at the bottom of the first.
    void UseTwoMonitors() { desktop.SetMonitors({{kFirst, kFirstWork}, {kSecond, kSecond}}); }

    static constexpr nfgui::Rect kFirst = {0, 0, 1280, 800};
    static constexpr nfgui::Rect kFirstWork = {0, 0, 1280, 770};
    static constexpr nfgui::Rect kSecond = {1280, 0, 1024, 768};
};
