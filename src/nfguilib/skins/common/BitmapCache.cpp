#include "nfguilib/skins/common/BitmapCache.h"

#include <algorithm>
#include <utility>

namespace nfgui {

CBitmapCache::Key CBitmapCache::MakeKey(const CSkinDrawParams& request, Size size, int indicator) {
    return {request.elementId,    size,     request.drawFlags, request.drawLevel, request.dimmed, request.layoutMode,
            request.layoutExtent, indicator};
}

CBitmapCache::Picture CBitmapCache::Find(const Key& key) {
    const CGrabSimpleCritSec lock(&mutex_, "Find");
    const auto found = std::ranges::find(entries_, key, &Entry::key);
    if (found == entries_.end()) return nullptr;
    entries_.splice(entries_.begin(), entries_, found);
    return found->picture;
}

CBitmapCache::Picture CBitmapCache::Add(const Key& key, CBitmapDC bitmap) {
    Picture picture = std::make_shared<const CBitmapDC>(std::move(bitmap));
    const CGrabSimpleCritSec lock(&mutex_, "Add");
    entries_.push_front({key, picture});
    pixelCount_ += picture->GetPixelCount();
    while (entries_.size() > entryLimit_ || pixelCount_ > kPixelLimit) {
        pixelCount_ -= entries_.back().picture->GetPixelCount();
        entries_.pop_back();
    }
    return picture;
}

}  // namespace nfgui
