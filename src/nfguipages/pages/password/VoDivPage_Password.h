#pragma once

#include <memory>
#include <string>

#include "nfguipages/base/GuiWatch.h"
#include "nfguipages/base/VoDivAutoDelete.h"
#include "nfguipages/pages/VoDivPage.h"

namespace nfgui {

// What stands between one password of the engine and the page on which it is set or cleared: stars for the present
// one, two fields that must agree, and the button.
class CVoDivPage_PasswordState : public CVoDivAutoDelete {
public:
    explicit CVoDivPage_PasswordState(CNfParameter& password);
    ~CVoDivPage_PasswordState() override;

    // Puts its four items on that page. `productName` is the caption of its messages.
    void Init(CVoDivPageBuilder& page, const std::string& productName);

    void UpdateCurrentText();
    void UpdateSetButton();
    void ClearEntries();

private:
    std::unique_ptr<CNfParameter> MakeParameter(const char* key, const char* titles, int controlType, int dataType);
    void OnParameterChanged(CNfParameter& parameter, int kind);
    void SetPassword();

    CNfParameter& password_;
    const CStringAbbr pageTitle_;
    CVoDivPageHost* host_ = nullptr;
    std::string productName_;
    CGuiParameterWatch watch_;
    std::unique_ptr<CNfParameter> mismatch_, current_, entered_, repeated_, set_;
};

// A plain page, whose state forgets what was typed when it closes.
class CVoDivPage_Password : public CVoDivPage {
public:
    ~CVoDivPage_Password() override;

    void Create(const CVoDivPageCreateParams& params) override;
    bool UsesBuilderItems() const override { return true; }

private:
    CVoDivPage_PasswordState* state_ = nullptr;
};

}  // namespace nfgui
