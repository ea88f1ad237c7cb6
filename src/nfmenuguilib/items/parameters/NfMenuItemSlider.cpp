#include "nfmenuguilib/items/parameters/NfMenuItemSlider.h"

#include <algorithm>
#include <climits>
#include <cstdlib>

#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguipages/items/ParameterTexts.h"
#include "nfmenuguilib/tree/NfMenu.h"

namespace nfgui {
namespace {

// A hyper step is a hundredth of the span, a coarse step a hundredth of the span or of a hyper step.
constexpr int64_t kStepsPerSpan = 100;
constexpr int64_t kMostSpanWithoutHyper = 100000;
constexpr int kDetentsPerFineStep = 5;

CStringAbbr Labelled(const char* labels, const std::string& value) {
    CStringAbbr text = MakeTitle(labels);
    text.AppendToAll(": " + value);
    return text;
}

// The labels above and below the steps. When the parameter turns grey under the operator's hand, they say why.
class CValueRow : public CNfMenuSpacer {
public:
    enum class Shows { Current, Backup };

    CValueRow(const CNfMenuItemSlider& slider, Shows shows) : slider_(slider), shows_(shows) {}

    void Paint() override {
        const bool isCurrent = shows_ == Shows::Current;
        PaintLine({.text = isCurrent ? DescribeCurrent() : DescribeBackup(),
                   .inactive = slider_.IsInactive(),
                   .modified = isCurrent && slider_.DiffersFromBackup()});
    }

private:
    CStringAbbr DescribeCurrent() const {
        if (slider_.IsInactive()) return MakeTitle("Grayed out because:|Grayed because|Gray because");
        return Labelled("Current|Cur", slider_.GetValueText());
    }

    CStringAbbr DescribeBackup() const {
        CStringAbbr text;
        if (slider_.IsInactive()) {
            std::string reason = slider_.GetParameter().GetGrayExplanation();
            TrimLeft(reason, "\n");
            text = reason;
        } else if (slider_.DiffersFromBackup()) {
            text = Labelled("Backup|Bkp|Bk", BackupTextOf(slider_.GetParameter()));
        }
        return text;
    }

    const CNfMenuItemSlider& slider_;
    const Shows shows_;
};

}  // namespace

// A row that moves the slider by `stepSize` for every `detentsPerStep` equal turns of the knob.
class CNfMenuItemSliderSubItem : public CNfMenuBase {
public:
    CNfMenuItemSliderSubItem(CNfMenuItemSlider& slider, const char* labels, int64_t stepSize, int detentsPerStep = 1)
        : slider_(slider), labels_(labels), stepSize_(stepSize), detentsPerStep_(detentsPerStep) {}

    CStringAbbr GetTitle() const override { return Labelled(labels_, slider_.GetValueText()); }
    bool PressGoesBack() const override { return true; }
    void OnFocusChanged(bool) override { detents_ = 0; }

    void Paint() override {
        CNfMenuLineContent bar = slider_.DescribeBar();
        bar.text = GetTitle();
        bar.styleIndex = 0;
        PaintLine(bar);
    }

    void Turn(int steps, bool geared) override {
        if (steps == 0) return;
        if (steps != lastSteps_) detents_ = 0;
        lastSteps_ = steps;
        detents_ += std::abs(int64_t{steps});
        if (detents_ < detentsPerStep_) return;
        detents_ = 0;
        slider_.Turn(static_cast<int>(std::clamp<int64_t>(steps * stepSize_, -INT_MAX, INT_MAX)), geared);
    }

private:
    CNfMenuItemSlider& slider_;
    const char* const labels_;
    const int64_t stepSize_;
    const int detentsPerStep_;
    int lastSteps_ = 0;
    int64_t detents_ = 0;
};

void CNfMenuItemSlider::OnEnter() {
    CNfMenuItemParameter::OnEnter();
    const int64_t span = std::abs(int64_t{GetParameter().maxValue} - GetParameter().minValue);
    const bool hasCoarse = span > kStepsPerSpan;
    const bool hasHyper = span > kMostSpanWithoutHyper;

    // Normal, fine and backup are always there; the current value and the gaps around it as there is room.
    const int spareLines = GetOwnerMenu()->GetLinesBelowTitle() - 3 - hasCoarse - hasHyper;
    if (spareLines >= 3) Add<CNfMenuSpacer>();
    if (spareLines >= 1) Add<CValueRow>(*this, CValueRow::Shows::Current);
    if (spareLines >= 2) Add<CNfMenuSpacer>();

    const int64_t largestStep = span / kStepsPerSpan;
    if (hasHyper) Add<CNfMenuItemSliderSubItem>(*this, "Hyper|Hyp|H", largestStep);
    if (hasCoarse) Add<CNfMenuItemSliderSubItem>(*this, "Coarse|Crs|C", largestStep / (hasHyper ? kStepsPerSpan : 1));
    SetFocusIndex(GetChildCount());
    Add<CNfMenuItemSliderSubItem>(*this, "Normal|Nrml|Nrm|N", 1);
    Add<CNfMenuItemSliderSubItem>(*this, "Fine|F", 1, kDetentsPerFineStep);
    Add<CValueRow>(*this, CValueRow::Shows::Backup);
}

void CNfMenuItemSlider::Paint() {
    CNfMenuLineContent bar = DescribeBar();
    bar.styleIndex = 0;
    PaintLine(bar);
}

void CNfMenuItemSlider::OnTurn(int steps) {
    if (steps == 0 || !AcceptsTurn()) return;
    SetValue(GetParameter(), GetValueMovedBy(steps));
    OnParameterChangedInGui();
}

}  // namespace nfgui
