#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "newframeworklib/vis/meters/NfVisMeters.h"
#include "nfguipages/displays/views/VoDivMeterGroup.h"

namespace nfgui {

// The meters of an engine block on a panel with a title. It shows the frame that belongs to the audio that is heard,
// with the peaks of all frames since the last one shown.
class CVoDivMeters : public CVoDivDispObject, private CVoDivMeterGroupCallback {
public:
    int GetKind() const override { return eNfVis_Meters; }
    void SetSelected(bool selected, bool immediately) override;

protected:
    void OnAttach() override;
    void OnDetach() override { BindVis(nullptr); }
    bool NeedsEveryTick() const override { return true; }
    void RedrawNow() override;
    void Redraw(bool present) override;

private:
    // The link asks it how old the frames are that are wanted.
    struct Reader : CNfVisClientMeters {
        bool QueryOption(int option, int32_t* out) override;
        std::atomic<int> delayMs{0};
    };

    void BindVis(CNfVis* vis);
    bool FetchFrame();
    void DrawPanel();
    void Layout();
    CStringAbbr GetTitle() const;
    bool DrawTitle();  // true when it had changed
    void ShowBackground(const Rect& area) const;
    void OnMeterGroupEvent(const CVoDivDispObjectNotify& event) override { NotifyOwner(event); }

    CNfVis* vis_ = nullptr;
    Reader reader_;
    CBitmapDC background_;  // the empty panel
    bool isShownSelected_ = false;
    Rect titleRect_;
    Rect contentRect_;
    std::optional<CStringAbbr> shownTitle_;
    std::vector<std::unique_ptr<CVoDivMeterGroup>> groups_;  // they point into the reader's data
};

}  // namespace nfgui
