// Opens the front-panel menu on an engine and visits every item at every adjustment level, by keys alone. It prints the
// lines that had to be cut, and fails when Left does not lead back the way it came.
//
//     menu_walk [port=7300] [SizeX=244 SizeY=68 monoskin max_displays=1] [pictures=FOLDER] [change]
//
// With `change` it also moves each slider, switch, choice and coupler of the first instance, sees a second client get
// the value, and puts it back. So use an engine that is not on the air.

#include <algorithm>
#include <cstdio>
#include <map>
#include <set>

#include "desktop/sdl/SdlDesktop.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfdraw/idle/WritePNG.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/skins/Skins.h"
#include "nfguipages/window/tree/LevelPages.h"
#include "nfmenuguilib/items/parameters/NfMenuItemParameter.h"
#include "nfmenuguilib/window/MenuWindowParts.h"
#include "nfmenuguilib/window/NfMenuGuiWindow.h"
#include "nftcp/client/NfTcpClient.h"
#include "platform/system/CpuTimes.h"

namespace {

using namespace nfgui;

constexpr uint32_t kAnswerLimitMs = 5000;

class CWalk {
public:
    CWalk(CNfMenuGuiWindow& window, CNfTcpClient* witness, std::string pictureFolder)
        : window_(window),
          tree_(window.GetParts()->GetMenu().GetMenuTree()),
          witness_(witness),
          pictureFolder_(std::move(pictureFolder)) {}

    void WalkMenu(bool isInsideValue = false) {
        CNfMenuBase& menu = *tree_.GetCurrentMenu();
        if (!isInsideValue) SavePicture();
        for (int i = 0; i < menu.GetChildCount(); ++i) Hit(kKeyUp);
        for (const CNfMenuBase* last = nullptr; tree_.GetFocusedItem() != last; Hit(kKeyDown)) {
            last = tree_.GetFocusedItem();
            NoteCutLines();
            Visit(*tree_.GetFocusedItem());
        }
    }

    int Report() const {
        for (const std::string& line : cutLines_) std::printf("cut: %s\n", line.c_str());
        std::printf("%d lines, %zu of them cut; %d menus\n", lineCount_, cutLines_.size(), menuCount_);
        for (const auto& [kind, count] : changed_)
            std::printf("%d of kind %s changed the engine's value\n", count, kind.c_str());
        std::printf("A key takes %.2f ms of CPU on average, and %.1f at most\n", keyMs_ / keyCount_, longestKeyMs_);
        return failures_;
    }

private:
    void Hit(int key) {
        const double startMs = platform::ProcessCpuTimeUs() / 1e3;
        window_.Send({GM_KEYDOWN, key});
        const double ms = platform::ProcessCpuTimeUs() / 1e3 - startMs;
        keyMs_ += ms;
        longestKeyMs_ = std::max(longestKeyMs_, ms);
        ++keyCount_;
        Desktop().RunPending();
    }

    std::string GetPath() const {
        std::string path;
        for (const CNfMenuBase* const menu : GetMenuPath(tree_.GetCurrentMenu())) path += "/" + menu->GetTitle().Get(0);
        return path;
    }

    void Fail(const std::string& what) {
        std::printf("FAILED in %s: %s\n", GetPath().c_str(), what.c_str());
        ++failures_;
    }

    void Visit(CNfMenuBase& item) {
        ++lineCount_;
        const auto* const value = dynamic_cast<CNfMenuItemParameter*>(&item);
        if (value && witness_ && !value->IsInactive()) Change(value->GetParameter());
        if (!item.IsSubMenu() || (item.IsShared() && !visitedShared_.insert(&item).second)) return;

        const CNfMenuBase* const from = tree_.GetCurrentMenu();
        Hit(kKeyRight);
        ++menuCount_;
        if (tree_.GetFocusedItem() && !tree_.GetFocusedItem()->MenuHandlesKey(MenuKey::Left)) {
            tree_.GoBack(item);  // a keyboard, where Left deletes
        } else {
            WalkMenu(value != nullptr);
            Hit(kKeyLeft);
        }
        if (tree_.GetCurrentMenu() != from || tree_.GetFocusedItem() != &item) Fail("Left has led elsewhere");
    }

    void Change(CNfParameter& parameter) {
        const int kind = parameter.controlType;
        if (kind == nfcoupler) return MoveCoupler(parameter);
        if (parameter.instance != 0 || kind > nfmultistring || parameter.Has(NfFlag::ReadOnly)) return;
        if (!changedOnce_.insert(&parameter).second) return;
        if (&parameter == witness_->FindCoreDescriptor(0, parameter.core)->adjustmentLevel) return;
        if (parameter.key == "pp_protected") return;  // the engine refuses it without a password
        if (witness_->GetState() != NfTcpLinkState::Connected || Desktop().GetExitCode()) return;
        const int32_t before = parameter.GetValue();
        Hit(kind == nftoggle ? kKeyRight : kKeyPageDown);
        if (parameter.GetValue() == before) Hit(kKeyPageUp);
        const int32_t after = parameter.GetValue();
        if (after == before)
            return static_cast<void>(std::printf("no other value: %s\n", parameter.GetLookupName().c_str()));

        const bool hasArrived = AwaitWitness(parameter, after);
        parameter.SetValue(nullptr, before, NF_CLIENT);
        if (!hasArrived || !AwaitWitness(parameter, before)) return Fail(parameter.key + " has not reached the engine");
        ++changed_[parameter.GetControlTypeName()];
    }

