#include "Sheet.h"

#include <algorithm>

#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/text/DrawText.h"

namespace gallery {
namespace {

constexpr int kGap = 8;
constexpr int kLabelHeight = 16;

}  // namespace

std::multimap<int, const CPageEntry*>& CPageEntry::GetAll() {
    static std::multimap<int, const CPageEntry*> all;
    return all;
}

CSheet::CSheet(CVirtualWindowManager& manager, const Rect& area, std::function<void(const std::string&)> report)
    : manager_(manager), area_(area), report_(std::move(report)), next_(area.Origin()), rowBottom_(area.y) {}

CSheet::~CSheet() {
    handlers_.clear();
    while (!objects_.empty()) objects_.pop_back();
}

void CSheet::NewRow() {
    if (next_.x != area_.x) next_ = {area_.x, rowBottom_ + CDPI::Scaled(kGap)};
}

Rect CSheet::NextCell(const std::string& label, Size size) {
    if (next_.x + std::max(CDPI::Scaled(size.width), 1) > area_.Right()) NewRow();
    const Point origin = next_ + Point{0, CDPI::Scaled(kLabelHeight)};
    const Rect cell = Rect::At(origin, {size.width ? CDPI::Scaled(size.width) : area_.Right() - origin.x,
                                        size.height ? CDPI::Scaled(size.height) : area_.Bottom() - origin.y});
    CTextDrawParams text;
    text.text = label;
    text.box = {cell.x, next_.y, cell.width, origin.y - next_.y};
    text.horizontalAlign = HorizontalAlign::Left;
    text.typeFace = GetSkin().GetTypeFace(TypeFaceKind::kCaption);
    text.textColour = GetSkin().GetColours().text.normal.text;
    text.shadowColour = GetSkin().GetColours().text.normal.shadow;
    CDrawText::DrawText(manager_.GetBackBuffer(), text);
    manager_.PresentFrom(nullptr, text.box);

    next_.x = cell.Right() + CDPI::Scaled(kGap);
    rowBottom_ = std::max(rowBottom_, cell.Bottom());
    return cell;
}

bool CSheet::OnControlNotify(CControlNotify& notify) {
    const bool isNoise = notify.kind == CN_VALUETEXT || notify.kind == CN_MOUSE || notify.kind == CN_PAINTIMAGE ||
                         notify.kind == CN_IMAGERECT;
    if (!isNoise) {
        Report(FormatString("control %i: kind %i, value %i", static_cast<int>(notify.kindCode), notify.kind,
                            static_cast<int>(notify.value)));
    }
    const auto found = handlers_.find(notify.sender);
    if (found == handlers_.end()) return false;
    const Handler handler = found->second;  // it may run a modal loop, in which the sheet is replaced
    handler(notify);
    return notify.handled;
}

}  // namespace gallery
