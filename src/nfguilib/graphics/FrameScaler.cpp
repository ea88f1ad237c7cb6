#include "nfguilib/graphics/FrameScaler.h"

#include <algorithm>
#include <span>
#include <vector>

namespace nfgui {
namespace {

// A stretch is described axis by axis: for every column (or row) of the result, the one of the source that it shows.
class CAxisMap {
public:
    static constexpr int kNothing = -1;

    struct Entry {
        int source = kNothing;
        bool inGap = false;
        int end = -1;  // 0 in the first corner and the gap that repeats it, 1 in the last corner
    };

    CAxisMap(int sourceLength, int length) : sourceLength_(sourceLength), entries_(static_cast<size_t>(length)) {}

    // Later calls cover earlier ones.
    void Repeat(int from, int to, int source, int end = -1) {
        for (int at = from; at < to; ++at) Set(at, {source, true, end});
    }
    void Copy(int at, int sourceFrom, int sourceTo, int end = -1) {
        for (int source = sourceFrom; source < sourceTo; ++source) Set(at++, {source, false, end});
    }

    // The first `head` and the last `tail` lines, each read that many lines further inside. Where the result is too
    // short for both they share it, so that the outermost lines remain.
    void CopyEnds(int head, int tail, int headSkip = 0, int tailSkip = 0) {
        const int length = static_cast<int>(entries_.size());
        if (head + tail > length) {
            head = (length * head + (head + tail) / 2) / (head + tail);
            tail = length - head;
        }
        Copy(0, headSkip, headSkip + head, 0);
        Copy(length - tail, sourceLength_ - tailSkip - tail, sourceLength_ - tailSkip, 1);
    }

    const std::vector<Entry>& Entries() const { return entries_; }

private:
    void Set(int at, Entry entry) {
        if (at < 0 || at >= std::ssize(entries_)) return;
        if (entry.source < 0 || entry.source >= sourceLength_) entry.source = kNothing;
        entries_[static_cast<size_t>(at)] = entry;
    }

