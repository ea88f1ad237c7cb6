#pragma once

#include "nfcommonlib/text/StringAbbr.h"
#include "nfguilib/tools/SpinGear.h"
#include "nfguipages/base/VoDivPageHost.h"

namespace nfgui {

struct WindowParts;

// The main window as its pages and items see it.
class CPageHost : public CVoDivPageHost {
public:
    explicit CPageHost(WindowParts& parts);

    void OnItemAdjust(CNfParameter* parameter) override;
    CNfParameter* GetAdjustParameter() override;
    void CloseAdjustPage() override;
    std::string TakeEditText() override;
    void SetEditText(const std::string& text) override { editText_ = text; }
    CStringAbbr GetEditTitle() override { return editTitle_; }
    void SetEditTitle(const CStringAbbr& title) override { editTitle_ = title; }
    void ShowTextPopup(const CStringAbbr& title, const std::string& text) override;
    void OnItemWheel(CVoDivItem& item, int steps) override;
    bool OnBeforeCommand(CNfParameter& command) override;
    CVoDivHelpSource* GetHelpSource() override;
    bool MayAccess(const CNfParameter& parameter) const override;

    void OnBuilderProgress(CVoDivPageBuilder& builder) override;

    CVirtualWindowManager& GetPageManager() override;
    CVoDivNavigation& GetNavigation() override;
    std::unique_ptr<CVoDivPage> MakePage(PageKind kind) override;
    void SetPendingPage(CVoDivPageBuilder* builder) override;
    bool IsFactoryMode() const override;
    bool MayUseLocalFiles() const override;
    void KeepLocalPresetCopy(CNfCoreDescriptor& core, const std::string& presetName) override;

private:
    WindowParts& parts_;
    std::string editText_;
    CStringAbbr editTitle_;
    CSpinGear wheelGear_;
};

}  // namespace nfgui
