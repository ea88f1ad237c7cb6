#pragma once

#include <array>
#include <atomic>
#include <compare>
#include <cstdint>
#include <forward_list>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "platform/graphics/Geometry.h"

namespace platform {

struct FontRequest {
    std::string faceName;  // one that is not installed is replaced by a similar one
    int cellHeight = 0;    // ascent plus descent, in pixels
    int averageWidth = 0;  // of a character; 0: as the face was designed
    bool bold = false;
    bool smoothed = true;

    auto operator<=>(const FontRequest&) const = default;
};

struct Glyph {
    int advance = 0;                // in subpixels
    Rect ink;                       // from the top left corner of the character's cell
    std::vector<uint8_t> coverage;  // of the ink's pixels, row by row; 255 is covered
};

// One face at one size. A glyph is rendered when it is first asked for and then kept; any thread may ask, and only
// that first time takes a lock.
class Font {
public:
    // Smoothed glyphs are placed between pixels: advances that are rounded to whole ones space small text unevenly.
    static constexpr int kSubpixels = 64;

    // Fonts are shared and last as long as the process. Getting one opens no file yet.
    static const Font& Get(const FontRequest& request);

    explicit Font(FontRequest request);
    ~Font();

    int GetCellHeight() const { return request_.cellHeight; }
    // False when no font at all is installed; glyphs are then blank.
    bool IsAvailable() const;

    // Of a Windows-1252 character whose cell begins that many subpixels right of a pixel's edge.
    const Glyph& GetGlyph(char character, int subpixels = 0) const {
        const size_t phase = static_cast<size_t>(subpixels) * kPhases / kSubpixels;
        const auto code = static_cast<unsigned char>(character);
        const Glyph* const glyph = known_[phase][code].load(std::memory_order_acquire);
        return glyph ? *glyph : Render(code, phase);
    }
    // Of any other character; takes a lock.
    const Glyph& GetForeignGlyph(char32_t character, int subpixels = 0) const;

private:
    class Face;

    static constexpr size_t kPhases = 4;

    const Face* FindFace(char32_t character) const;
    Glyph RenderAnew(char32_t character, size_t phase) const;
    const Glyph& Render(unsigned char code, size_t phase) const;

    const FontRequest request_;
    mutable std::vector<std::unique_ptr<Face>> faces_;  // of the first files, as many as were needed
    mutable std::forward_list<Glyph> glyphs_;
    mutable std::array<std::array<std::atomic<const Glyph*>, 256>, kPhases> known_{};
    mutable std::map<std::pair<char32_t, size_t>, Glyph> foreign_;  // by character and phase
};

}  // namespace platform
