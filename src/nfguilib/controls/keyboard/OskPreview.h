#pragma once

#include <string>

#include "nfguilib/physical/PhysicalWindow.h"

namespace nfgui {

// The key that is held, drawn twice as high so that its character shows above the finger. It is a window of its own,
// because the top row reaches beyond the keyboard's.
class COskPreview : private CWindowMessageCallback {
public:
    ~COskPreview() override { Hide(); }

    void Show(CPhysicalWindow& owner, const CSkinBase& skin, const Rect& keyOnScreen, const std::string& label);
    void Hide() { window_.Destroy(); }

private:
    bool OnWindowMessage(const WindowMessage& message) override;
    void Paint();

    const CSkinBase* skin_ = nullptr;
    std::string label_;
    CPhysicalWindow window_;
};

}  // namespace nfgui
