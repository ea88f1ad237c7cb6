#pragma once

#include <cstdint>

#include "nfmenuguilib/items/NfMenuAsync.h"
#include "nfmenuguilib/tree/NfMenuPage.h"

namespace nfgui {

bool IsGreyOrProtected(const CNfParameter& parameter);
// Neither of these, nor read-only, nor closed to the access level of the connection.
bool IsOpenToOperator(const CNfParameter& parameter);
// Shows as a hint why a parameter is grey or protected, under that heading; nothing when it is neither.
void ExplainInactive(CNfMenu& menu, const CNfParameter& parameter, const CStringAbbr& heading);

// The base of the items that show one parameter, which must outlive them. They follow it while they are shown or
// entered.
class CNfMenuItemParameter : public CNfMenuPage {
public:
    explicit CNfMenuItemParameter(CNfParameter& parameter);

    CNfParameter& GetParameter() const { return parameter_; }
    bool IsInactive() const { return IsGreyOrProtected(parameter_); }

    // A protected parameter reads as its minimum, unmodified and without text.
    int32_t GetValue() const;
    int32_t GetStoredValue() const;
    std::string GetValueText() const;  // as it is shown, with its unit
    bool ShowsModified() const;
    bool DiffersFromBackup() const { return ShowsModified() && GetStoredValue() != GetValue(); }

    CStringAbbr GetTitle() const override;
    void OnShow() override { async_.Subscribe(&parameter_); }
    void OnHide() override { async_.Unsubscribe(); }
    void OnEnter() override { async_.Subscribe(&parameter_); }
    void OnLeave() override;
    void OnRight() override;  // explains why it is inactive, if it is

protected:
    virtual void OnParameterChangedInGui();  // repaints the item and its children

    CNfMenuLineContent DescribeLine(MenuLineKind kind) const;  // title with value, style, and whether it is inactive
    CNfMenuLineContent DescribeBar() const;                    // and the value against the backup's
    bool MayChange() const { return IsOpenToOperator(parameter_); }
    bool AcceptsTurn() const { return MayChange() && IsTurnMeant(); }
    int GetGearRatioForRange() const;

    // As the operator; the item is not told of it.
    void SetValue(CNfParameter& parameter, int64_t raw);
    int32_t GetValueMovedBy(int64_t steps) const;  // towards the maximum; stops at the ends
    CNfParameterCallback* AsSender() { return async_.AsSender(); }

private:
    CNfParameter& parameter_;
    CNfMenuAsync async_{[this] { OnParameterChangedInGui(); }};
};

// A value that can only be read.
class CNfMenuItemText : public CNfMenuItemParameter {
public:
    using CNfMenuItemParameter::CNfMenuItemParameter;

    bool IsSelectable() const override;
    void Paint() override;
    void OnRight() override;
};

class CNfMenuItemToggle : public CNfMenuItemParameter {
public:
    using CNfMenuItemParameter::CNfMenuItemParameter;

    void Paint() override;
    void OnRight() override;
    void OnPress() override { OnRight(); }
};

}  // namespace nfgui
