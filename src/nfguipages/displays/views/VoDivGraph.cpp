#include "nfguipages/displays/views/VoDivGraph.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/vis/graph/NfVisGraph.h"
#include "nfcommonlib/data/numbers/Colours.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/text/DrawText.h"

namespace nfgui {
namespace {

constexpr Pixel kBlack = 0xFF000000;
constexpr Pixel kGridColour = 0xFF404040;
constexpr Pixel kLabelColour = 0xC0C0B8;
constexpr Pixel kShadowColour = 0x303030;
constexpr Pixel kTitleColour = 0xC0F0C0;
constexpr Pixel kStatusColour = 0xFFFF00;

constexpr int kFillCoverage = 44;  // of 255
constexpr int kLabelFace = 12, kSmallLabelFace = 10, kStatusFace = 2;
constexpr int kLeastRowSpacing = 15;
constexpr int kPixelsPerTimeLabel = 50;
constexpr int kRedrawsWhileUnchanged = 120;  // the status may change without the data

}  // namespace

void CVoDivGraph::OnAttach() {
    Watch(dynamic_cast<CNfVisGraph*>(placement_.vis));
    CreateControl();
}

void CVoDivGraph::Watch(CNfVisGraph* graph) {
    if (graph == graph_) return;
    if (graph_) graph_->UnregisterVisClient(this);
    graph_ = graph;
    if (graph_) graph_->RegisterVisClient(this);
}

void CVoDivGraph::OnParameter(CNfParameterCallback*, CNfParameter& parameter, int) {
    const auto value = static_cast<float>(parameter.GetDisplayValue());
    if (parameter.key == "graph_datalayer") view_.dataLayer = parameter.GetValue();
    if (parameter.key == "graph_zoom") view_.zoom = value;
    if (parameter.key == "graph_center") view_.center = value / 100;
    if (parameter.key == "graph_range") samplesPerColumn_ = value;
    if (parameter.key == "graph_history") view_.history = value / 100;
    if (parameter.key == "graph_absolute_time") view_.timeMode = parameter.GetValue();
    redrawsUntilDue_ = 0;
}

void CVoDivGraph::Redraw(bool present) {
    const bool hasNewData = graph_ && graph_->GetDataVersion() != shownVersion_;
    if (present || hasNewData || --redrawsUntilDue_ <= 0) Present();
}

void CVoDivGraph::Paint(CBitmapDC& bitmap, const Rect& area) {
    redrawsUntilDue_ = kRedrawsWhileUnchanged;
    bitmap.FillRect(area, kBlack);
    Rect plot = area;
    GetSkin().ShrinkByFrame(plot, Element::Field, area.GetSize());
    if (!graph_ || plot.IsEmpty() || !bitmap.GetRect().Contains(plot)) return;
    FetchView(plot.GetSize());
    DrawGrid(bitmap, plot);
    DrawTrace(bitmap, plot);
    DrawGridLabels(bitmap, plot);
    DrawTitleAndStatus(bitmap, plot);
}

void CVoDivGraph::FetchView(Size plot) {
    columns_.assign(static_cast<size_t>(plot.width), GraphRenderRequest::kGap);
    view_.columns = columns_.data();
    view_.plotWidth = plot.width;
    view_.plotHeight = plot.height;
    view_.samples = static_cast<int>(samplesPerColumn_ * static_cast<float>(plot.width));
    view_.rowSpacing = std::max(kLeastRowSpacing, plot.height / kLeastRowSpacing);
    view_.maxTimeLabels = plot.width / CDPI::Scaled(kPixelsPerTimeLabel);
    shownVersion_ = graph_->GetDataVersion();
    graph_->PrepareView(view_);
    gradient_.SetColours(view_.gradient);
    gradient_.Build(plot.height);
}

void CVoDivGraph::DrawGrid(CBitmapDC& bitmap, const Rect& plot) const {
    for (const NfGraphLabel& row : view_.rows) {
        if (row.position <= 8 || row.position >= plot.height - 8) continue;
        bitmap.FillRect({plot.x, plot.y + row.position, plot.width, 1}, kGridColour);
    }
    for (const NfGraphLabel& time : view_.times) {
        if (time.position <= 20 || time.position >= plot.width - 3) continue;
        bitmap.FillRect({plot.x + time.position, plot.y, 1, plot.height}, kGridColour);
    }
}

// Each column reaches to the row of the one before, so that a jump is a line too. Below it the grid shines through.
void CVoDivGraph::DrawTrace(CBitmapDC& bitmap, const Rect& plot) const {
    const std::span<const Pixel> colours = gradient_.GetPixels();
    int before = GraphRenderRequest::kGap;
    for (int x = plot.x; const int row : columns_) {
        if (row >= GraphRenderRequest::kTopmostRow) {
            if (before < GraphRenderRequest::kTopmostRow) before = row;
            const int last = std::min(plot.height - 1, std::max(before, row) + CDPI::Scaled(2));
            for (int y = std::max(0, std::min(before, row)); y < plot.height; ++y) {
                const Pixel colour = colours[static_cast<size_t>(y)];
                Pixel& pixel = bitmap.Row(plot.y + y)[x];
                pixel = y <= last ? colour : nfdraw::Mixed(colour, pixel, kFillCoverage);
            }
        }
        before = row;
        ++x;
    }
}

CTextDrawParams CVoDivGraph::MakeText(int typeFaceKind, Pixel colour, HorizontalAlign align) const {
    CTextDrawParams text;
    text.typeFace = GetSkin().GetTypeFace(typeFaceKind);
    text.skin = &GetSkin();
    text.textColour = SwapRedBlue(colour);
    text.shadowColour = kShadowColour;
    text.horizontalAlign = align;
    text.horizontalMargin = 0;
    text.lines = TextLines::AsGiven;
    return text;
}

// Values stand on their lines, times to the left of theirs.
void CVoDivGraph::DrawGridLabels(CBitmapDC& bitmap, const Rect& plot) const {
    const bool isRoomy = placement_.rect.width > CDPI::Scaled(450) && placement_.rect.height > CDPI::Scaled(175);
    CTextDrawParams label = MakeText(isRoomy ? kLabelFace : kSmallLabelFace, kLabelColour, HorizontalAlign::Left);
    const int lineHeight = GetTypeFaceHeight(label.typeFace);
    for (const NfGraphLabel& row : view_.rows) {
        if (row.position <= lineHeight + 12 || row.position >= plot.height - CDPI::Scaled(4) - lineHeight) continue;
        label.text = row.text;
        label.box = {plot.x + 6, plot.y + row.position - lineHeight - 1, CDPI::Scaled(60), lineHeight + 1};
        CDrawText::DrawText(bitmap, label);
    }
    label.horizontalAlign = HorizontalAlign::Right;
    label.verticalAlign = VerticalAlign::Top;
    const int width = CDPI::Scaled(40);
    for (const NfGraphLabel& time : view_.times) {
        if (time.position <= width + 3 || time.position >= plot.width - CDPI::Scaled(4)) continue;
        label.text = time.text;
        label.box = {plot.x + time.position - width - 2, plot.y + 4, width,
                     std::min(CDPI::Scaled(40), plot.height - 5)};
        CDrawText::DrawText(bitmap, label);
    }
}

void CVoDivGraph::DrawTitleAndStatus(CBitmapDC& bitmap, const Rect& plot) const {
    CTextDrawParams title = MakeText(PickFontId(), kTitleColour, HorizontalAlign::Right);
    title.text = graph_->title;
    title.text.StringAbbrCat_IfNotEmpty(graph_->GetTraceTitle(view_.dataLayer), " - ");
    const int width = std::min(plot.width / 2, CDPI::Scaled(300));
    title.box =
        Rect{plot.Right() - width - 8, plot.Bottom() - CDPI::Scaled(22), width, CDPI::Scaled(20)}.Intersection(plot);
    CDrawText::DrawText(bitmap, title);

    if (!graph_->IsCollectionDisabled()) return;
    CTextDrawParams status = MakeText(kStatusFace, kStatusColour, HorizontalAlign::Centre);
    status.text = graph_->GetDisabledText();
    status.box = placement_.rect.Shrunk(Insets::All(10));
    CDrawText::DrawText(bitmap, status);
}

}  // namespace nfgui
