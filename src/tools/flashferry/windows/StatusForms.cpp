#include "flashferry/windows/StatusForms.h"

#include <chrono>
#include <future>
#include <optional>

#include "desktop/Desktop.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/controls/adjust/ProgressAdjustBar.h"
#include "nfguilib/controls/edit/EditBox.h"
#include "nfguilib/controls/scrolling/ScrollBarControl.h"
#include "nfguilib/messages/GuiSession.h"

namespace flashferry {
namespace {

using namespace nfgui;
using Kind = CForm::Kind;

constexpr CForm::Item kLogItems[] = {{0, Kind::Log, "log", "", 19, 11}, {0, Kind::ScrollBar, "scroll"}};
constexpr CForm::Item kStatusItems[] = {{0, Kind::Paragraph, "status", "", 1, 3},
                                        {1, Kind::Bar, "bar", "%.0f%%"},
                                        {2, Kind::Text, "blocks"},
                                        {2, Kind::Text, "bytes"},
                                        {3, Kind::Space, "space", "", 2},
                                        {3, Kind::Button, "close", "Cancel"}};

constexpr uint32_t kRefreshMs = 50;

class TPleaseWaitForm : public CForm {
public:
    TPleaseWaitForm(CPhysicalWindow& owner, const std::string& message) : CForm(kItems) {
        if (Open("Please wait...", 520, &owner)) SetText("message", message);
    }

private:
    static constexpr Item kItems[] = {
        {0, Kind::Paragraph, "text",
         "Scanning for unit using a reset.  This may take several minutes to complete, please be patient...", 1, 3},
        {1, Kind::Text, "message"}};
};

}  // namespace

// --- Log ---

TLogForm::TLogForm(std::function<void()> onClosed) : CForm(kLogItems), onClosed_(std::move(onClosed)) {}

void TLogForm::Show(CPhysicalWindow& owner) {
    if (!IsCreated() && Open("Communications Log", 580, &owner, true)) ShowText();
}

void TLogForm::Destroy() {
    const bool wasOpen = IsCreated();
    CForm::Destroy();
    if (wasOpen && onClosed_) onClosed_();
}

void TLogForm::Append(const std::string& text) {
    constexpr size_t kLongestLog = 100000;
    if (text.empty()) return;
    text_ += text;
    if (text_.size() > kLongestLog) text_.erase(0, text_.find('\r', text_.size() - kLongestLog));
    ShowText();
}

void TLogForm::Clear() {
    text_.clear();
    ShowText();
}

void TLogForm::ShowText() {
    if (!IsCreated()) return;
    CEditBox& box = *Get("log").GetEditBox();
    box.SetText(text_.substr(text_.starts_with("\r\n") ? 2 : 0));
    box.ScrollToLine(box.GetLineCount());
    PlaceScrollBar();
}

void TLogForm::PlaceScrollBar() {
    const CEditBox& box = *Get("log").GetEditBox();
    Get("scroll").GetScrollBar()->SetScrollInfo(box.GetFirstVisibleLine(), box.GetVisibleLineCount(),
                                                box.GetLineCount(), true);
}

bool TLogForm::OnItemNotify(const CPageLayoutItemNotify& from) {
    const NotifyKind kind = from.notify.kind;
    if (kind == CN_SCROLLPOS || kind == CN_SCROLLEND)
        Get("log").GetEditBox()->ScrollToLine(static_cast<int>(from.notify.value));
    if (kind == CN_FIRSTLINE && IsCreated()) PlaceScrollBar();
    return false;
}

// --- Jobs ---

// Closing the window that asks for patience cancels too.
Result RunJob(const Job& job, CPhysicalWindow& owner, TLogForm& log,
              const std::function<bool(const CProgress::State&)>& show) {
    CProgress progress;
    std::optional<TPleaseWaitForm> patience;
    std::future<Result> result = std::async(std::launch::async, job, std::ref(progress));
    for (bool isOver = false; !isOver;) {
        Desktop().RunUntil([] { return false; }, kRefreshMs);
        isOver = result.wait_for(std::chrono::milliseconds(1)) == std::future_status::ready;
        const CProgress::State state = progress.Get();
        log.Append(progress.TakeLog());
        if (state.resetScan.empty()) patience.reset();
        if (!state.resetScan.empty() && !patience) patience.emplace(owner, state.resetScan);
        if (!show(state) || (patience && !patience->IsCreated()) || Desktop().GetExitCode()) progress.Cancel();
    }
    return result.get();
}

// --- Progress ---

TStatusForm::TStatusForm() : CForm(kStatusItems) {}

Result TStatusForm::Run(const std::string& title, const Job& job, CPhysicalWindow& owner, TLogForm& log,
                        bool isAttended) {
    HideCounters(true);
    if (!Open(title, 520, &owner)) return Result::Cancelled;
    const Result result = RunJob(job, GetPhysicalWindow(), log, [this](const CProgress::State& state) {
        if (IsCreated() && state != shown_) Show(state);
        return IsCreated();
    });
    SetText("close", result == Result::Done && shown_.totalBlocks > 0 ? "Done" : "Ok");
    if (isAttended) RunUntilClosed();
    return result;
}

void TStatusForm::HideCounters(bool areHidden) {
    for (const char* name : {"bar", "blocks", "bytes"}) SetHidden(name, areHidden);
    Rearrange();
}

void TStatusForm::Show(const CProgress::State& state) {
    const bool hadBlocks = std::exchange(shown_, state).totalBlocks > 0;
    SetText("status", state.status);
    if (state.totalBlocks == 0) return;
    if (!hadBlocks) HideCounters(false);
    Get("bar").GetAdjustBar()->SetValue(100.0F * static_cast<float>(state.blocks) /
                                        static_cast<float>(state.totalBlocks));
    SetText("blocks", FormatString("Block: %i of %i", state.blocks, state.totalBlocks));
    SetText("bytes", std::to_string(state.bytes) + " of " + std::to_string(state.totalBytes) + " Bytes");
}

bool TStatusForm::OnItemNotify(const CPageLayoutItemNotify& from) {
    if (from.item.name == "close" && from.notify.kind == CN_CLICKED) GetPhysicalWindow().PostDestroy();
    return false;
}

}  // namespace flashferry
