#include <algorithm>
#include <cmath>
#include <vector>

#include "nfguilib/controls/adjust/ProgressAdjustBar.h"
#include "nfguipages/items/ParameterTexts.h"
#include "nfguipages/items/controls/ItemControl.h"
#include "nfguipages/items/controls/ItemControls.h"

namespace nfgui {
namespace {

// So that one step of the value takes a move that is neither a twitch nor a journey.
constexpr int64_t kLeastPositionsPerStep = 150;
constexpr int64_t kMostPositionsPerStep = 20000;
constexpr int64_t kLargestHalfRange = 1 << 29;

constexpr int kTouchReleaseHistory = 40;
constexpr uint32_t kSingleTapLimitMs = 1100;
constexpr int kBounceMs = 30;

int HalfRangeFor(const CNfParameter& parameter, int usual) {
    const int64_t range = std::abs(int64_t{parameter.maxValue} - parameter.minValue);
    if (range == 0) return usual;
    const int64_t wanted = std::clamp<int64_t>(usual, range * kLeastPositionsPerStep, range * kMostPositionsPerStep);
    return static_cast<int>(std::min(wanted, kLargestHalfRange));
}

int32_t ToRaw(double value) {
    return static_cast<int32_t>(std::clamp<double>(std::round(value), INT32_MIN, INT32_MAX));
}

class CBarControl : public CItemControl {
public:
    explicit CBarControl(CVoDivItem& item) : CItemControl(item, Element::Button) {}

    CUiControlBase& GetControl() const override { return *bar_; }

    void Create() override {
        CProgressAdjustBarParams params;
        FillParams(params);
        params.minimum = static_cast<float>(GetParameter().minValue);
        params.maximum = static_cast<float>(GetParameter().maxValue);
        params.value = static_cast<float>(GetShownValue());
        params.reference = static_cast<float>(GetShownReference());
        params.halfRange = HalfRangeFor(GetParameter(), params.halfRange);
        params.wheelEnabled = false;  // the window decides whether the wheel may change what is on the air
        SetUpDragging(params);
        bar_->levels = GetParameter().GetAuxBytes();
        bar_->name = "VoDivItem " + GetParameter().key;
        bar_->Create(params);
    }

    bool OnNotify(CControlNotify& notify) override {
        if (notify.kind == CN_CLICKED) OnTap(notify.value, *notify.data.As<int>());
        if (notify.kind != CN_VALUETEXT) return false;
        auto& info = *notify.data.As<CAdjustBarValueInfo>();
        if (notify.value == kAdjustBarPress) {
            OnPress(ToRaw(info.value));
            return true;
        }
        if (info.changed && !item_.IsDisabled()) {
            if (!OnMove(ToRaw(info.value))) return true;
            TakeReference();
            bar_->SetToolTipText(ToolTipOf(GetParameter()));
        }
        info.text = TitleWithValueOf(GetParameter());
        if (info.final) OnRelease();
        return true;
    }

    void MoveBy(int change) override { GetParameter().SetValue(nullptr, GetValueMovedBy(change), NF_CLIENT); }

protected:
    int32_t GetValueMovedBy(int change) const {
        const auto [low, high] = std::minmax<int64_t>({GetParameter().minValue, GetParameter().maxValue});
        return static_cast<int32_t>(std::clamp(int64_t{GetParameter().GetValue()} + change, low, high));
    }

    virtual void OnPress(int32_t /*raw*/) {}
    virtual bool OnMove(int32_t raw) { return SetValue(raw); }  // false: the item is gone
    virtual void OnRelease() { TakeValue(); }                   // the parameter may have refused the bar's

    bool TellsReason() const override { return GetParams().touchAdjust; }
    bool DependsOnList() const override { return true; }

