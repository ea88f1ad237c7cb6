#include "desktop/DesktopWindow.h"

#include <algorithm>

#include "desktop/Desktop.h"

namespace platform {
namespace {

// With more changed areas than this, one rectangle around all is cheaper.
constexpr size_t kMaxChangedAreas = 64;
// A handler that works for longer than this shows its progress without waiting for the loop.
constexpr uint32_t kMaxUnshownMs = 100;

// `area` is in the target's coordinates and must lie inside both pictures.
void CopyBlock(std::span<const uint32_t> source, int sourceWidth, Point from, Image& target, const Rect& area) {
    for (int y = 0; y < area.height; ++y) {
        std::copy_n(source.begin() + ptrdiff_t{from.y + y} * sourceWidth + from.x, area.width,
                    target.pixels.begin() + ptrdiff_t{area.y + y} * target.size.width + area.x);
    }
}

}  // namespace

CDesktopWindow::CDesktopWindow(CDesktop& desktop, const WindowSetup& setup)
    : setup_(setup), desktop_(&desktop), id_(desktop.Register(*this)) {
    AdoptRect(setup.rect);
}

CDesktopWindow::~CDesktopWindow() {
    if (desktop_) desktop_->Unregister(*this);
}

bool CDesktopWindow::IsActive() const {
    return desktop_ && desktop_->active_ == id_;
}

void CDesktopWindow::Present(std::span<const uint32_t> picture, Size pictureSize, const Rect& block, Point to) {
    if (!desktop_) return;
    const Point shift = to - block.Origin();
    std::unique_lock lock(pictureMutex_);
    const Rect area = block.Intersection(Rect::Of(pictureSize)).Moved(shift).Intersection(Rect::Of(picture_.size));
    if (area.IsEmpty()) return;
    CopyBlock(picture, pictureSize.width, area.Origin() - shift, picture_, area);
    MarkChanged(area);
    const bool isOverdue = TickCount() - firstChangeTick_ > kMaxUnshownMs;
    lock.unlock();
    if (!desktop_->IsGuiThread()) {
        desktop_->wake_.Set();
    } else if (isOverdue) {
        Flush();
    }
}

void CDesktopWindow::SetRect(const Rect& rect) {
    if (!desktop_ || rect == rect_) return;
    AdoptRect(rect);
    ApplyRect();
}

void CDesktopWindow::Show(bool activate) {
    if (!desktop_ || (isShown_ && !isMinimised_)) return;
    isShown_ = true;
    ApplyShown(activate && !setup_.isPopup);
    isMinimised_ = false;
    MarkAllChanged();
}

void CDesktopWindow::Hide() {
    if (!isShown_) return;
    SetCapture(false);
    isShown_ = false;
    isMinimised_ = false;
    ApplyShown(false);
}

void CDesktopWindow::Minimise() {
    if (!desktop_ || isMinimised_) return;
    Show(false);
    SetCapture(false);
    isMinimised_ = true;
    ApplyMinimised();
}

void CDesktopWindow::SetCapture(bool take) {
    if (!isShown_ || take == HasCapture()) return;
    desktop_->capture_ = take ? id_ : 0;
    // A finger keeps reporting to the window where it went down, unless somebody takes the mouse: X then turns the rest
    // of its way into the mouse's.
    if (!take || desktop_->fingerId_ == 0) ApplyCapture(take);
}

bool CDesktopWindow::HasCapture() const {
    return desktop_ && desktop_->capture_ == id_;
}

void CDesktopWindow::AdoptRect(const Rect& rect) {
    rect_ = rect;
    const Size size = {std::max(rect.width, 1), std::max(rect.height, 1)};
    const std::scoped_lock lock(pictureMutex_);
    if (size == picture_.size) return;
    Image resized = {size, std::vector<uint32_t>(static_cast<size_t>(size.width) * size.height)};
    CopyBlock(picture_.pixels, picture_.size.width, {}, resized, Rect::Of(size).Intersection(Rect::Of(picture_.size)));
    picture_ = std::move(resized);
    changed_.clear();
    MarkChanged(Rect::Of(size));
}

void CDesktopWindow::MarkAllChanged() {
    const std::scoped_lock lock(pictureMutex_);
    MarkChanged(Rect::Of(picture_.size));
}

void CDesktopWindow::MarkChanged(const Rect& area) {
    if (changed_.empty()) firstChangeTick_ = TickCount();
    if (std::ranges::any_of(changed_, [&](const Rect& known) { return known.Contains(area); })) return;
    std::erase_if(changed_, [&](const Rect& known) { return area.Contains(known); });
    changed_.push_back(area);
    if (changed_.size() <= kMaxChangedAreas) return;
    Rect all;
    for (const Rect& known : changed_) all = all.Union(known);
    changed_ = {all};
}

void CDesktopWindow::Flush() {
    const std::scoped_lock lock(pictureMutex_);
    if (!changed_.empty() && isShown_ && !isMinimised_) ApplyPixels(picture_, changed_);
    changed_.clear();
}

}  // namespace platform
