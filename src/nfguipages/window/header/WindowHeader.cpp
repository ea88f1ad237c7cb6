#include "nfguipages/window/header/WindowHeader.h"

#include "newframeworklib/holdings/NfBitmap.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfguilib/controls/OnlineHelpContent.h"
#include "nfguilib/controls/buttons/PushButton.h"
#include "nfguilib/controls/pictures/BitmapControl.h"
#include "nfguilib/controls/pictures/StaticTextControl.h"
#include "nfguilib/skins/ControlBitmapLib.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/text/DrawText.h"
#include "nfguipages/base/VoDivWindowHelp.h"
#include "nfguipages/window/WindowContext.h"
#include "nfguipages/window/header/BrennLogo.h"
#include "nfguipages/window/layout/HeaderLayout.h"
#include "nfguipages/window/tree/Placeholders.h"

namespace nfgui {
namespace {

enum Tag { kProductTag = 1, kPrioritySelectorTag = 0x58BE22B, kMenuTag, kHelpTag, kBatteryTag };

constexpr int kLeastHeaderPriority = 1000;
constexpr int kProductTypeFace = 24;
constexpr int kHelpHoldMs = 500;

std::vector<CNfParameter*> FindPriorityParameters(const CWindowContext& context, CPlaceholders& placeholders,
                                                  CNfParameter* locationText) {
    std::vector<CNfParameter*> found;
    if (locationText) found.push_back(locationText);
    CNfObjectServer& tree = context.GetTree();
    for (int i = 0; i < tree.GetParameterCount(); ++i) {
        CNfParameter* const parameter = tree.GetParameter(i);
        if (!parameter || parameter->priority < kLeastHeaderPriority || !context.BelongsHere(*parameter)) continue;
        CNfParameter* const item = placeholders.ResolvePlaceholder(*parameter);
        if (!item || !item->Has(NfFlag::Visible)) continue;
        // A front panel's link is the administrator's, so the engine would not refuse what its user may not change.
        const bool isControl = item->controlType != nftext && item->IsEditable();
        if (!isControl || context.MayAccess(*parameter)) found.push_back(item);
    }
    found.insert(found.end(), context.params.localParameters.begin(), context.params.localParameters.end());
    return found;
}

}  // namespace

CNfParameter* CWindowHeader::FindStatusLogoLink(const CWindowContext& context) {
    return context.options.noStatusLogo ? nullptr : context.GetTree().FindParameterByName("status_brenn_logo_link");
}

CWindowHeader::CWindowHeader(CWindowContext& context, CPlaceholders& placeholders, CNfParameter* locationText,
                             Handlers handlers)
    : context_(context),
      handlers_(std::move(handlers)),
      logoLink_(FindStatusLogoLink(context)),
      logoWatch_([this](CNfParameter& link, int) {
          if (logo_) logo_->SetState(link.GetValue());
      }) {
    itemTemplate.manager = &context.GetManager();
    const std::vector<CNfParameter*> parameters = FindPriorityParameters(context, placeholders, locationText);
    CPageLayout& layout = *this;
    row_.emplace(context, layout, parameters, false, kPrioritySelectorTag);
    lockedRow_.emplace(context, layout, parameters, true, kPrioritySelectorTag);
    logoWatch_.Watch(logoLink_);
    AddItems();
}

CWindowHeader::~CWindowHeader() {
    row_.reset();
    lockedRow_.reset();
    DeleteAllItems();  // before the pictures that they show
}

CPriorityRow& CWindowHeader::GetPriorityRow() {
    return context_.isLocked ? *lockedRow_ : *row_;
}

// --- Items -----------------------------------------------------------------------------------------------------------

void CWindowHeader::AddItems() {
    const CNfBitmap* const logo = context_.GetTree().FindObjectById(kNfBitmapProductLogo);
    if (logo) productPicture_ = Premultiplied(logo->GetBitmap());
    if (!productPicture_.IsEmpty()) {
        product_ = AddItem(ItemKind::Bitmap, kProductTag, "pl_product_logo");
        product_->GetBitmapControlParams()->image = &productPicture_;
    } else {
        product_ = AddItem(ItemKind::StaticText, kProductTag, "pl_product_text");
        product_->GetParams()->elementId = Element::Plain;
        product_->GetStaticTextParams()->ownColours = true;
        product_->GetStaticTextBuffer()->textColour = 0xE0E0E0;
        product_->SetText(context_.GetProduct().productName);
        product_->SetTypeFace(context_.GetManager().GetSkin()->GetTypeFace(kProductTypeFace));
    }

    menuButton_ = AddItem(ItemKind::PushButton, kMenuTag, "pl_menu");
    menuButton_->SetText("Menu");
    if (context_.IsHelpOffered()) {
        helpButton_ = AddItem(ItemKind::PushButton, kHelpTag, "pl_help");
        helpButton_->SetText("?");
        CPushButtonParams& params = *helpButton_->GetPushButtonParams();
        params.buttonMode = ButtonMode::Toggle;
        params.toggleBehaviour = ToggleBehaviour::LocalLatch;
        params.holdTimeMs = kHelpHoldMs;
    }
    if (context_.params.showBattery) battery_.emplace(*AddItem(ItemKind::Bitmap, kBatteryTag, "pl_battery"));
}

int CWindowHeader::MeasureProduct() {
    if (!context_.params.touchLayout && context_.window.HasOwnTitleBar()) return 0;
    if (const CTextDrawParams* const text = product_->GetStaticTextBuffer()) {
        return CDrawText::GetTextSize(*text, text->text.Get(0)).width + 4;
    }
    return productPicture_.GetWidth() * context_.regions.header.height / productPicture_.GetHeight();
}

void CWindowHeader::Place() {
    const WindowRegions& regions = context_.regions;
    HeaderPlaces places;
    if (!regions.header.IsEmpty()) {
        places = LayoutHeader({.header = regions.header,
                               .secondRow = regions.secondHeaderRow,
                               .gap = regions.gap,
                               .scale = context_.params.cursorStretch,
                               .compact = context_.compactHeader,
                               .statusLogo = logoLink_ != nullptr,
                               .help = helpButton_ && !context_.isLocked,
                               .productWidth = MeasureProduct(),
                               .productFirst = context_.options.showLogo,
                               .frontPanel = context_.params.frontPanel,
                               .realScreen = !context_.params.touchSimulation,
                               .selectorCount = GetPriorityRow().GetCount()});
    }
    (context_.isLocked ? row_ : lockedRow_)->Place({});
    GetPriorityRow().Place(places.selectors);
    PlaceItem(product_, places.product);
    PlaceItem(FindItem("pl_battery"), regions.battery);
    PlaceButton(menuButton_, places.menu);
    PlaceButton(helpButton_, places.help);
    ShowLogo(places.statusLogo);
}

void CWindowHeader::PlaceItem(CPageLayoutItem* item, const Rect& rect) {
    if (!item) return;
    if (rect.IsEmpty()) return item->DestroyControl();
    item->SetRect(rect);
    item->IsCreated() ? item->ApplyRect(false) : item->CreateControl();
}

// Like the buttons of the memory strip beside them: the face fills the rectangle.
void CWindowHeader::PlaceButton(CPageLayoutItem* button, const Rect& rect) {
    if (!button) return;
    const Element element = button->GetParams()->elementId = context_.GetButtonElement();
    button->GetControl()->Send({GM_SETELEMENT, static_cast<intptr_t>(element)});
    const Insets outline = context_.GetManager().GetSkin()->GetFrame(element, rect.GetSize()).contentMargins;
    PlaceItem(button, rect.IsEmpty() ? rect : rect.Grown(outline));
}

void CWindowHeader::ShowLogo(const Rect& rect) {
    if (rect.IsEmpty()) return logo_.reset();
    if (!logo_) {
        logo_ = std::make_unique<CVoDivBrennLogo>();
        logo_->Create(nullptr, context_.GetManager(), rect, logoLink_->GetValue());
    }
    logo_->SetRect(rect);
    logo_->Draw(false);
}

// --- Input -----------------------------------------------------------------------------------------------------------

bool CWindowHeader::AnswerHelp(const CPageLayoutItem& item, COnlineHelpContent& answer) {
    if (!context_.help) return false;
    if (item.tag == kMenuTag) return context_.help->GetMenuButtonHelp(answer);
    const CVoDivPrioritySelector* const selector = GetPriorityRow().GetSelector(GetPriorityRow().FindOwner(item));
    return selector && context_.help->GetPrioritySelectorHelp(selector->GetItem(), answer);
}

bool CWindowHeader::OnItemNotify(const CPageLayoutItemNotify& from) {
    const NotifyKind kind = from.notify.kind;
    if (kind == CN_HELP) return AnswerHelp(from.item, *from.notify.data.As<COnlineHelpContent>());

    CPushButton* const button = from.item.GetPushButton();
    const bool isPress = kind == CN_PRESSED || kind == CN_DBLCLICK;
    if (from.item.tag == kMenuTag && button && isPress) handlers_.openMenu(*button);
    if (from.item.tag == kPrioritySelectorTag && button && isPress) {
        handlers_.openPriorityMenu(*button, GetPriorityRow().FindOwner(from.item));
    }
    if (from.item.tag == kHelpTag && button && (kind == CN_CLICKED || kind == CN_HOLD)) handlers_.onHelpButton(*button);
    if (from.item.tag == kBatteryTag && isPress) battery_->ShowToolTip();
    if (from.item.tag == kProductTag && kind == CN_DBLCLICK) context_.GetManager().PresentAll();
    return false;
}

}  // namespace nfgui
