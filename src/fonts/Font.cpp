#include "fonts/Font.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <mutex>

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include FT_TRUETYPE_TABLES_H

#include "fonts/FontFiles.h"
#include "platform/text/TextCodec.h"

namespace platform {
namespace {

// Coverage is blended without regard to the screen's gamma, which makes light text on a dark ground look thin.
constexpr double kCoverageExponent = 0.8;
constexpr int kEmPerEmboldening = 14;
constexpr int kLargestUnsmoothedEm = 11;  // in pixels; larger letters are hairlines without smoothing

// FreeType and all fonts, under one lock. Never destroyed, since static objects may draw until the very end.
struct FontLibrary {
    FontLibrary() { FT_Init_FreeType(&freeType); }

    static FontLibrary& Get() {
        static FontLibrary& library = *new FontLibrary;
        return library;
    }

    std::mutex mutex;
    FT_Library freeType = nullptr;
    std::map<FontRequest, Font> fonts;
};

Glyph BlankOf(const FontRequest& request) {
    return {.advance = request.cellHeight / 2 * Font::kSubpixels};
}

int RoundedPixels(FT_Pos sixtyFourths) {
    return static_cast<int>((sixtyFourths + 32) >> 6);
}

std::vector<uint8_t> CoverageOf(const FT_Bitmap& bitmap) {
    std::vector<uint8_t> coverage;
    coverage.reserve(size_t{bitmap.rows} * bitmap.width);
    for (unsigned y = 0; y < bitmap.rows; ++y) {
        const unsigned char* const row = bitmap.buffer + static_cast<ptrdiff_t>(y) * bitmap.pitch;
        for (unsigned x = 0; x < bitmap.width; ++x) {
            const double share =
                bitmap.pixel_mode == FT_PIXEL_MODE_MONO ? row[x / 8] >> (7 - x % 8) & 1 : row[x] / 255.0;
            coverage.push_back(static_cast<uint8_t>(std::lround(255 * std::pow(share, kCoverageExponent))));
        }
    }
    return coverage;
}

}  // namespace

// A font file, opened and set to the size of a request. Used under the library's lock.
class Font::Face {
public:
    Face(const FontRequest& request, const FontFile& file) : request_(request), embolden_(file.needsEmboldening) {
        if (FT_New_Face(FontLibrary::Get().freeType, file.path.c_str(), 0, &face_) != 0) return;
        isUsable_ = FT_IS_SCALABLE(face_) ? SetOutlineSize() : SetBitmapSize();
    }
    ~Face() { FT_Done_Face(face_); }
    Face(const Face&) = delete;
    Face& operator=(const Face&) = delete;

    bool Has(char32_t character) const { return isUsable_ && FT_Get_Char_Index(face_, character) != 0; }

    Glyph Render(char32_t character, int subpixels) const {
        if (!RenderIntoSlot(character, subpixels)) return BlankOf(request_);
        const FT_GlyphSlotRec& slot = *face_->glyph;
        const int exactAdvance = static_cast<int>(slot.linearHoriAdvance * kSubpixels >> 16);
        return {.advance = isSmoothed_ ? exactAdvance : RoundedPixels(slot.advance.x) * kSubpixels,
                .ink = {slot.bitmap_left, ascent_ - slot.bitmap_top, static_cast<int>(slot.bitmap.width),
                        static_cast<int>(slot.bitmap.rows)},
                .coverage = CoverageOf(slot.bitmap)};
    }

private:
    // Smoothed glyphs come from the outline, fitted to the pixel rows only: the bitmaps that a face carries for small
    // sizes are jagged, and serve the others.
    bool RenderIntoSlot(char32_t character, int subpixels) const {
        const FT_Int32 mode = isSmoothed_ ? FT_LOAD_NO_BITMAP | FT_LOAD_TARGET_LIGHT : FT_LOAD_TARGET_MONO;
        if (FT_Load_Char(face_, character, mode) != 0) return false;
        if (face_->glyph->format != FT_GLYPH_FORMAT_OUTLINE) return true;
        FT_Outline& outline = face_->glyph->outline;
        if (embolden_) FT_Outline_EmboldenXY(&outline, face_->size->metrics.x_ppem * kSubpixels / kEmPerEmboldening, 0);
        FT_Outline_Translate(&outline, subpixels, 0);
        return FT_Render_Glyph(face_->glyph, isSmoothed_ ? FT_RENDER_MODE_LIGHT : FT_RENDER_MODE_MONO) == 0;
    }

