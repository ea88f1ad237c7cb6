#pragma once

#include <list>
#include <memory>

#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfguilib/skins/SkinRecords.h"

namespace nfgui {

// The elements that a skin drew last: copying one costs a fraction of stretching and shading it again. Any thread may
// use the cache, and a picture that it handed out stays valid when it is dropped.
class CBitmapCache {
public:
    using Picture = std::shared_ptr<const CBitmapDC>;

    // All that the pixels of an element depend on.
    struct Key {
        Element element;
        Size size;
        uint32_t drawFlags;
        int drawLevel;
        bool dimmed;
        FrameLayout layoutMode;
        int layoutExtent;
        int indicator;

        bool operator==(const Key&) const = default;
    };

    explicit CBitmapCache(size_t entryLimit) : entryLimit_(entryLimit) {}

    // The indicator is that which is part of the picture.
    static Key MakeKey(const CSkinDrawParams& request, Size size, int indicator = CSkinDrawParams::kNoIndicator);

    Picture Find(const Key& key);  // null when absent
    Picture Add(const Key& key, CBitmapDC bitmap);

    // Draws outside the lock; two threads may then draw the same picture, which does no harm.
    template <class Draw>
    Picture FindOrDraw(const Key& key, Draw draw) {
        Picture found = Find(key);
        return found ? found : Add(key, draw());
    }

private:
    // Dragging a window's border makes large panels of a new size at every step.
    static constexpr int64_t kPixelLimit = 4'000'000;

    struct Entry {
        Key key;
        Picture picture;
    };

    const size_t entryLimit_;
    CSimpleCritSec mutex_{"CBitmapCache::mutex"};
    std::list<Entry> entries_;  // the last used first
    int64_t pixelCount_ = 0;
};

}  // namespace nfgui