    void TakeValue() override {
        TakeReference();
        bar_->levels = GetParameter().GetAuxBytes();
        bar_->SetValue(static_cast<float>(GetShownValue()));
    }

private:
    void SetUpDragging(CProgressAdjustBarParams& params) const {
        const CVoDivPageSettings& settings = GetSettings();
        params.speed = settings.barSpeed;
        params.alwaysDirect = settings.touch || settings.remoteDesktop;
        params.relativeDirect = params.valueToolTip = settings.touch;
        if (settings.touch) params.releaseHistory = kTouchReleaseHistory;
        params.reportRelease = GetParams().touchAdjust;
        if (GetParams().touchAdjust && settings.singleTapAdjust) params.holdTimeMs = kSingleTapLimitMs;
        if (!GetParams().directScale) return;
        params.alwaysDirect = true;
        params.relativeDirect = params.normaliseSpeed = params.reportRelease = false;
        params.directScale = *GetParams().directScale;
    }

    void TakeReference() {
        bar_->SetHighlightDifferent(IsShownModified());
        bar_->SetReferenceValue(static_cast<float>(GetShownReference()));
    }

    void OnTap(intptr_t flags, int lengthMs) {
        if (item_.IsDisabled()) return ShowGrayReason();
        const bool isTap = !(flags & (kLongPress | kMovedPress));
        const bool counts = GetSettings().singleTapAdjust ? lengthMs > kBounceMs : (flags & kDoublePress) != 0;
        if (isTap && counts && GetParams().callback) GetParams().callback->OnItemAdjust(&GetParameter());
    }

    const std::unique_ptr<CProgressAdjustBar> bar_ = std::make_unique<CProgressAdjustBar>();
};

// Moves two lists of parameters, the second against the first, and springs back to its middle. Its own value only
// words its title: nobody is told of it.
class CCouplerControl final : public CBarControl {
public:
    explicit CCouplerControl(CVoDivItem& item)
        : CBarControl(item), holds_(GetSettings().touch && !GetParams().touchAdjust) {
        SetPosition(0);
        if (holds_) CaptureCouplerBase(0);
    }

    ~CCouplerControl() override { SetPosition(0); }

    void MoveBy(int change) override {
        OnPress(GetParameter().GetValue());
        if (OnMove(GetValueMovedBy(change))) OnRelease();
    }

private:
    struct Member {
        CNfParameter* parameter;
        int32_t start;
        int direction;
    };

    void SetPosition(int32_t raw) { GetParameter().GetTopMaster()->SetQuiet(raw); }

    void CaptureCouplerBase(int32_t raw) {
        startPosition_ = raw;
        members_.clear();
        const CNfParameter& coupler = *GetParameter().GetTopMaster();
        const CVoDivItemCallback* const callback = GetParams().callback;
        const auto capture = [&](const std::vector<CNfParameter*>& group, int direction) {
            for (CNfParameter* const member : group) {
                if (!member || (callback && !callback->MayAccess(*member))) continue;
                members_.push_back({member, member->GetValue(), direction});
            }
        };
        capture(coupler.members, 1);
        capture(coupler.members2, -1);
    }

    void OnPress(int32_t raw) override {
        if (!holds_) CaptureCouplerBase(raw);
    }

    bool OnMove(int32_t raw) override {
        SetPosition(raw);
        const double offset = static_cast<double>(raw) - startPosition_;
        const Watched item(&item_);
        for (const Member& member : std::vector(members_)) {
            member.parameter->SetValue(item->GetSender(), ToRaw(member.start + member.direction * offset), NF_CLIENT);
            if (!item) return false;
        }
        return true;
    }

    void OnRelease() override {
        if (!holds_) SetPosition(0);
        TakeValue();
    }

    const bool holds_;  // on the adjust page, where it is moved in several strokes
    int32_t startPosition_ = 0;
    std::vector<Member> members_;
};

}  // namespace

std::unique_ptr<CItemControl> MakeSliderControl(CVoDivItem& item) {
    return std::make_unique<CBarControl>(item);
}

std::unique_ptr<CItemControl> MakeCouplerControl(CVoDivItem& item) {
    return std::make_unique<CCouplerControl>(item);
}

}  // namespace nfgui
