#include "glimmerout/Pictures.h"

#include <algorithm>

#include "nfdraw/ReadPNG.h"
#include "platform/files/EmbeddedFile.h"

namespace glimmerout {

std::span<const platform::EmbeddedFile> GetBootScreenFiles();

namespace {

std::span<const uint8_t> RowOf(const Bytes& picture, int row) {
    return std::span(picture).subspan(row * kLcdWidth, kLcdWidth);
}

}  // namespace

Bytes ToGrey(std::span<const uint32_t> pixels, bool invert) {
    Bytes grey(pixels.size());
    std::ranges::transform(pixels, grey.begin(),
                           [invert](uint32_t pixel) { return static_cast<uint8_t>((invert ? ~pixel : pixel) >> 8); });
    return grey;
}

std::optional<Bytes> ReadPicture(std::string_view png, bool invert) {
    nfdraw::CReadPNG reader;
    if (!reader.LoadFromMemory(png)) return std::nullopt;
    return ToGrey(Premultiplied(reader.GetBitmap().Cropped({0, 0, kLcdWidth, kLcdHeight})).GetBits(), invert);
}

std::string_view GetBootScreenPng() {
    return GetBootScreenFiles().front().bytes;
}

std::optional<CShownPicture::Band> CShownPicture::FindChange(const Bytes& picture) {
    const auto differs = [&](int row) { return !std::ranges::equal(rows_[row], RowOf(picture, row)); };
    for (int i = 0; i < kLcdHeight; ++i) {
        const int first = (nextRow_ + i) % kLcdHeight;
        if (!differs(first)) continue;
        nextRow_ = first + 1;
        while (nextRow_ < std::min(first + kBandRows, kLcdHeight) && differs(nextRow_)) ++nextRow_;
        return Band{first, nextRow_ - first};
    }
    return std::nullopt;
}

void CShownPicture::Take(const Bytes& picture, Band band) {
    for (int row = band.firstRow; row < band.firstRow + band.rowCount; ++row) {
        rows_[row].assign(RowOf(picture, row).begin(), RowOf(picture, row).end());
    }
}

void CShownPicture::Forget(Band band) {
    std::fill_n(rows_.begin() + band.firstRow, band.rowCount, Bytes());
}

void CShownPicture::ForgetSomeRows() {
    constexpr int kRows = 4;
    static_assert(kLcdHeight % kRows == 0);
    Forget({nextToForget_, kRows});
    nextToForget_ = (nextToForget_ + kRows) % kLcdHeight;
}

}  // namespace glimmerout
