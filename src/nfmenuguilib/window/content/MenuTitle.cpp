#include "nfmenuguilib/window/content/MenuTitle.h"

#include <algorithm>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfcommonlib/data/numbers/Colours.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/frames/MainWindowGL.h"
#include "nfguilib/frames/TitleBar.h"
#include "nfmenuguilib/tree/NfMenu.h"

namespace nfgui {
namespace {

// The title has a length for each of these limits to the characters of one step.
constexpr int kStepLengths[] = {20, 19, 18, 17, 16, 14, 12, 10, 9, 8, 7, 6, 5, 4};

}  // namespace

std::vector<const CNfMenuBase*> GetMenuPath(const CNfMenuBase* menu) {
    std::vector<const CNfMenuBase*> path;
    for (; menu && std::ranges::count(path, menu) == 0;
         menu = menu->IsShared() ? menu->GetReturnTarget() : menu->GetParent()) {
        path.insert(path.begin(), menu);
    }
    return path;
}

CNfParameter* CMenuTitle::FindLogoLink(CNfObjectServer& engine) {
    return engine.FindParameterByName("status_brenn_logo_link");
}

CMenuTitle::CMenuTitle(CMainWindowGL& window, CNfObjectServer& engine, const CNfMenu& tree, bool namesProduct)
    : window_(window),
      tree_(tree),
      product_(engine.GetProductInfo().productName.SingleLineOnly()),
      namesProduct_(namesProduct),
      noAnswer_(engine.GetLocalParameterList()->FindByName("no_answer")),
      error_(engine.FindParameterByName("status_system_error")),
      logoLink_(FindLogoLink(engine)),
      watch_([this](CNfParameter& parameter, int) {
          if (&parameter != logoLink_) Update();
          if (logo_) logo_->SetState(logoLink_->GetValue());
      }) {
    watch_.Watch(noAnswer_);
    watch_.Watch(error_);
    watch_.Watch(logoLink_);
}

const CNfParameter* CMenuTitle::GetError() const {
    if (noAnswer_ && !noAnswer_->GetValueText().empty()) return noAnswer_;
    return error_ && error_->GetValue() != 0 ? error_ : nullptr;
}

void CMenuTitle::Update() {
    const CNfParameter* const error = GetError();
    const uint32_t colour = error ? error->GetColour() : kNfNoColour;
    window_.GetTitleBar().SetTitleColour(colour == kNfNoColour ? std::nullopt : std::optional(SwapRedBlue(colour)));
    CStringAbbr text;
    if (error) error->GetTitleWithValue(text);
    window_.SetTitle(error ? CStringAbbr::StringAbbrCat(product_, &text, " - ") : DescribePath());
    if (logo_) logo_->Draw(true);  // it stands on the title bar
}

CStringAbbr CMenuTitle::DescribePath() const {
    std::vector<CStringAbbr> steps;
    if (namesProduct_) steps.push_back(product_);
    std::string logged;
    for (const CNfMenuBase* const menu : GetMenuPath(tree_.GetCurrentMenu())) {
        if (!menu->GetParent() && !menu->IsShared()) continue;  // the root
        steps.push_back(menu->GetTitle());
        logged += " - " + steps.back().Get(0);
    }
    DebugPrintf("STACK BEGIN: Home%s\n", logged.c_str());

    CStringAbbr title;
    for (const int length : kStepLengths) {
        std::string text;
        for (const CStringAbbr& step : steps) text += (text.empty() ? "" : " - ") + step.GetByLength(length);
        title.Add(text);
    }
    return title;
}

void CMenuTitle::PlaceLogo(const Rect& rect) {
    logo_.reset();
    if (!logoLink_ || rect.IsEmpty()) return;
    logo_ = std::make_unique<CVoDivBrennLogo>();
    logo_->Create(nullptr, window_.GetManager(), rect, logoLink_->GetValue());
    logo_->Draw(false);
}

}  // namespace nfgui
