#include "nfguipages/window/navigation/PageOpener.h"

#include <utility>

#include "newframeworklib/params/NfParameter.h"
#include "nfguipages/window/WindowContext.h"

namespace nfgui {

CPageOpener::CPageOpener(CWindowContext& context)
    : context_(context),
      adjustBuilder_({.title = MakeTitle("Adjust", "adjust"),
                      .kind = PageKind::Adjust,
                      .settings = &context.pageSettings,
                      .host = context.pageHost}) {}

bool CPageOpener::OpenCurrentPage(CVoDivPageBuilder* current) {
    // A locked window adjusts nothing but its password.
    if (context_.isLocked && isAdjusting_ && !current->FindParameter(adjustParameter_->key)) isAdjusting_ = false;
    CVoDivPageBuilder* wanted = isAdjusting_ ? &adjustBuilder_ : current;
    if (context_.viewMode != ViewMode::Pages || context_.regions.density == LayoutDensity::NoPage) wanted = nullptr;

    const bool isRenewed = std::exchange(pending_, nullptr) == wanted && wanted;
    if (wanted == (page_ ? &page_->GetBuilder() : nullptr) && !isRenewed) return false;
    OpenPage(wanted);
    return true;
}

void CPageOpener::OpenPage(CVoDivPageBuilder* builder) {
    page_.reset();
    context_.RestoreGround(context_.regions.page);
    if (!builder) return;
    page_ = builder->CreatePage(context_.regions.page);
    page_->SetVisible(true);
}

void CPageOpener::SetPendingPage(CVoDivPageBuilder* builder) {
    pending_ = builder;
    context_.Request(CWindowContext::Update::Navigation);
}

void CPageOpener::OpenAdjustPage(CNfParameter* parameter) {
    if (!parameter) return;
    adjustParameter_ = parameter;
    isAdjusting_ = true;
    SetPendingPage(&adjustBuilder_);
}

void CPageOpener::LeaveAdjustPage() {
    if (std::exchange(isAdjusting_, false)) context_.Request(CWindowContext::Update::Navigation);
}

}  // namespace nfgui
