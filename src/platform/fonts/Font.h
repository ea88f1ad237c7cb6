#pragma once

#include <array>
#include <atomic>
#include <compare>
#include <cstdint>
#include <memory>
#include <string>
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
    int advance = 0;
    Rect ink;                       // from the top left corner of the character's cell
    std::vector<uint8_t> coverage;  // of the ink's pixels, row by row; 255 is covered
};

// One face at one size. A glyph is rendered when it is first asked for and then kept; any thread may ask, and only
// that first time takes a lock.
class Font {
public:
    // Fonts are shared and last as long as the process. Getting one opens no file yet.
    static const Font& Get(const FontRequest& request);

    explicit Font(FontRequest request);
    ~Font();

    int GetCellHeight() const { return request_.cellHeight; }
    // False when no font at all is installed; glyphs are then blank.
    bool IsAvailable() const;

    // Of a Windows-1252 character.
    const Glyph& GetGlyph(char character) const {
        const auto code = static_cast<unsigned char>(character);
        if (!rendered_[code].load(std::memory_order_acquire)) Render(code);
        return glyphs_[code];
    }

private:
    class Face;

    const Face& OpenFace() const;
    void Render(unsigned char code) const;

    const FontRequest request_;
    mutable std::unique_ptr<Face> face_;
    mutable std::array<Glyph, 256> glyphs_;
    mutable std::array<std::atomic<bool>, 256> rendered_{};
};

}  // namespace platform