    // Two steps to a side where its last member has room, and back.
    void MoveCoupler(CNfParameter& coupler) {
        if (coupler.members.empty() || !changedOnce_.insert(&coupler).second) return;
        const CNfParameter& member = *coupler.members.back();  // the first may be the coupler itself
        const int32_t before = member.GetValue();
        const int steps = before + 2 <= std::max<int32_t>(member.minValue, member.maxValue) ? 2 : -2;
        const int turn = coupler.maxValue < coupler.minValue ? -steps : steps;
        tree_.OnKnobTurn(turn, false);
        const bool hasArrived = AwaitWitness(member, before + steps);
        tree_.OnKnobTurn(-turn, false);
        if (!hasArrived || !AwaitWitness(member, before)) return Fail(coupler.key + " has not moved " + member.key);
        ++changed_[coupler.GetControlTypeName()];
    }

    bool AwaitWitness(const CNfParameter& parameter, int32_t value) const {
        const CNfParameter& seen = *witness_->GetParameter(parameter.index);
        return Desktop().RunUntil([&] { return seen.GetValue() == value; }, kAnswerLimitMs);
    }

    void NoteCutLines() {
        CNfMenuDisplay& display = window_.GetParts()->GetMenu().GetDisplay();
        for (int i = 0; i < display.GetLineCount(); ++i) {
            if (const std::string& text = display.GetLine(i)->GetCutText(); !text.empty()) cutLines_.insert(text);
        }
    }

    void SavePicture() {
        if (pictureFolder_.empty()) return;
        Desktop().RunUntil([] { return false; }, 50);  // for the values that only watchers get
        const std::string name = FormatString("/%03d%s.png", ++pictureCount_, MakeSafeFileName(GetPath()).c_str());
        const auto result = nfdraw::CWritePNG::Write(pictureFolder_ + name, *window_.GetPhysicalWindow().GetBitmap());
        if (result != nfdraw::CWritePNG::Result::Written) Fail("cannot write " + name);
    }

    CNfMenuGuiWindow& window_;
    CNfMenu& tree_;
    CNfTcpClient* const witness_;
    const std::string pictureFolder_;
    std::set<const void*> visitedShared_, changedOnce_;
    std::set<std::string> cutLines_;
    std::map<std::string, int> changed_;
    int lineCount_ = 0, menuCount_ = 0, pictureCount_ = 0, keyCount_ = 0, failures_ = 0;
    double keyMs_ = 0, longestKeyMs_ = 0;
};

// False when no core has that level.
bool SelectLevel(CNfTcpClient& client, int level) {
    bool isOffered = level == 0;
    for (int core = 0; core < client.GetCoreCount(0); ++core) {
        const CNfCoreDescriptor* const descriptor = client.FindCoreDescriptor(0, core);
        if (!descriptor || !descriptor->adjustmentLevel || level > GetHighestLevel(descriptor->adjustmentLevel))
            continue;
        descriptor->adjustmentLevel->SetValue(nullptr, level, NF_CLIENT);
        isOffered = true;
    }
    Desktop().RunUntil([] { return false; }, 300);
    return isOffered;
}

}  // namespace

int main(int argc, char** argv) {
    const std::string options = JoinCommandLine({argv + 1, argv + argc});
    std::string error;
    const auto desktop = platform::OpenDesktop(error);
    if (!desktop) return std::printf("%s\n", error.c_str()), 1;
    const CGuiSession session(*desktop);
    ApplyGuiOptions(options);
    SetSkinChoice({.monochrome = HasOption(options, "monoskin")});

    CNfTcpClient client, witness;
    for (CNfTcpClient* const each : {&client, &witness}) {
        each->Connect({.port = GetOptionInt(options, "port", kNfTcpDefaultPort)});
        while (IsUnderWay(each->CheckHandshakeTimeout())) platform::SleepMs(10);
        if (each->GetState() != NfTcpLinkState::Connected) return std::printf("%s\n", each->GetErrorText().c_str()), 1;
    }

    CVirtualPreset_file settings;
    CVoDivWindowParams params{.client = &client, .settings = &settings};
    params.fakeFrontPanel = true;
    params.maxDisplays = GetOptionInt(options, "max_displays", 0);
    CNfMenuGuiWindow window(options);
    if (!window.Create(params)) return 1;

    CWalk walk(window, HasOption(options, "change") ? &witness : nullptr, GetOptionString(options, "pictures"));
    for (int level = 0; SelectLevel(client, level); ++level) walk.WalkMenu();
    for (CNfTcpClient* const each : {&client, &witness}) {
        if (each->GetState() != NfTcpLinkState::Connected) return std::printf("%s\n", each->GetErrorText().c_str()), 1;
    }
    return walk.Report() == 0 && !Desktop().GetExitCode() ? 0 : 1;
}
