#pragma once

#include <string>

#include "nfmenuguilib/tree/NfMenuBase.h"

// The lines without a parameter.
namespace nfgui {

// A text. One that is too long for the line can be read as a hint when the focus is on it.
class CNfMenuItem : public CNfMenuBase {
public:
    explicit CNfMenuItem(const CStringAbbr& text = {}, bool selectable = true)
        : title(text), isSelectable_(selectable) {}

    bool IsSelectable() const override { return isSelectable_; }
    bool IsLabel() const override { return !isSelectable_ && !title.IsEmpty(); }
    void Paint() override { PaintLine({.text = title, .hintWhenCut = true}); }

    CStringAbbr title;

private:
    const bool isSelectable_;
};

class CNfMenuItemUX;

class CNfMenuItemUX_Callback {
public:
    virtual void OnUserAction(CNfMenuItemUX& item, int userValue) = 0;

protected:
    ~CNfMenuItemUX_Callback() = default;
};

// An action: Right and Press report to the callback, which tells its items apart by their identifiers.
class CNfMenuItemUX : public CNfMenuBase {
public:
    CNfMenuItemUX(const CStringAbbr& title, CNfMenuItemUX_Callback& callback, std::string identifier, int userValue = 0)
        : title_(title), callback_(callback), identifier_(std::move(identifier)), userValue_(userValue) {}

    const std::string& GetIdentifier() const { return identifier_; }

    CStringAbbr GetTitle() const override { return title_; }
    void Paint() override { PaintLine({.text = title_, .kind = MenuLineKind::Action, .hintWhenCut = true}); }
    void OnRight() override { callback_.OnUserAction(*this, userValue_); }
    void OnPress() override { OnRight(); }

private:
    const CStringAbbr title_;
    CNfMenuItemUX_Callback& callback_;
    const std::string identifier_;
    const int userValue_;
};

}  // namespace nfgui
