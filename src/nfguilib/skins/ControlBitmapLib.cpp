#include "nfguilib/skins/ControlBitmapLib.h"

#include <utility>

namespace nfgui {

void CControlBitmapLib::AddBitmap(CBitmapDC bitmap) {
    items_.push_back(std::make_unique<const CBitmapDC>(std::move(bitmap)));
}

void CControlBitmapLib::AddScaled(const CBitmapDC& bitmap, float factor) {
    AddBitmap(CGuiUtil::ScaleBitmap(bitmap, factor));
}

const CBitmapDC* CControlBitmapLib::GetState(int slot) const {
    return slot >= 0 && slot < kStateCount ? states_[static_cast<size_t>(slot)] : nullptr;
}

const CBitmapDC* CControlBitmapLib::GetItem(int index) const {
    return index >= 0 && index < std::ssize(items_) ? items_[static_cast<size_t>(index)].get() : nullptr;
}

}  // namespace nfgui
