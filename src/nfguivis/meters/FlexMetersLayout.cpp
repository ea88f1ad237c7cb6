#include "nfguivis/meters/FlexMetersLayout.h"

#include <algorithm>
#include <climits>

#include "nfguilib/layout/SplitRect.h"

namespace nfgui {
namespace {

using Kind = CFlexMeters_Object::Kind;

constexpr int kWidestBarPercent = 15;  // of its length
constexpr double kAutomaticSpacingShare = 0.05;
constexpr double kGapShareWithoutScales = 0.7;  // of a frame's two margins

Insets Transposed(const Insets& insets) {
    return {insets.top, insets.left, insets.bottom, insets.right};
}

// One attempt at a layout. It thinks of objects that stand side by side; for horizontal bars x and y are exchanged on
// the way in and out.
class CRow {
public:
    CRow(std::vector<CFlexMeters_Object*> objects, const CFlexMetersSettings& settings);

    int Place(FlexMetersLayout& layout);  // answers the smallest thickness

private:
    struct Walk {
        double pixelsPerShare = 0;  // for 100 %
        double start = 0;
        double extraGap = 0;

        double end = 0;
        int shares = 0;  // percent
        int gapCount = 0;
        int cutFromWideBars = 0;
        int smallest = INT_MAX;
        std::vector<Rect> frames;
    };

    Walk Run(Walk walk) const;
    int Measure(const CFlexMeters_Object& object, Walk& walk) const;
    Rect Turned(const Rect& rect) const { return settings_.horizontal ? nfgui::Transposed(rect) : rect; }

    const std::vector<CFlexMeters_Object*> objects_;
    const CFlexMetersSettings& settings_;
    const Insets frame_;
    Rect room_;  // of the objects with their frames
    Rect labelBand_;
    int spacing_ = 0;
};

CRow::CRow(std::vector<CFlexMeters_Object*> objects, const CFlexMetersSettings& settings)
    : objects_(std::move(objects)),
      settings_(settings),
      frame_(settings.horizontal ? Transposed(settings.groupFrameMargins) : settings.groupFrameMargins) {
    const bool horizontal = settings.horizontal;
    const int band = horizontal ? settings.labelColumnWidth : settings.labelRowHeight;
    Insets inset = Insets::All(settings.inset);
    if (!objects_.empty() && objects_.front()->GetKind() == Kind::Scale) inset.left = 0;
    if (band > 0) (horizontal ? inset.top : inset.bottom) = 0;
    const Rect inside = Rect::Of(settings.rect.GetSize()).Shrunk(settings.margins).Shrunk(Insets::All(settings.border));
    room_ = Turned(inside).Shrunk(inset).Shrunk({0, horizontal ? band : 0, 0, horizontal ? 0 : band});
    room_.y += settings.extraOffset.y;
    labelBand_ = {room_.x, horizontal ? room_.y - band : room_.Bottom(), room_.width, band};

    spacing_ = settings.spacing;
    if (spacing_ < 0 && !objects_.empty()) {
        spacing_ = static_cast<int>(room_.width * kAutomaticSpacingShare / static_cast<double>(objects_.size()) + 1);
    }
}

int CRow::Place(FlexMetersLayout& layout) {
    const Walk fixed = Run({});
    Walk plan{.pixelsPerShare = fixed.shares > 0 ? std::max(room_.width - fixed.end, 0.0) * 100 / fixed.shares : 0};

    // What rounding has left goes into the gaps; what wide bars have given up, to both ends.
    const Walk trial = Run(plan);
    const double leftover = std::max(room_.width - trial.end, 0.0);
    const double atEnds = trial.gapCount > 0 ? trial.cutFromWideBars : leftover;
    if (trial.gapCount > 0) plan.extraGap = (leftover - atEnds) / trial.gapCount;
    plan.start = room_.x + settings_.extraOffset.x + static_cast<int>(atEnds / 2);

    const Walk placed = Run(plan);
    layout.groupFrames = placed.frames;
    layout.labelBand = Turned(labelBand_);
    return placed.smallest;
}

int CRow::Measure(const CFlexMeters_Object& object, Walk& walk) const {
    if (object.fixedSize != 0) return object.fixedSize;
    walk.shares += object.sizeShare;
    const int size = static_cast<int>(object.sizeShare * walk.pixelsPerShare / 100);
    const int limit = object.GetKind() == Kind::Bar ? object.length * kWidestBarPercent / 100 : size;
    walk.cutFromWideBars += std::max(size - limit, 0);
    return std::min(size, limit);
}

CRow::Walk CRow::Run(Walk walk) const {
    const bool hasFrames = frame_ != Insets{};
    double at = walk.start;
    int groupStart = 0;
    bool isInGroup = false;
    for (size_t i = 0; i < objects_.size(); ++i) {
        CFlexMeters_Object& object = *objects_[i];
        const CFlexMeters_Object* const next = i + 1 < objects_.size() ? objects_[i + 1] : nullptr;
        if (object.TakesPartInSpacing() && !isInGroup) {
            isInGroup = true;
            groupStart = static_cast<int>(at);
            at += frame_.left + (hasFrames ? spacing_ : 0);
        }
        object.horizontal = settings_.horizontal;
        object.offset = room_.y + frame_.top;
        object.length = std::max(room_.height - frame_.Vertical(), 0);
        object.position = static_cast<int>(at);
        object.thickness = Measure(object, walk);
        walk.smallest = std::min(walk.smallest, object.thickness);
        at += object.thickness;
        if (!isInGroup) continue;

        if (next || hasFrames) at += spacing_;
        if (next && next->TakesPartInSpacing() && object.groupGapShare == 0) continue;
        isInGroup = false;
        at += frame_.right;
        if (hasFrames)
            walk.frames.push_back(Turned({groupStart, room_.y, static_cast<int>(at) - groupStart, room_.height}));
        if (!next) break;
        at += settings_.groupGap;
        if (object.groupGapShare == 0 || object.fixedSize != 0) continue;
        at += object.groupGapShare * walk.pixelsPerShare / 100 + walk.extraGap;
        walk.shares += object.groupGapShare;
        ++walk.gapCount;
    }
    walk.end = at;
    return walk;
}

}  // namespace

FlexMetersLayout LayOutFlexObjects(std::span<const std::unique_ptr<CFlexMeters_Object>> objects,
                                   CFlexMetersSettings settings) {
    FlexMetersLayout layout;
    const auto fits = [&] {
        std::vector<CFlexMeters_Object*> shown;
        for (const auto& object : objects) {
            object->visible = !layout.areScalesDropped || object->GetKind() != Kind::Scale;
            if (object->visible) shown.push_back(object.get());
        }
        return CRow(std::move(shown), settings).Place(layout) >= settings.minObjectSize;
    };
    if (fits()) return layout;

    layout.areScalesDropped = true;
    const Insets& frame = settings.groupFrameMargins;
    const int frameWidth = settings.horizontal ? frame.Vertical() : frame.Horizontal();
    settings.groupGap = std::max(settings.groupGap, static_cast<int>(frameWidth * kGapShareWithoutScales));
    if (fits()) return layout;

    settings.spacing = 0;
    fits();
    return layout;
}

}  // namespace nfgui
