#pragma once

#include <functional>
#include <string>

#include "flashferry/link/Transfer.h"
#include "flashferry/windows/Form.h"

namespace flashferry {

// All that was said to the device, and how it answered. It collects while it is closed too.
class TLogForm : public CForm {
public:
    explicit TLogForm(std::function<void()> onClosed);
    ~TLogForm() override { onClosed_ = nullptr; }

    void Show(nfgui::CPhysicalWindow& owner);
    void Destroy() override;
    void Append(const std::string& text);
    void Clear();

private:
    void ShowText();
    void PlaceScrollBar();
    bool OnItemNotify(const nfgui::CPageLayoutItemNotify& from) override;

    std::function<void()> onClosed_;
    std::string text_;
};

using Job = std::function<Result(CProgress&)>;

// Does the job on a thread of its own, and meanwhile serves the windows: the log, the one that asks for patience during
// a search by resets, and whatever `show` does. That answers false to cancel the job.
Result RunJob(const Job& job, nfgui::CPhysicalWindow& owner, TLogForm& log,
              const std::function<bool(const CProgress::State&)>& show);

// How far an upload or a scan is.
class TStatusForm : public CForm {
public:
    TStatusForm();

    // Afterwards it waits for the operator, unless there is none.
    Result Run(const std::string& title, const Job& job, nfgui::CPhysicalWindow& owner, TLogForm& log, bool isAttended);

private:
    void HideCounters(bool areHidden);
    void Show(const CProgress::State& state);
    bool OnItemNotify(const nfgui::CPageLayoutItemNotify& from) override;

    CProgress::State shown_;
};

}  // namespace flashferry
