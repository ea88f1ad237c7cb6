// Opens Farview's main window on an engine and walks through every page of every core and adjustment level. It tells
// how long each took to appear.
//
//     page_walk [port=7300] [width=1280] [height=800] [touch] [pictures=FOLDER] [seconds=N] [storm=CHANGES_PER_SECOND]
//     page_walk where=KEY     only prints the centre of that item on the first page, for scripts that click
//     page_walk help          asks for help all over each page, and prints the answers that lack a text
//
// With `seconds` it goes round for that long. With `storm` a second client moves the engine's sliders meanwhile, so
// use an engine that is not on the air.

#include <algorithm>
#include <cstdio>
#include <random>
#include <set>
#include <thread>

#include "desktop/sdl/SdlDesktop.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfdraw/idle/WritePNG.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguipages/window/VoDivWindow.h"
#include "nfguipages/window/WindowParts.h"
#include "nftcp/client/NfTcpClient.h"
#include "platform/system/CpuTimes.h"

namespace {

using namespace nfgui;

bool Connect(CNfTcpClient& client, int port) {
    client.Connect({.port = port});
    while (IsUnderWay(client.CheckHandshakeTimeout())) platform::SleepMs(10);
    if (client.GetState() != NfTcpLinkState::Connected) std::printf("%s\n", client.GetErrorText().c_str());
    return client.GetState() == NfTcpLinkState::Connected;
}

void MakeStorm(const std::stop_token& stop, int port, int changesPerSecond) {
    CNfTcpClient client;
    if (!Connect(client, port)) return;
    std::vector<CNfParameter*> sliders;
    for (int i = 0; i < client.GetParameterCount(); ++i) {
        CNfParameter* const parameter = client.GetParameter(i);
        const bool isSlider = parameter->controlType == nfslider && parameter->Has(NfFlag::Visible);
        if (isSlider && parameter->instance == 0) sliders.push_back(parameter);
    }
    std::minstd_rand random;
    long changes = 0;
    for (const int64_t startNs = platform::MonotonicNs(); !stop.stop_requested();) {
        CNfParameter& slider = *sliders[random() % sliders.size()];
        const auto [least, most] = std::minmax<int32_t>({slider.minValue, slider.maxValue});
        changes += slider.SetValue(nullptr, std::uniform_int_distribution(least, most)(random), NF_CLIENT);
        platform::SleepUntilNs(startNs + changes * 1'000'000'000 / changesPerSecond);
    }
    std::printf("%ld changes of %zu sliders\n", changes, sliders.size());
}

bool PrintPlace(const CVoDivPage& page, const std::string& key) {
    for (int i = 0; i < page.GetItemCount(); ++i) {
        const CVoDivItem& item = *page.GetItem(i);
        if (!item.GetParameter() || item.GetParameter()->key != key) continue;
        std::printf("%i %i\n", item.GetRect().Centre().x, item.GetRect().Centre().y);
        return true;
    }
    return false;
}

class CWalk {
public:
    CWalk(CVoDivWindow& window, std::string pictureFolder)
        : window_(window), parts_(*window.GetParts()), pictureFolder_(std::move(pictureFolder)) {}

    void GoRound() {
        CVoDiv_instancehandlerlist& handlers = parts_.tree.GetHandlers();
        for (int instance = 0; handlers.GetInstance(instance); ++instance) {
            for (int core = 0; handlers.GetInstance(instance)->GetCore(core); ++core) {
                SetSelection(handlers.instanceList, instance);
                SetSelection(handlers.GetCurrentInstance()->coreList, core);
                WalkCore(*handlers.GetCurrentCore());
            }
        }
    }

    bool asksForHelp = false;
    std::set<std::string> answers;

    void Report() {
        std::ranges::sort(times_);
        std::printf("%zu pages; processor time for one: median %.1f ms, most %.1f ms (%s)\n", times_.size(),
                    times_[times_.size() / 2].first, times_.back().first, times_.back().second.c_str());
    }

    // What a step of a dragged border or split costs.
    void TimeLayouts() {
        CPhysicalWindow& window = window_.GetPhysicalWindow();
        double startMs = GetCpuTimeMs();
        for (int i = 0; i < 10; ++i) window.SetRect(window.GetWindowRect().Shrunk({.right = 1}));
        const double resizeMs = (GetCpuTimeMs() - startMs) / 10;
        startMs = GetCpuTimeMs();
        for (int i = 0; i < 10; ++i) window_.Redraw();
        std::printf("a new size %.1f ms, a new layout %.1f ms\n", resizeMs, (GetCpuTimeMs() - startMs) / 10);
    }

private:
    static double GetCpuTimeMs() { return static_cast<double>(platform::ProcessCpuTimeUs()) / 1000; }

    static void Wait(uint32_t ms) {
        Desktop().RunUntil([] { return false; }, ms);
    }

    void WalkCore(CVoDiv_corehandler& core) {
        CNfParameter* const choice = core.descriptor->adjustmentLevel;
        const int before = choice ? choice->GetValue() : 0;
        for (int number = 0; core.GetAdjustmentLevel(number); ++number) {
            if (choice) choice->SetValue(nullptr, number, NF_CLIENT);
            Wait(100);
            CVoDiv_corehandler_adjustmentlevel& level = *core.GetAdjustmentLevel(number);
            for (int page = 0; level.GetPage(page); ++page) {
                SetSelection(level.pageList, page);
                WalkPage(*level.GetPage(page), FormatString("%s%i", core.descriptor->GetName().c_str(), number));
            }
        }
        if (choice) choice->SetValue(nullptr, before, NF_CLIENT);
    }

    void WalkPage(CVoDivPageBuilder& page, const std::string& place) {
        const size_t count = page.GetKind() == PageKind::SubCategories ? page.SplitIntoSubCategories().size() : 1;
        for (size_t part = 0; part < count; ++part) {
            const std::string name = MakeSafeDashNameLower(
                FormatString("%03zu %s %s %zu", times_.size(), place.c_str(), page.GetTitle().Get(0).c_str(), part));
            const double startMs = GetCpuTimeMs();
            page.subCategory = static_cast<int>(part);
            parts_.pages.SetPendingPage(&page);
            Desktop().RunPending();
            times_.emplace_back(GetCpuTimeMs() - startMs, name);
            Wait(pictureFolder_.empty() ? 20 : 150);
            if (!pictureFolder_.empty()) SavePicture(pictureFolder_ + "/" + name + ".png");
            if (asksForHelp) AskEverywhere();
        }
    }

    void AskEverywhere() {
        constexpr int kStep = 12;
        const Rect window = window_.GetPhysicalWindow().GetWindowRect();
        for (int y = 0; y < window.height; y += kStep) {
            for (int x = 0; x < window.width; x += kStep) {
                COnlineHelpContent answer;
                parts_.helpMode.Ask({x, y}, answer);
                SearchReplace(answer.text, "\r\n", " ");
                if (answer.answered) answers.insert(answer.text);
            }
        }
    }

    void SavePicture(const std::string& path) {
        const auto result = nfdraw::CWritePNG::Write(path, *window_.GetPhysicalWindow().GetBitmap());
        if (result != nfdraw::CWritePNG::Result::Written) std::printf("Cannot write %s\n", path.c_str());
    }

    CVoDivWindow& window_;
    WindowParts& parts_;
    const std::string pictureFolder_;
    std::vector<std::pair<double, std::string>> times_;
};

}  // namespace

int main(int argc, char** argv) {
    const std::string options = JoinCommandLine({argv + 1, argv + argc});
    std::string error;
    const auto desktop = platform::OpenDesktop(error);
    if (!desktop) return std::printf("%s\n", error.c_str()), 1;
    const CGuiSession session(*desktop);
    ApplyGuiOptions(options);

    const int port = GetOptionInt(options, "port", kNfTcpDefaultPort);
    CNfTcpClient client;
    if (!Connect(client, port)) return 1;
    std::jthread storm;
    if (const int rate = GetOptionInt(options, "storm", 0); rate > 0) storm = std::jthread(MakeStorm, port, rate);

    CVirtualPreset_file settings;
    CVoDivWindowParams params{.client = &client, .settings = &settings};
    params.rect = {0, 0, GetOptionInt(options, "width", 1280), GetOptionInt(options, "height", 800)};
    params.touchLayout = params.touchSimulation = HasOption(options, "touch");
    params.askBeforeReconnect = false;
    CVoDivWindow window(options);
    if (!window.Create(params)) return 1;

    if (const std::string key = GetOptionString(options, "where"); !key.empty()) {
        return PrintPlace(*window.GetParts()->pages.GetOpenPage(), key) ? 0 : 1;
    }
    CWalk walk(window, GetOptionString(options, "pictures"));
    walk.asksForHelp = HasOption(options, "help");
    const int64_t endUs = platform::MonotonicUs() + GetOptionInt(options, "seconds", 0) * int64_t{1'000'000};
    do {
        walk.GoRound();
    } while (platform::MonotonicUs() < endUs);
    for (const std::string& answer : walk.answers) {
        for (const char* const lack : {"No text defined", "has no help ID", " not found", "No help available"}) {
            if (FindNoCase(answer, lack) >= 0) std::printf("%s\n", answer.c_str());
        }
    }
    if (walk.asksForHelp) std::printf("%zu answers\n", walk.answers.size());
    walk.Report();
    walk.TimeLayouts();
    return client.GetState() == NfTcpLinkState::Connected ? 0 : 1;
}