    int sourceLength_;
    std::vector<Entry> entries_;
};

int Skip(const CornerChoice& choice, unsigned flag) {
    return choice.alternative && (choice.flags & flag) ? 1 : 0;
}

const CBitmapDC& PictureFor(const CBitmapDC& source, const CornerChoice& choice, int rightEnd, int bottomEnd) {
    if (!choice.alternative || choice.alternative->GetSize() != source.GetSize() || rightEnd < 0 || bottomEnd < 0)
        return source;
    return choice.flags & (CornerChoice::kTopLeft << (rightEnd + 2 * bottomEnd)) ? *choice.alternative : source;
}

CBitmapDC Assemble(const CBitmapDC& source, const CAxisMap& columns, const CAxisMap& rows, bool hollow,
                   const CornerChoice& choice, std::optional<Rect> part) {
    const Rect whole = Rect::Of({static_cast<int>(columns.Entries().size()), static_cast<int>(rows.Entries().size())});
    const Rect area = part ? part->Intersection(whole) : whole;
    const auto areaColumns = std::span(columns.Entries()).subspan(area.x, area.width);
    CBitmapDC result(area.GetSize());
    for (int y = 0; y < result.GetHeight(); ++y) {
        const CAxisMap::Entry& row = rows.Entries()[static_cast<size_t>(area.y + y)];
        if (row.source == CAxisMap::kNothing) continue;
        const CAxisMap::Entry& above = rows.Entries()[static_cast<size_t>(std::max(area.y + y - 1, 0))];
        if (y > 0 && row.inGap && above.inGap && row.source == above.source) {
            std::copy_n(result.Row(y - 1), result.GetWidth(), result.Row(y));
            continue;
        }
        for (Pixel* out = result.Row(y); const CAxisMap::Entry& column : areaColumns) {
            if (column.source != CAxisMap::kNothing && !(hollow && row.inGap && column.inGap))
                *out = PictureFor(source, choice, column.end, row.end).GetPixel(column.source, row.source);
            ++out;
        }
    }
    return result;
}

// Two ends, and between them the last line of the first.
CAxisMap TwoParts(int sourceLength, int length, int head, int tail, int headSkip = 0, int tailSkip = 0) {
    CAxisMap axis(sourceLength, length);
    if (tail < 0 || head > sourceLength) {  // a separator, across its thickness
        axis.Copy(0, headSkip, headSkip + head, 0);
    } else {
        axis.Repeat(head, length, head - 1 + headSkip, 0);
        axis.CopyEnds(head, tail, headSkip, tailSkip);
    }
    return axis;
}

// Two ends and a middle piece around `centre`; the two gaps repeat the given lines.
CAxisMap ThreeParts(CAxisMap axis, int middleFrom, int middleTo, int centre, int firstGap, int secondGap) {
    const int middleAt = centre - (middleTo - middleFrom) / 2;
    axis.Repeat(0, middleAt, firstGap);
    axis.Repeat(std::max(middleAt, 0), static_cast<int>(axis.Entries().size()), secondGap);
    axis.Copy(middleAt, middleFrom, middleTo);
    return axis;
}

}  // namespace

std::array<Rect, 4> BorderStrips(Size size, const Insets& widths) {
    const int top = std::min(widths.top, size.height), bottom = std::min(widths.bottom, size.height - top);
    const int left = std::min(widths.left, size.width), right = std::min(widths.right, size.width - left);
    const int sideHeight = size.height - top - bottom;
    return {{{0, 0, size.width, top},
             {0, size.height - bottom, size.width, bottom},
             {0, top, left, sideHeight},
             {size.width - right, top, right, sideHeight}}};
}

CBitmapDC CFrameScaler::ScaleFrame(const CBitmapDC& source, FrameLayout layout, int extent, const Insets& corners,
                                   const ThreePartCuts& cuts, Size size, bool hollow) {
    // A frame that has no middle piece is stretched as a whole in every layout.
    const bool hasCuts = cuts.topPart != Insets{};
    if (hasCuts && layout == FrameLayout::VerticalThreePart)
        return ScaleVerticalThreePart(source, cuts, size, extent, hollow);
    if (hasCuts && layout == FrameLayout::HorizontalThreePart)
        return ScaleHorizontalThreePart(source, cuts, size, extent);
    return ScaleNineSlice(source, corners, size, hollow);
}

CBitmapDC CFrameScaler::ScaleNineSlice(const CBitmapDC& source, const Insets& corners, Size size, bool hollow,
                                       CornerChoice choice, std::optional<Rect> part) {
    if (source.IsEmpty() || size.IsEmpty()) return {};
    const CAxisMap columns = TwoParts(source.GetWidth(), size.width, corners.left, corners.right,
                                      Skip(choice, CornerChoice::kSkipLeft), Skip(choice, CornerChoice::kSkipRight));
    const CAxisMap rows = TwoParts(source.GetHeight(), size.height, corners.top, corners.bottom,
                                   Skip(choice, CornerChoice::kSkipTop), Skip(choice, CornerChoice::kSkipBottom));
    return Assemble(source, columns, rows, hollow, choice, part);
}

CBitmapDC CFrameScaler::ScaleVerticalThreePart(const CBitmapDC& source, const ThreePartCuts& cuts, Size size,
                                               int middleCentreY, bool hollow, CornerChoice choice,
                                               std::optional<Rect> part) {
    if (source.IsEmpty() || size.IsEmpty()) return {};
    CAxisMap columns(source.GetWidth(), size.width);
    columns.Repeat(0, size.width, cuts.topPart.left);
    columns.CopyEnds(cuts.topPart.left, source.GetWidth() - cuts.topPart.right, Skip(choice, CornerChoice::kSkipLeft),
                     Skip(choice, CornerChoice::kSkipRight));
    CAxisMap rows = ThreeParts({source.GetHeight(), size.height}, cuts.topPart.bottom, cuts.rest.top, middleCentreY,
                               cuts.topPart.top - 1, cuts.rest.top - 1);
    rows.CopyEnds(cuts.topPart.top, source.GetHeight() - cuts.rest.bottom, Skip(choice, CornerChoice::kSkipTop),
                  Skip(choice, CornerChoice::kSkipBottom));
    return Assemble(source, columns, rows, hollow, choice, part);
}

CBitmapDC CFrameScaler::ScaleHorizontalThreePart(const CBitmapDC& source, const ThreePartCuts& cuts, Size size,
                                                 int middleCentreX, CornerChoice choice) {
    if (source.IsEmpty() || size.IsEmpty()) return {};
    CAxisMap columns = ThreeParts({source.GetWidth(), size.width}, cuts.topPart.right, cuts.rest.left, middleCentreX,
                                  cuts.topPart.left, cuts.rest.left);
    columns.CopyEnds(cuts.topPart.left, source.GetWidth() - cuts.rest.right);
    const CAxisMap rows =
        TwoParts(source.GetHeight(), size.height, cuts.topPart.top, source.GetHeight() - cuts.topPart.bottom);
    return Assemble(source, columns, rows, false, choice, {});
}

}  // namespace nfgui