    // FreeType sizes a face by its em square, which is smaller than the cell.
    bool SetOutlineSize() {
        const auto* const metrics = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face_, FT_SFNT_OS2));
        if (!metrics || metrics->usWinAscent == 0 || metrics->xAvgCharWidth <= 0) return false;
        const double cellUnits = metrics->usWinAscent + metrics->usWinDescent;
        const long em = std::max(std::lround(request_.cellHeight * face_->units_per_EM / cellUnits), 1L);
        const long emAcross =
            request_.averageWidth > 0 ? long{request_.averageWidth} * face_->units_per_EM / metrics->xAvgCharWidth : em;
        ascent_ = static_cast<int>(std::lround(request_.cellHeight * metrics->usWinAscent / cellUnits));
        isSmoothed_ = request_.smoothed || em > kLargestUnsmoothedEm;
        return FT_Set_Pixel_Sizes(face_, static_cast<FT_UInt>(emAcross), static_cast<FT_UInt>(em)) == 0;
    }

    bool SetBitmapSize() {
        if (FT_Select_Size(face_, 0) != 0) return false;
        ascent_ = RoundedPixels(face_->size->metrics.ascender);
        return true;
    }

    const FontRequest& request_;
    const bool embolden_;
    FT_Face face_ = nullptr;
    bool isUsable_ = false;
    int ascent_ = 0;
    bool isSmoothed_ = false;
};

const Font& Font::Get(const FontRequest& request) {
    FontLibrary& library = FontLibrary::Get();
    const std::lock_guard lock(library.mutex);
    return library.fonts.try_emplace(request, request).first->second;
}

Font::Font(FontRequest request) : request_(std::move(request)) {}
Font::~Font() = default;

// Of the first file that has the character, or else its sign for a missing one.
Glyph Font::RenderAnew(char32_t character, size_t phase) const {
    const Face* face = FindFace(character);
    if (!face) face = FindFace(' ');
    return face ? face->Render(character, static_cast<int>(phase * kSubpixels / kPhases)) : BlankOf(request_);
}

const Font::Face* Font::FindFace(char32_t character) const {
    const std::vector<FontFile> files = FontFilesFor(request_);
    for (size_t i = 0; i < files.size(); ++i) {
        if (i == faces_.size()) faces_.push_back(std::make_unique<Face>(request_, files[i]));
        if (faces_[i]->Has(character)) return faces_[i].get();
    }
    return nullptr;
}

bool Font::IsAvailable() const {
    const std::lock_guard lock(FontLibrary::Get().mutex);
    return FindFace(' ') != nullptr;
}

const Glyph& Font::Render(unsigned char code, size_t phase) const {
    const std::lock_guard lock(FontLibrary::Get().mutex);
    std::atomic<const Glyph*>& known = known_[phase][code];
    if (!known) {
        glyphs_.push_front(RenderAnew(UnicodeOfTextByte(code), phase));
        known = &glyphs_.front();
    }
    return *known;
}

const Glyph& Font::GetForeignGlyph(char32_t character, int subpixels) const {
    const size_t phase = static_cast<size_t>(subpixels) * kPhases / kSubpixels;
    const std::lock_guard lock(FontLibrary::Get().mutex);
    const auto [entry, isNew] = foreign_.try_emplace({character, phase});
    if (isNew) entry->second = RenderAnew(character, phase);
    return entry->second;
}

}  // namespace platform
